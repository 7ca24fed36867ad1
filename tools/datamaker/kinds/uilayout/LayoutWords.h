#pragma once

// The words that layouts may use for kinds of elements and for properties. The classes of elements know them by their
// numbers alone (client/ui/elements), and never miss one: so a word that is none is refused here. Whoever gives
// elements a new word adds it to the lists in LayoutWords.cpp.

#include <string>
#include <string_view>
#include <vector>

#include "client/ui/layout/UILayout.h"

namespace LayoutWords {

using Words = std::vector<std::string>;

// What an id names.
enum class Referred : uint8_t { Nothing, Root, Element, State };

struct Property {
    UIPropertyRecord::Kind kind{};
    const char* keyword = nullptr;  // with which it is told; null for a word that is none
    Referred referred = Referred::Nothing;
};

Words Kinds();
// Fonts and their colours may have a number: "font2", "font_color3_red".
Property FindProperty(std::string_view name);
Words Properties();

bool AreAlike(std::string_view a, std::string_view b);  // but for capitals
// The end of a message about a word that is not among the known ones: `: did you mean "rollover"?`, or all, if they are
// few.
std::string Advice(std::string_view word, const Words& known);

}  // namespace LayoutWords
