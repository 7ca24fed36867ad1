/*
 * Turns the bytes of an answer into UTF-8 text that PageView can lay out. ToPageText decides from
 * the type whether they are a page, plain text or neither, then looks for the name of a character
 * set, finds its code page and converts. Plain text goes through EscapeHtml last, so that its
 * signs are not read as markup.
 */
#include "platform/win/web/PageText.h"

#include <algorithm>

#include "platform/CodePage.h"
#include "platform/Number.h"
#include "platform/Text.h"

namespace platform {

namespace {

constexpr size_t HeadSize = 1024;  // a page names its character set early

struct CharacterSet {
    const char* name;
    unsigned codePage;
};
// Sets named "windows-" or "cp" say their number themselves. All others are taken for UTF-8.
constexpr CharacterSet CharacterSets[] = {{"iso-8859-1", 1252},  {"latin1", 1252},       {"us-ascii", 1252},
                                          {"iso-8859-2", 28592}, {"iso-8859-15", 28605}, {"koi8-r", 20866},
                                          {"shift_jis", 932},    {"euc-kr", 949},        {"gb2312", 936},
                                          {"gbk", 936},          {"big5", 950}};

std::string Lower(std::string_view text) {
    std::string lower(text);
    std::transform(lower.begin(), lower.end(), lower.begin(), [](char c) { return ToLower(c); });
    return lower;
}

// Gives the name after the first "charset=" in lower case, or nothing: text/html; charset="UTF-8"
// gives utf-8. Where no end sign follows, the name runs to the end of the text.
std::string FindCharacterSet(std::string_view text) {
    constexpr std::string_view Name = "charset=";
    const std::string lower = Lower(text);
    size_t start = lower.find(Name);
    if (start == lower.npos) return {};
    start = lower.find_first_not_of("\"' ", start + Name.size());
    return start == lower.npos ? "" : lower.substr(start, lower.find_first_of("\"'; />", start) - start);
}

unsigned CodePageOf(const std::string& name) {
    for (const std::string_view prefix : {"windows-", "cp"}) {
        // "windows-1251" gives 1251 without an entry in the table.
        if (name.starts_with(prefix)) return ParseUInt32(name.c_str() + prefix.size());
    }
    for (const CharacterSet& entry : CharacterSets) {
        if (name == entry.name) return entry.codePage;
    }
    return 0;
}

}  // namespace

std::string EscapeHtml(std::string_view text) {
    std::string escaped;
    for (const char c : text) {
        switch (c) {
            case '<': escaped += "&lt;"; break;
            case '>': escaped += "&gt;"; break;
            case '&': escaped += "&amp;"; break;
            case '"': escaped += "&quot;"; break;
            default: escaped += c; break;
        }
    }
    return escaped;
}

bool ToPageText(const std::string& bytes, const std::string& type, std::string& out) {
    const std::string kind = Lower(type);
    const bool isPage = kind.empty() || kind.starts_with("text/html") || kind.find("xhtml") != kind.npos;
    // Here out is still as the caller left it.
    if (!isPage && !kind.starts_with("text/plain")) return false;
    std::string name = FindCharacterSet(type);
    // The server's word goes first. Plain text has no markup that could name a set, so it is not
    // searched.
    if (name.empty() && isPage) name = FindCharacterSet(std::string_view(bytes).substr(0, HeadSize));
    const unsigned codePage = CodePageOf(name);
    // Where no set is named or its code page is not known, the bytes stay as they are.
    out = codePage != 0 && IsCodePageKnown(codePage) ? ToUtf8(Widen(bytes, codePage)) : bytes;
    // A byte order mark would otherwise count as text of the page.
    if (out.starts_with("\xEF\xBB\xBF")) out.erase(0, 3);
    if (!isPage) out = "<pre>" + EscapeHtml(out) + "</pre>";
    return true;
}

}  // namespace platform
