#include "platform/win/web/PageCheck.h"

#include <algorithm>
#include <array>
#include <map>
#include <string>

#include "platform/Text.h"

namespace platform {

namespace {

constexpr size_t DeepestNesting = 400;
constexpr size_t MostElements = 200'000;

// They hold nothing, or end where the next one begins.
constexpr std::array Flat = {"area", "base", "br",     "col", "dd",    "dt",     "embed", "hr", "img", "input", "li",
                             "link", "meta", "option", "p",   "param", "source", "td",    "th", "tr",  "track", "wbr"};

std::string TagName(std::string_view tag) {
    std::string name;
    for (const char c : tag.substr(0, 32)) {
        if (IsSpace(c) || c == '>' || c == '/') break;
        name += ToLower(c);
    }
    return name;
}

}  // namespace

// The parser repeats elements that were left open in every paragraph that follows, so each start counts for as many as
// are open.
bool IsSoundPage(std::string_view html) {
    std::map<std::string, size_t> open;
    size_t depth = 0;
    size_t elements = 0;
    for (size_t at = html.find('<'); at != html.npos; at = html.find('<', at + 1)) {
        const bool isEnd = at + 1 < html.size() && html[at + 1] == '/';
        const std::string name = TagName(html.substr(at + (isEnd ? 2 : 1)));
        if (name.empty() || name[0] < 'a' || name[0] > 'z') continue;
        elements += 1 + depth / 8;
        if (std::find(Flat.begin(), Flat.end(), name) == Flat.end()) {
            size_t& count = open[name];
            if (!isEnd) {
                ++count;
                ++depth;
            } else if (count > 0) {
                --count;
                --depth;
            }
        }
        if (depth > DeepestNesting || elements > MostElements) return false;
    }
    return true;
}

}  // namespace platform
