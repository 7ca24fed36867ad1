/*
 * Lays out a page with litehtml and draws it, acting as the container that litehtml asks for
 * fonts, sizes, sheets and pictures. Parse builds the document and Render lays it out; on the way,
 * litehtml's calls reach Want, which asks the owner for missing parts. Add takes these in: the
 * last awaited sheet leads to a new Parse, a picture only to a new Render. Until no sheet is
 * awaited, nothing is laid out or drawn. Layout counts in page pixels, and Scaled and Unscaled
 * stand between these and the display's. The canvas is there only while Draw runs.
 */
#include "platform/win/web/PageView.h"

#include <algorithm>
#include <cmath>
#include <litehtml/el_anchor.h>
#include <litehtml/el_body.h>
#include <litehtml/el_div.h>
#include <litehtml/el_font.h>
#include <litehtml/el_image.h>
#include <litehtml/el_para.h>
#include <litehtml/el_table.h>
#include <litehtml/el_td.h>
#include <litehtml/el_tr.h>
#include <litehtml/url.h>
#include <utility>

#include "platform/CodePage.h"
#include "platform/Number.h"
#include "platform/Text.h"
#include "platform/win/Display.h"
#include "platform/win/Theme.h"
#include "platform/win/web/PageStyle.h"

namespace platform {

namespace {

// Parse also takes this as the number of times that sheets may be put in.
constexpr size_t MostParts = 300;  // that one page may ask for
// In display pixels, for each side of a scaled picture; it bounds the bitmap that ScalePicture has
// to make.
constexpr int32_t LargestShownImage = 8192;
// For one background. A picture of one pixel on a wide area would otherwise need a call for each
// pixel there.
constexpr int32_t MostTiles = 20'000;

// The alpha is lost here, so Fill looks at it before it calls this.
Color ToColor(const litehtml::web_color& color) {
    return Rgb(color.red, color.green, color.blue);
}

// The first family that a page names. Most mean no more than letters without serifs, which are the system's own.
std::string FaceOf(const char* families) {
    // The list is cut at its first comma and freed of quotes: "Courier New", monospace gives
    // Courier New. Without a comma, find gives npos and the minimum keeps the whole text.
    std::string face(families);
    face.resize(std::min(face.find(','), face.size()));
    std::erase_if(face, [](char c) { return c == '"' || c == '\''; });
    if (face == "monospace") return "Courier New";
    if (face == "serif") return "Times New Roman";
    return face == "sans-serif" ? "" : face;
}

// Gives letters, Roman numerals or digits, with a full stop. An index of 0 or below has neither
// letters nor numerals, so its text stays empty and the digits are used instead.
std::string MarkerText(litehtml::list_style_type type, int32_t index) {
    using namespace litehtml;
    std::string text;
    if (type == list_style_type_lower_alpha || type == list_style_type_upper_alpha ||
        type == list_style_type_lower_latin || type == list_style_type_upper_latin) {
        const bool isLower = type == list_style_type_lower_alpha || type == list_style_type_lower_latin;
        // There is no letter for zero, hence the step down by one before each division. For 28,
        // rest - 1 is 27, which gives 'b' and leaves 1; that gives 'a' and leaves 0, so the text
        // is "ab".
        for (int32_t rest = index; rest > 0; rest = (rest - 1) / 26)
            text.insert(text.begin(), static_cast<char>((isLower ? 'a' : 'A') + (rest - 1) % 26));
    } else if (type == list_style_type_lower_roman || type == list_style_type_upper_roman) {
        // The order from large to small matters, as do the pairs such as 900: 1994 takes m, cm, xc
        // and iv in turn and becomes "mcmxciv".
        constexpr std::pair<int32_t, const char*> Signs[] = {
            {1000, "m"}, {900, "cm"}, {500, "d"}, {400, "cd"}, {100, "c"}, {90, "xc"}, {50, "l"},
            {40, "xl"},  {10, "x"},   {9, "ix"},  {5, "v"},    {4, "iv"},  {1, "i"}};
        // The upper bound keeps the loop and the text short, whatever index a page gives.
        int32_t rest = std::clamp(index, 0, 4000);
        for (const auto& [value, sign] : Signs) {
            for (; rest >= value; rest -= value)
                text += sign;
        }
        if (type == list_style_type_upper_roman)
            std::transform(text.begin(), text.end(), text.begin(), [](char c) { return ToUpper(c); });
    }
    return (text.empty() ? std::to_string(index) : text) + ".";
}

// Each pixel is the mean of the area that falls on it, at least one pixel wide, so that enlarged pictures are smooth.
DrawHandle ScalePicture(const Picture& picture, Size size) {
    const DrawHandle bitmap = CreateBitmap(size);
    const std::span<std::byte> bits = BitmapBits(bitmap);
    // DrawTiles draws nothing for an empty handle.
    if (bits.empty()) return {};
    // The source pixels that one target pixel covers along one axis. The shares tell how much of
    // the first and last one counts; those between count in full. If first and last are the same,
    // only firstShare is used.
    struct Span {
        int32_t first, last;
        double firstShare, lastShare;
    };
    // From 10 pixels to 4, step is 2.5. Target pixel 1 then reaches from 2.5 to 5, so it takes
    // half of pixel 2 and all of pixels 3 and 4. Both lengths must be above 0.
    const auto spansOf = [](int32_t length, int32_t from) {
        std::vector<Span> spans;
        const double step = double(from) / length;
        // When enlarging, step is below 1 and the window stays one source pixel wide. From 2
        // pixels to 4, target pixel 1 reaches from 0.25 to 1.25 and mixes the two as 0.75 to 0.25.
        const double half = std::max(step, 1.0) / 2;
        for (int32_t i = 0; i < length; ++i) {
            // Windows at the edges are cut to the picture and so weigh less; the division by the
            // weights below makes up for that.
            const double start = std::max(0.0, (i + 0.5) * step - half);
            const double end = std::min<double>(from, (i + 0.5) * step + half);
            const auto first = static_cast<int32_t>(start);
            const auto last = std::min(from - 1, static_cast<int32_t>(std::ceil(end)) - 1);
            spans.push_back({first, last, first == last ? end - start : first + 1 - start, end - last});
        }
        return spans;
    };
    // Columns and rows are worked out once, as the shares along one axis do not depend on the
    // other.
    const std::vector<Span> columns = spansOf(size.width, static_cast<int32_t>(picture.width));
    const std::vector<Span> rows = spansOf(size.height, static_cast<int32_t>(picture.height));
    auto* out = reinterpret_cast<uint8_t*>(bits.data());
    const auto* const pixels = reinterpret_cast<const uint8_t*>(picture.bits.data());
    // Rows are written in this order without gaps, so out simply runs on; the picture's own rows
    // count from the top.
    for (int32_t y = size.height - 1; y >= 0; --y) {  // bitmaps are stored from the bottom
        const Span& row = rows[static_cast<size_t>(y)];
        for (const Span& column : columns) {
            float sum[4] = {}, weights = 0;
            for (int32_t sy = row.first; sy <= row.last; ++sy) {
                const double high = sy == row.first ? row.firstShare : sy == row.last ? row.lastShare : 1;
                const uint8_t* pixel =
                    pixels +
                    (static_cast<size_t>(sy) * picture.width + static_cast<size_t>(column.first)) * picture.channels;
                for (int32_t sx = column.first; sx <= column.last; ++sx, pixel += picture.channels) {
                    const double wide = sx == column.first  ? column.firstShare
                                        : sx == column.last ? column.lastShare
                                                            : 1;
                    const auto weight = static_cast<float>(high * wide);
                    // Colours count by their alpha, so that a clear pixel does not tint its
                    // neighbours. An opaque red one and a clear one in equal parts give full red
                    // with an alpha of 128. Pictures without a fourth channel are opaque.
                    const float cover = weight * (picture.channels == 4 ? pixel[3] : 255.0f);
                    for (int i = 0; i < 3; ++i)
                        sum[i] += cover * pixel[i];
                    sum[3] += cover;
                    weights += weight;
                }
            }
            // Dividing by the sum of alphas gives back the plain colour, not one multiplied by
            // alpha. Where all is clear, that sum is 0 and the colour is set to black.
            for (int i = 0; i < 3; ++i)
                *out++ = static_cast<uint8_t>(sum[3] > 0 ? sum[i] / sum[3] + 0.5f : 0);
            *out++ = static_cast<uint8_t>(weights > 0 ? sum[3] / weights + 0.5f : 0);
        }
    }
    // The bitmap is no longer needed once the icon is made from it. The icon belongs to the
    // caller.
    const DrawHandle icon = CreateIcon(bitmap);
    DeleteObject(bitmap);
    return icon;
}

// Of elements, for one layout. Each table is laid out several times, and so are those in it, each time several times.
constexpr int32_t MostSteps = 300'000;
// Render fills this up before each layout, and each BoundedCell takes one for each call of its
// render. It is shared by all elements of the page, since the bound is on their work together.
thread_local int32_t stepsLeft = 0;

// The layout makes as many columns and rows as a cell asks for, and believes what is below one, too. A style can make a
// cell of any element.
template <class Tag>
class BoundedCell final : public Tag {
public:
    using Tag::Tag;

