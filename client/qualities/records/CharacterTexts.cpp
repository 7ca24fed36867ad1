/*
 * Decides which characters a name may hold in a language, and finds the text for a race and sex.
 * Letters that are good everywhere are tested first, then the language's own row of a table. The
 * player's language is one value shared by all; a NameCharacters copies it when made, so a later
 * change does not reach those that exist.
 */
#include "client/qualities/records/CharacterTexts.h"

#include <algorithm>
#include <string_view>

#include "core/ids/Languages.h"
#include "core/ids/StringTables.h"

namespace {

struct Letters {
    uint32_t language;
    std::u16string_view extra;
    char16_t first = 1;  // of a range; none when the last stands before it
    char16_t last = 0;
};
constexpr uint32_t Chinese = 0x41000001;  // which this client has no texts of
constexpr Letters OtherLetters[] = {
    {language::French, u"\u00E8\u00C8\u00E9\u00C9\u00E0\u00C0\u00E7\u00C7\u00F9\u00DA"},
    {language::German, u"\u00FC\u00DC\u00F6\u00D6\u00E4\u00C4"},
    {language::Korean, u"", u'\uAC00', u'\uD7A3'},
    {Chinese, u"", u'\u3400', u'\u9FB0'},
};

uint32_t playerLanguage = language::English;

constexpr uint32_t Male = 0x1000;
constexpr struct {
    uint32_t race;
    uint32_t male;
    uint32_t female;
} RaceTokens[] = {
    {1, StringHash("ID_RaceAndSex_HumanMale"), StringHash("ID_RaceAndSex_HumanFemale")},
    {2, StringHash("ID_RaceAndSex_OrdrakMale"), StringHash("ID_RaceAndSex_OrdrakFemale")},
    {4, StringHash("ID_RaceAndSex_QuesselMale"), StringHash("ID_RaceAndSex_QuesselFemale")},
    {8, StringHash("ID_RaceAndSex_SkarnMale"), StringHash("ID_RaceAndSex_SkarnFemale")},
    {16, StringHash("ID_RaceAndSex_VaelithMale"), StringHash("ID_RaceAndSex_VaelithFemale")},
};

}  // namespace

bool IsNameCharacterAllowed(char16_t c, uint32_t language) {
    // Setting this bit turns A to Z into a to z: 'Q' is 0x51 and becomes 0x71. Nothing but these
    // letters can land in that range.
    const auto lower = static_cast<char16_t>(c | 0x20);
    if ((lower >= u'a' && lower <= u'z') || c == u'\'' || c == u'-' || c == u' ') return true;
    const auto* const letters = std::ranges::find(OtherLetters, language, &Letters::language);
    // A language without a row, such as English, ends here with false.
    return letters != std::end(OtherLetters) &&
           (letters->extra.find(c) != letters->extra.npos || (c >= letters->first && c <= letters->last));
}

bool IsNameJamoAllowed(char16_t c, uint32_t language) {
    return language == language::Korean && c >= u'\u3131' && c <= u'\u3163';
}

void NameCharacters::SetPlayerLanguage(uint32_t language) {
    playerLanguage = language;
}

NameCharacters NameCharacters::OfPlayer() {
    return NameCharacters(playerLanguage);
}

StringInfo RaceAndSexStringId(uint32_t race, uint32_t sex) {
    StringInfo text;
    for (const auto& tokens : RaceTokens) {
        // The race must match as a whole and not by bits, so 3 finds no row. A sex of 0 passes
        // over all rows and comes to the empty text; one that is neither 0 nor Male takes the
        // female token.
        if (tokens.race != race || sex == 0) continue;
        text.Set(sex == Male ? tokens.male : tokens.female, string_table::Characters);
        return text;
    }
    text.SetLiteral({});
    return text;
}
