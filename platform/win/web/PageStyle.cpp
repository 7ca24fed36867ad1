/*
 * Builds the style sheet that lies beneath a page's own styles. The sheet is one fixed text with
 * five places for colours, which PageStyle fills with the system's text colour and colours of the
 * theme, each written out by Name. The colours are read at each call, so whoever wants new ones
 * has to call again, as PageView::Restyle does.
 */
#include "platform/win/web/PageStyle.h"

#include "platform/Format.h"
#include "platform/win/Theme.h"

namespace platform {

namespace {

// This is a format: its five %s are filled from top to bottom, for text, quote edge, rule, link
// and cell border. A new colour needs its argument at the same place in PageStyle.
constexpr const char* Elements = R"(
html, body, address, article, aside, blockquote, center, dd, details, dir, div, dl, dt, fieldset, figcaption, figure,
footer, form, h1, h2, h3, h4, h5, h6, header, hr, legend, main, menu, nav, ol, p, pre, section, summary, ul
{ display: block }
head, link, meta, script, style, title, template, noembed, noframes, object, iframe { display: none }
body { margin: 16px; line-height: 1.45; color: %s }
h1 { font-size: 1.7em; margin: 0.4em 0 0.5em 0 }
h2 { font-size: 1.35em; margin: 1em 0 0.4em 0 }
h3 { font-size: 1.1em; margin: 1em 0 0.3em 0 }
h4, h5, h6 { font-size: 1em; margin: 1em 0 0.3em 0 }
h1, h2, h3, h4, h5, h6, b, strong, th { font-weight: bold }
p, dl, ul, ol, pre, blockquote, figure { margin: 0 0 0.9em 0 }
ul, ol, dir, menu { padding-left: 28px }
ul ul, ol ul, ul ol, ol ol { margin: 0 }
li { display: list-item; margin: 0 0 0.25em 0 }
ul { list-style-type: disc }
ol { list-style-type: decimal }
dd { margin-left: 28px }
blockquote { margin-left: 20px; padding-left: 12px; border-left: 3px solid %s }
i, em, cite, dfn, var, address { font-style: italic }
u, ins { text-decoration: underline }
s, strike, del { text-decoration: line-through }
code, kbd, samp, tt, pre { font-family: monospace }
pre { white-space: pre }
small, sub, sup { font-size: 0.85em }
sub { vertical-align: sub }
sup { vertical-align: super }
center { text-align: center }
img { display: inline-block }
hr { height: 1px; margin: 1.2em 0; background-color: %s }
a:link { color: %s; text-decoration: underline; cursor: pointer }
table { display: table; border-collapse: separate; border-spacing: 2px }
caption { display: table-caption }
tr { display: table-row }
tbody { display: table-row-group }
thead { display: table-header-group }
tfoot { display: table-footer-group }
col { display: table-column }
colgroup { display: table-column-group }
td, th { display: table-cell; padding: 4px 8px; vertical-align: inherit }
th { text-align: left }
tbody, thead, tfoot, tr { vertical-align: middle }
td, th, tr { border-color: %s }
)";

// Red is in the lowest byte of a Color and blue in the third, while a style sheet wants red first:
// 0x336699 becomes "#996633".
std::string Name(Color color) {
    return Format("#%02x%02x%02x", color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
}

}  // namespace

std::string PageStyle() {
    return Format(Elements, Name(GetSystemColor(SystemColor::WindowText)), Name(theme::EdgeWeak()),
                  Name(theme::EdgeWeak()), Name(theme::Accent()), Name(theme::EdgeWeak()));
}

}  // namespace platform