    int render(int x, int y, int width, bool isSecondPass) override {
        // Once the steps are used up, an element returns without laying out anything below it, so
        // a deeply nested page comes to an end soon.
        return stepsLeft-- > 0 ? Tag::render(x, y, width, isSecondPass) : 0;
    }

    // Has the signature that TagRow::make wants, so that one table can hold makers for different
    // element types.
    static litehtml::element::ptr Make(const litehtml::document::ptr& owner) {
        return std::make_shared<BoundedCell>(owner);
    }
    void set_attr(const char* name, const char* value) override {
        constexpr int32_t MostSpanned = 1000;
        const std::string_view attribute = name;
        if (attribute != "colspan" && attribute != "rowspan") return Tag::set_attr(name, value);
        // The bounded number is written back as text, since litehtml reads the attribute itself:
        // "5000" becomes "1000", and "0" becomes "1".
        Tag::set_attr(name, std::to_string(std::clamp(ParseInt32(value), 1, MostSpanned)).c_str());
    }
};

// Ties a tag name to the maker of its element, for create_element.
struct TagRow {
    std::string_view name;
    litehtml::element::ptr (*make)(const litehtml::document::ptr& owner);  // null: as the layout does it
};
// All others are plain ones.
constexpr TagRow Tags[] = {
    {"a", BoundedCell<litehtml::el_anchor>::Make},
    {"base", nullptr},
    {"body", BoundedCell<litehtml::el_body>::Make},
    {"br", nullptr},
    {"div", BoundedCell<litehtml::el_div>::Make},
    {"font", BoundedCell<litehtml::el_font>::Make},
    {"img", BoundedCell<litehtml::el_image>::Make},
    {"link", nullptr},
    {"p", BoundedCell<litehtml::el_para>::Make},
    {"script", nullptr},
    {"style", nullptr},
    {"table", BoundedCell<litehtml::el_table>::Make},
    {"td", BoundedCell<litehtml::el_td>::Make},
    {"th", BoundedCell<litehtml::el_td>::Make},
    {"title", nullptr},
    {"tr", BoundedCell<litehtml::el_tr>::Make},
};

// Around the words and pictures in an element; one within a line of text has no place of its own.
litehtml::position PlaceOfInk(const litehtml::element& element) {
    litehtml::position around;
    const auto count = static_cast<int>(element.get_children_count());
    // Goes down to the elements without children and joins their places. Places of 20 by 10 at
    // (10, 5) and 10 by 20 at (40, 5) give one of 40 by 20 at (10, 5).
    for (int i = 0; i < count; ++i) {
        const litehtml::position part = PlaceOfInk(*element.get_child(i));
        // An empty part would stretch the result towards its corner without showing anything.
        if (part.width == 0 || part.height == 0) continue;
        // Taken before x and y change, because both edges follow from them and the size.
        const int right = std::max(around.right(), part.right()), bottom = std::max(around.bottom(), part.bottom());
        const bool isFirst = around.empty();
        around.x = isFirst ? part.x : std::min(around.x, part.x);
        around.y = isFirst ? part.y : std::min(around.y, part.y);
        around.width = right - around.x;
        around.height = bottom - around.y;
    }
    // An element without children is itself a word, a picture or the like, so its own place
    // counts.
    return count > 0 ? around : element.get_placement();
}

}  // namespace

// The base is copied from the member url, as pageUrl has been moved from by then; this rests on
// the order in which the class declares them. The scale is read once and holds for the life of the
// view. `need` may already be called before the constructor returns, since Restyle parses the
// page.
PageView::PageView(std::string pageHtml, std::string pageUrl, Size pageRoom, Need pageNeed)
    : html(std::move(pageHtml)),
      url(std::move(pageUrl)),
      base(url),
      room(pageRoom),
      need(std::move(pageNeed)),
      scale(GetDisplayMetrics().scale) {
    Restyle();
}

PageView::~PageView() {
    document = nullptr;  // while its fonts can still be given back
}

void PageView::Restyle() {
    // The document was made with a pointer to the context, so it goes before the context is
    // replaced.
    document = nullptr;
    // A fresh context drops the old master sheet, whose colours no longer hold. Sheets and
    // pictures that have come are kept, so they are not fetched again.
    context = {};
    context.load_master_stylesheet(PageStyle().c_str());
    Parse();
}

void PageView::Parse() {
    // A base that the page names is found anew by each parse, through set_base_url.
    base = url;
    importsLeft = MostParts;
    // The old document gives its fonts back before the new one asks for its own.
    document = nullptr;
    // This calls back into the view, among others import_css, which may raise waitedStyles. Render
    // then finds the page not ready and waits.
    document = litehtml::document::createFromUTF8(html.c_str(), this, &context);
    Render();
}

uint32_t PageView::RefreshPause() const {
    constexpr int32_t Day = 24 * 60 * 60;
    // Each step may find nothing, and the answer is then 0. A pause is held between 0 and one day,
    // so a negative one counts as 0 as well.
    const litehtml::element::ptr root = document ? document->root() : nullptr;
    const litehtml::element::ptr wish = root ? root->select_one("meta[http-equiv=refresh]") : nullptr;
    return wish ? static_cast<uint32_t>(std::clamp(ParseInt32(wish->get_attr("content", "")), 0, Day)) : 0;
}

void PageView::Render() {
    // Each layout gets its full number of steps, whatever the last one used.
    stepsLeft = MostSteps;
    if (document && IsReady()) document->render(std::max(1, Unscaled(room.width)));
    // Places may have moved, so Links has to collect them again.
    knowsLinks = false;
}

void PageView::SetRoom(Size newRoom) {
    // The new room is stored before anything else, as media_changed and the layout ask for it
    // through get_media_features and get_client_rect. If it equals the old one, there is nothing
    // to do.
    if (std::exchange(room, newRoom) == newRoom) return;
    if (document) document->media_changed();
    Render();
}

void PageView::Want(FetchedFile::Kind kind, const std::string& address) {
    // The set keeps each address from being asked for twice, also across parses. A sheet turned
    // away by the limit is not counted as awaited, so it cannot keep the page from becoming ready.
    if (wanted.size() >= MostParts || !wanted.insert(address).second) return;
    // Counted before the request goes out, so that the count is right whenever the answer comes.
    if (kind == FetchedFile::Kind::Style) ++waitedStyles;
    need(kind, address);
}

void PageView::Add(const FetchedFile& part) {
    const bool isGood = part.error == Error::None && part.status < 300;
    if (part.kind == FetchedFile::Kind::Style) {
        // A sheet that failed is kept as an empty one. It is then found by import_css and not
        // awaited, and the page appears without it.
        styles[part.wanted] = isGood ? part.bytes : "";
        // Only the last awaited sheet starts a parse. That parse may meet further imports in the
        // new sheets and raise the count again, so several rounds are possible.
        if (--waitedStyles == 0) Parse();
    } else if (isGood && part.image.width > 0 && part.image.bits.size() <= pictureRoom) {
        pictureRoom -= part.image.bits.size();
        auto image = std::make_unique<Image>();
        image->picture = part.image;
        images[part.wanted] = std::move(image);
        // A layout is enough here: get_image_size now finds the picture, while the styles have not
        // changed.
        Render();
    }
}

int32_t PageView::Scaled(int32_t length) const {
    return static_cast<int32_t>(std::lround(length * scale));
}

// Each edge is rounded on its own, not the width, so that neighbours still touch. At a scale of
// 1.5, places from 1 to 2 and from 2 to 3 become 2 to 3 and 3 to 5.
PixelRect PageView::Scaled(const litehtml::position& place) const {
    return {Scaled(place.left()), Scaled(place.top()), Scaled(place.right()), Scaled(place.bottom())};
}

int32_t PageView::Unscaled(int32_t length) const {
    // Rounds down, also below zero: 100 display pixels at a scale of 1.5 are 66 page pixels.
    return static_cast<int32_t>(std::floor(length / scale));
}

int32_t PageView::Height() const {
    return document && IsReady() ? Scaled(document->height()) : 0;
}

void PageView::Draw(Canvas& target, int32_t scrollY, const PixelRect& damage) {
    if (!document || !IsReady()) return;
    // The drawing calls of litehtml carry no canvas of ours, so they find it here. It is cleared
    // again below, and set_clip and del_clip do nothing without it.
    canvas = &target;
    target.Save();
    // The page is drawn in its own coordinates, from its top, and the origin moves it up by what
    // is scrolled.
    target.SetOrigin(target.Origin() - Point{0, scrollY});
    target.SetValue(CanvasValue::BackMode, Transparent);
    const int32_t top = Unscaled(damage.top + scrollY);
    // The start and the size are both rounded down and may each lose nearly a pixel, hence the 2
    // more. At a scale of 1.5, a damage from 1 to 5 is 0.67 to 3.33 in page pixels; the clip
    // reaches from 0 to 4.
    const litehtml::position clip(Unscaled(damage.left), top, Unscaled(damage.Width()) + 2,
                                  Unscaled(damage.Height()) + 2);
    document->draw(0, 0, 0, &clip);
    target.Restore();
    canvas = nullptr;
}

// Links

std::string PageView::LinkAt(Point point) {
    if (!document || !IsReady()) return {};
    const int32_t x = Unscaled(point.x), y = Unscaled(point.y);
    // The innermost element at the point is often a word or picture inside a link, so the search
    // goes up through its parents to the first "a" with a target.
    for (auto element = document->root()->get_element_by_point(x, y, x, y); element; element = element->parent()) {
        const char* const target = element->get_attr("href");
        if (target && std::string_view(element->get_tagName()) == "a") return Resolve(target);
    }
    return {};
}

const std::vector<PageView::Link>& PageView::Links() {
    // The list is collected once and kept until Render clears the flag. The reference stays valid,
    // but its contents change with the next collection.
    if (std::exchange(knowsLinks, true)) return links;
    links.clear();
    if (!document || !IsReady()) return links;
    for (const litehtml::element::ptr& anchor : document->root()->select_all("a")) {
        const char* const target = anchor->get_attr("href");
        // Anchors without a target only mark a place, and those without visible contents cannot be
        // pointed at; both are left out.
        const PixelRect place = target ? Scaled(PlaceOfInk(*anchor)) : PixelRect{};
        if (!place.IsEmpty()) links.push_back({Resolve(target), place});
    }
    return links;
}

int32_t PageView::PlaceOf(const std::string& name) {
    // The name becomes part of a selector, where other signs could have a meaning of their own.
    // Names with such signs are not looked for and give -1.
    const bool isPlain = std::all_of(name.begin(), name.end(), [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' || c == '_';
    });
    if (!document || !IsReady() || name.empty() || !isPlain) return -1;
    // An id goes before a name: "part-2" is looked for as [id=part-2] and then as [name=part-2].
    for (const char* attribute : {"id", "name"}) {
        const auto found = document->root()->select_one(std::string("[") + attribute + "=" + name + "]");
        if (found) return Scaled(found->get_placement().top());
    }
    return -1;
}

// Blanks around a reference are cut off, and one that is empty or all blank gives an empty
// address, which the callers do not fetch. An empty `from` stands for the page's base; import_css
// gives sheets their own address there.
std::string PageView::ResolveFrom(const std::string& from, const std::string& reference) const {
    const size_t start = reference.find_first_not_of(" \t\r\n");
    if (start == reference.npos) return {};
    const size_t end = reference.find_last_not_of(" \t\r\n") + 1;
    return litehtml::resolve(litehtml::url(from.empty() ? base : from),
                             litehtml::url(reference.substr(start, end - start)))
        .string();
}

std::string PageView::Resolve(const std::string& reference) const {
    return ResolveFrom(base, reference);
}

void PageView::set_base_url(const char* newBase) {
    // Resolved against the address of the page and not the present base, so that a relative base
    // does not build on an earlier one.
    base = newBase ? ResolveFrom(url, newBase) : url;
}

// Text

litehtml::uint_ptr PageView::create_font(const char* face, int size, int weight, litehtml::font_style italic,
                                         unsigned int decoration, litehtml::font_metrics* metrics) {
    // The font is made in display pixels, so that its letters are sharp. The height is negative,
    // which to Windows means that of the letters and not of the whole line, and is at least 1
    // because 0 would mean a default size.
    const DrawHandle font = CreateFont({.height = -std::clamp(Scaled(size), 1, 1000),
                                        .weight = weight,
                                        .italic = italic == litehtml::fontStyleItalic,
                                        .underline = (decoration & litehtml::font_decoration_underline) != 0,
                                        .strikeOut = (decoration & litehtml::font_decoration_linethrough) != 0,
                                        .face = FaceOf(face)});
    Canvas measure;
    measure.Select(font);
    const FontMetrics own = measure.Metrics();
    // Rounded up, so that the layout leaves no less room than the letters need.
    const auto toPage = [&](int32_t length) { return static_cast<int>(std::ceil(length / scale)); };
    metrics->ascent = toPage(own.ascent);
    metrics->descent = toPage(own.descent);
    // The sum of the rounded parts, as rounding the height by itself could give a different
    // number.
    metrics->height = metrics->ascent + metrics->descent;
    metrics->x_height = size / 2;
    // Spaces need drawing only where a line runs under or through them.
    metrics->draw_spaces = decoration != 0;
    // The layout keeps the handle as a plain number and returns it through delete_font, where it
    // is freed.
    return font.number;
}

void PageView::delete_font(litehtml::uint_ptr font) {
    DeleteObject(DrawHandle{font});
}

int PageView::text_width(const char* text, litehtml::uint_ptr font) {
    Canvas measure;
    measure.Select(DrawHandle{font});
    // Measured with the font as it is drawn and then brought to page pixels. Rounding up keeps a
    // word from running into the next: 100 at a scale of 1.5 is 67.
    return static_cast<int>(std::ceil(measure.TextExtent(FromUtf8(text)).width / scale));
}

void PageView::draw_text(litehtml::uint_ptr, const char* text, litehtml::uint_ptr font, litehtml::web_color color,
                         const litehtml::position& place) {
    canvas->Select(DrawHandle{font});
    canvas->SetValue(CanvasValue::TextColor, ToColor(color));
    canvas->Text({Scaled(place.left()), Scaled(place.top())}, FromUtf8(text));
}

void PageView::transform_text(std::string& text, litehtml::text_transform how) {
    // Letters are changed in UTF-16, since one letter may take several bytes in UTF-8.
    std::u16string wide = FromUtf8(text);
    for (size_t i = 0; i < wide.size(); ++i) {
        // A word begins at the start of the text or after a space: "two words" is capitalized to
        // "Two Words".
        const bool isFirst = i == 0 || IsSpace(wide[i - 1]);
        if (how == litehtml::text_transform_uppercase || (how == litehtml::text_transform_capitalize && isFirst))
            wide[i] = ToUpper(wide[i]);
        if (how == litehtml::text_transform_lowercase) wide[i] = ToLower(wide[i]);
    }
    text = ToUtf8(wide);
}

void PageView::draw_list_marker(litehtml::uint_ptr, const litehtml::list_marker& marker) {
    using namespace litehtml;
    const PixelRect place = Scaled(marker.pos);
    const platform::Color color = ToColor(marker.color);
    // With half the width as radius, a square place becomes a circle.
    const double radius = place.Width() / 2.0;
    switch (marker.marker_type) {
        case list_style_type_none: return;
        case list_style_type_disc: return canvas->FillRound(place, radius, color);
        case list_style_type_circle: return canvas->FillRound(place, radius, NoColor, color, theme::Hairline());
        case list_style_type_square: return canvas->Fill(place, color);
        default: break;
    }
    const std::u16string text = FromUtf8(MarkerText(marker.marker_type, marker.index));
    canvas->Select(DrawHandle{marker.font});
    canvas->SetValue(CanvasValue::TextColor, color);
    // The text ends 6 page pixels before the right edge and grows to the left, so that the stops
    // of "9." and "10." stand below each other. The font must be selected before the text is
    // measured.
    canvas->Text({place.right - canvas->TextExtent(text).width - Scaled(6), place.top}, text);
}

// Pictures and areas

void PageView::load_image(const char* source, const char* from, bool) {
    const std::string address = ResolveFrom(from ? from : "", source);
    // Called for pictures again at each parse; Want lets only the first request through.
    if (!address.empty()) Want(FetchedFile::Kind::Image, address);
}

void PageView::get_image_size(const char* source, const char* from, litehtml::size& size) {
    const auto found = images.find(ResolveFrom(from ? from : "", source));
    // The size stays as the layout gave it until the picture has come, when Add lays the page out
    // again.
    if (found == images.end()) return;
    size.width = static_cast<int>(found->second->picture.width);
    size.height = static_cast<int>(found->second->picture.height);
}

DrawHandle PageView::IconFor(Image& image, Size size) {
    // Only the last size is kept. A picture shown at two sizes on one page is scaled anew at each
    // change between them.
    if (IconSize(image.icon) != size) {
        DeleteObject(image.icon);
        image.icon = ScalePicture(image.picture, size);
    }
    return image.icon;
}

void PageView::Fill(const PixelRect& place, double radius, const litehtml::web_color& color) {
    if (color.alpha == 0 || place.IsEmpty()) return;
    if (color.alpha == 255) {
        return radius > 0 ? canvas->FillRound(place, radius, ToColor(color)) : canvas->Fill(place, ToColor(color));
    }
    // A colour that lets the ground through is drawn as an icon of one pixel, stretched over the
    // whole place, since icons carry an alpha.
    const DrawHandle pixel = CreateBitmap(Size{1, 1});
    // Blue comes first in the bitmap, unlike in web_color.
    const std::byte bytes[] = {std::byte{color.blue}, std::byte{color.green}, std::byte{color.red},
                               std::byte{color.alpha}};
    std::copy(std::begin(bytes), std::end(bytes), BitmapBits(pixel).begin());
    const DrawHandle icon = CreateIcon(pixel);
    canvas->DrawIcon(place.Corner(), icon, place.Extent());
    DeleteObject(icon);
    DeleteObject(pixel);
}

void PageView::DrawTiles(const litehtml::background_paint& background) {
    const auto found = images.find(ResolveFrom(background.baseurl, background.image));
    if (found == images.end()) return;
    const Size size{std::clamp(Scaled(background.image_size.width), 0, LargestShownImage),
                    std::clamp(Scaled(background.image_size.height), 0, LargestShownImage)};
    // The icon still belongs to the image, so it is not deleted here.
    const DrawHandle icon = size.width > 0 && size.height > 0 ? IconFor(*found->second, size) : DrawHandle{};
    if (!icon) return;
    const PixelRect clip = Scaled(background.clip_box);
    canvas->Save();
    canvas->ClipTo(clip);
    // What is already clipped away needs no tiles, so both loops run over the visible part only.
    const PixelRect seen = canvas->Clip().Bounds();
    const Point first{Scaled(background.position_x), Scaled(background.position_y)};
    const auto repeat = background.repeat;
    const bool across = repeat == litehtml::background_repeat_repeat || repeat == litehtml::background_repeat_repeat_x;
    const bool down = repeat == litehtml::background_repeat_repeat || repeat == litehtml::background_repeat_repeat_y;
    // From the tile at the corner of what is seen.
    const auto start = [](bool repeats, int32_t from, int32_t seenFrom, int32_t step) {
        // Goes back from the seen edge to the last tile that begins at or before it. With tiles of
        // 40 from 10 and an edge at 105, the rest is 15 and the start is 90. The second % keeps
        // the rest positive when the edge lies before the first tile: from 100 with an edge at 10,
        // the start is -20.
        return repeats ? seenFrom - ((seenFrom - from) % step + step) % step : from;
    };
    // Counts over all rows together, so both loops have to look at it.
    int32_t left = MostTiles;
    for (int32_t y = start(down, first.y, seen.top, size.height); left > 0 && y < seen.bottom; y += size.height) {
        for (int32_t x = start(across, first.x, seen.left, size.width); left > 0 && x < seen.right; x += size.width) {
            canvas->DrawIcon({x, y}, icon);
            --left;
            // Without repetition, a row has one tile, and below there is only one row.
            if (!across) break;
        }
        if (!down) break;
    }
    canvas->Restore();
}

void PageView::draw_background(litehtml::uint_ptr, const litehtml::background_paint& background) {
    // The colour goes first, as the picture lies on top of it and may have clear parts.
    Fill(Scaled(background.clip_box), background.border_radius.top_left_x * scale, background.color);
    if (!background.image.empty()) DrawTiles(background);
}

void PageView::draw_borders(litehtml::uint_ptr, const litehtml::borders& borders, const litehtml::position& place,
                            bool) {
    const PixelRect rect = Scaled(place);
    const auto widthOf = [&](const litehtml::border& border) {
        // The styles none and hidden come first in litehtml's list, so all above them are visible
        // ones.
        const bool isShown = border.style > litehtml::border_style_hidden && border.width > 0 && border.color.alpha > 0;
        // A border that is shown keeps at least one display pixel, however small the scale makes
        // it.
        return isShown ? std::max(1, Scaled(border.width)) : 0;
    };
    const int32_t left = widthOf(borders.left), top = widthOf(borders.top);
    const int32_t right = widthOf(borders.right), bottom = widthOf(borders.bottom);
    const double radius = borders.radius.top_left_x * scale;
    // A rounded frame is drawn in one stroke, which needs one width on all sides; it takes the
    // colour of the left one. All other borders are made of four rectangles.
    if (radius > 0 && left > 0 && left == top && left == right && left == bottom)
        return canvas->FillRound(rect, radius, NoColor, ToColor(borders.left.color), left);
    // Top and bottom take the corners, and the sides lie between them. No corner is painted twice,
    // which would show with colours that are partly clear. A side of width 0 is an empty place,
    // which Fill skips.
    Fill({rect.left, rect.top, rect.right, rect.top + top}, 0, borders.top.color);
    Fill({rect.left, rect.bottom - bottom, rect.right, rect.bottom}, 0, borders.bottom.color);
    Fill({rect.left, rect.top + top, rect.left + left, rect.bottom - bottom}, 0, borders.left.color);
    Fill({rect.right - right, rect.top + top, rect.right, rect.bottom - bottom}, 0, borders.right.color);
}

void PageView::set_clip(const litehtml::position& place, const litehtml::border_radiuses&, bool validX, bool validY) {
    if (!canvas) return;
    PixelRect rect = Scaled(place);
    const PixelRect whole = canvas->Clip().Bounds();
    // An axis that the layout does not want clipped keeps the bounds of the present clip.
    if (!validX) rect.left = whole.left, rect.right = whole.right;
    if (!validY) rect.top = whole.top, rect.bottom = whole.bottom;
    // Each Save here is undone by the Restore in del_clip, so the two calls must come in pairs.
    canvas->Save();
    canvas->ClipTo(rect);
}

void PageView::del_clip() {
    if (canvas) canvas->Restore();
}

// What the page asks about its surroundings

void PageView::import_css(std::string& text, const std::string& source, std::string& from) {
    const std::string address = ResolveFrom(from, source);
    const auto found = styles.find(address);
    if (found != styles.end()) {
        // Without this limit, two sheets that import each other would never come to an end. The
        // count is for the whole parse and is set anew by Parse.
        if (importsLeft == 0) return;  // sheets may import each other in a ring
        --importsLeft;
        text = found->second;
        // References inside the sheet are relative to the sheet itself, not to the page.
        from = address;
    } else if (!address.empty()) {
        Want(FetchedFile::Kind::Style, address);
    }
}

litehtml::element::ptr PageView::create_element(const char* tag, const litehtml::string_map&,
                                                const litehtml::document::ptr& owner) {
    const auto* const row = std::ranges::find(Tags, std::string_view(tag), &TagRow::name);
    // Tags without a row are bounded as well, since a style can turn any of them into a cell.
    if (row == std::end(Tags)) return BoundedCell<litehtml::html_tag>::Make(owner);
    // Null tells litehtml to make the element itself.
    return row->make ? row->make(owner) : nullptr;
}

void PageView::get_client_rect(litehtml::position& client) const {
    // In page pixels, as all that the layout is told; the room is kept in those of the display.
    client = {0, 0, Unscaled(room.width), Unscaled(room.height)};
}

void PageView::get_media_features(litehtml::media_features& media) const {
    const Size screen = GetDisplayMetrics().screen;
    media.type = litehtml::media_type_screen;
    media.width = Unscaled(room.width);
    media.height = Unscaled(room.height);
    media.device_width = Unscaled(screen.width);
    media.device_height = Unscaled(screen.height);
    media.color = 8;
    // Page pixels count 96 to the inch, so a scale of 1.5 gives 144.
    media.resolution = static_cast<int>(std::lround(96 * scale));
}

void PageView::get_language(std::string& language, std::string& culture) const {
    language = "en";
    culture.clear();
}

}  // namespace platform
