/*
 * Cuts a text into words at given delimiters, and takes the first word of an interface text.
 */
#include "client/gameui/company/ChatChannels.h"

#include <algorithm>

#include "client/ui/UITexts.h"

std::vector<wpstring> AddTokenizedEntries(const wpstring& text, std::u16string_view delimiters) {
    std::vector<wpstring> pieces;
    std::u16string_view rest = text.AsView();
    while (!rest.empty()) {
        // When no delimiter is left, the search gives npos, and the minimum turns that into all
        // that remains. With ";" as delimiter, "a;;b" gives "a" and "b".
        const size_t length = std::min(rest.find_first_of(delimiters), rest.size());
        if (length > 0) pieces.emplace_back(rest.substr(0, length));
        rest.remove_prefix(std::min(length + 1, rest.size()));
    }
    return pieces;
}

wpstring FirstWordOf(const char* token) {
    const std::vector<wpstring> words = AddTokenizedEntries(InterfaceText(token).ToString(), u";:,");
    return words.empty() ? wpstring() : words.front();
}
