// Three kinds of page. Pages of one byte a character are a table of their upper 128 characters, both ways; that of 1252
// is written here, the others are asked of iconv once. UTF-8 is our own code. All others go through iconv, with
// converters that each thread keeps. In every page that holds ASCII in its place, runs of ASCII are copied without
// looking at the page.

#include "platform/CodePage.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <cstdint>
#include <cstring>
#include <iconv.h>
#include <memory>
#include <utility>

#include "platform/Error.h"
#include "platform/TextOutput.h"

namespace platform {

namespace {

// In a table of upper characters it also marks a byte that has no character.
constexpr char16_t Replacement = 0xFFFD;
constexpr unsigned Utf8Page = 65001;

// Chooses the way that WidenInto and NarrowInto take, and whether runs of ASCII may be copied
// unseen.
enum class Kind : uint8_t {
    OneByte,
    Utf8,
    ManyBytes,
    Escapes,  // ASCII characters may mean something else
    Hz,       // EUC-CN in seven bits, between "~{" and "~}"
};

struct CodePageRow {
    unsigned number;
    Kind kind;
    const char* name;  // iconv's
};

// Must stay sorted by number, since FindPage searches by halves. The place of a row is also its
// index among the converters and the tables.
constexpr CodePageRow Pages[] = {
    {437, Kind::OneByte, "CP437"},         {737, Kind::OneByte, "CP737"},         {775, Kind::OneByte, "CP775"},
    {850, Kind::OneByte, "CP850"},         {852, Kind::OneByte, "CP852"},         {855, Kind::OneByte, "CP855"},
    {857, Kind::OneByte, "CP857"},         {858, Kind::OneByte, "CP858"},         {860, Kind::OneByte, "CP860"},
    {861, Kind::OneByte, "CP861"},         {862, Kind::OneByte, "CP862"},         {863, Kind::OneByte, "CP863"},
    {865, Kind::OneByte, "CP865"},         {866, Kind::OneByte, "CP866"},         {869, Kind::OneByte, "CP869"},
    {874, Kind::OneByte, "CP874"},         {932, Kind::ManyBytes, "CP932"},       {936, Kind::ManyBytes, "CP936"},
    {949, Kind::ManyBytes, "CP949"},       {950, Kind::ManyBytes, "CP950"},       {1250, Kind::OneByte, "CP1250"},
    {1251, Kind::OneByte, "CP1251"},       {1252, Kind::OneByte, "CP1252"},       {1253, Kind::OneByte, "CP1253"},
    {1254, Kind::OneByte, "CP1254"},       {1255, Kind::OneByte, "CP1255"},       {1256, Kind::OneByte, "CP1256"},
    {1257, Kind::OneByte, "CP1257"},       {1258, Kind::OneByte, "CP1258"},       {20127, Kind::ManyBytes, "ASCII"},
    {20866, Kind::OneByte, "KOI8-R"},      {21866, Kind::OneByte, "KOI8-U"},      {28591, Kind::OneByte, "ISO-8859-1"},
    {28592, Kind::OneByte, "ISO-8859-2"},  {28593, Kind::OneByte, "ISO-8859-3"},  {28594, Kind::OneByte, "ISO-8859-4"},
    {28595, Kind::OneByte, "ISO-8859-5"},  {28596, Kind::OneByte, "ISO-8859-6"},  {28597, Kind::OneByte, "ISO-8859-7"},
    {28598, Kind::OneByte, "ISO-8859-8"},  {28599, Kind::OneByte, "ISO-8859-9"},  {28603, Kind::OneByte, "ISO-8859-13"},
    {28605, Kind::OneByte, "ISO-8859-15"}, {50220, Kind::Escapes, "ISO-2022-JP"}, {50221, Kind::Escapes, "ISO-2022-JP"},
    {50222, Kind::Escapes, "ISO-2022-JP"}, {50225, Kind::Escapes, "ISO-2022-KR"}, {50227, Kind::Escapes, "ISO-2022-CN"},
    {50229, Kind::Escapes, "ISO-2022-CN"}, {51932, Kind::ManyBytes, "EUC-JP"},    {51936, Kind::ManyBytes, "EUC-CN"},
    {51949, Kind::ManyBytes, "EUC-KR"},    {52936, Kind::Hz, "EUC-CN"},           {54936, Kind::ManyBytes, "GB18030"},
    {65000, Kind::Escapes, "UTF-7"},       {Utf8Page, Kind::Utf8, "UTF-8"},
};
constexpr size_t PageCount = std::size(Pages);

// Holds the number of a row of Pages and never 0, because SetDefaultCodePage stores only what
// FindPage found.
std::atomic<unsigned> defaultPage = 1252;

// Null for a number that is not in Pages; 0 stands for the default page.
const CodePageRow* FindPage(unsigned number) {
    if (number == 0) number = DefaultCodePage();
    const CodePageRow* page =
        std::lower_bound(std::begin(Pages), std::end(Pages), number,
                         [](const CodePageRow& one, unsigned wanted) { return one.number < wanted; });
    return page != std::end(Pages) && page->number == number ? page : nullptr;
}

template <class Unit>
bool IsAscii(Unit unit) {
    return static_cast<std::make_unsigned_t<Unit>>(unit) < 0x80;
}

// The length of the run of ASCII at the start of a text, eight bytes at a time.
template <class Unit>
size_t AsciiRun(const Unit* text, size_t count) {
    // One mask covers all units of a word: bit 7 of each byte, or bits 7 to 15 of each 16-bit
    // unit. The unit 0x00E9 leaves 0x0080 and so ends the run.
    constexpr uint64_t Others = sizeof(Unit) == 1 ? 0x8080808080808080 : 0xFF80FF80FF80FF80;
    constexpr size_t Step = sizeof(uint64_t) / sizeof(Unit);
    size_t run = 0;
    for (uint64_t word; run + Step <= count; run += Step) {
        // Copied rather than read through a pointer, because the text need not be aligned to eight
        // bytes.
        std::memcpy(&word, text + run, sizeof(word));
        if (word & Others) break;
    }
    // Finds the exact end within the word that broke the loop above, and goes through a tail
    // shorter than a word.
    while (run < count && IsAscii(text[run]))
        run++;
    return run;
}

// Both directions of a one-byte page. Widening indexes `upper` by the byte; narrowing searches
// `byUnit`, which holds the same pairs in order of the character.
struct OneByteTable {
    struct Entry {
        char16_t unit;
        char byte;
    };
    std::array<char16_t, 128> upper;  // the characters of the bytes from 128
    std::array<Entry, 128> byUnit;    // the same, sorted

    // An undefined byte of the first 32 stands for the control character of its own value, and comes back from it.
    constexpr explicit OneByteTable(const std::array<char16_t, 128>& characters) : upper(characters), byUnit() {
        for (size_t i = 0; i < upper.size(); i++) {
            if (upper[i] == Replacement && i < 32) upper[i] = static_cast<char16_t>(0x80 + i);
            // A byte that is still undefined is entered as 0, so looking up Replacement itself
            // finds "no byte" and not some arbitrary undefined one.
            byUnit[i] = {upper[i], upper[i] == Replacement ? '\0' : static_cast<char>(0x80 + i)};
        }
        std::sort(byUnit.begin(), byUnit.end(), [](Entry a, Entry b) { return a.unit < b.unit; });
    }

    char16_t Character(char byte) const {
        return IsAscii(byte) ? static_cast<char16_t>(byte) : upper[static_cast<unsigned char>(byte) - 0x80];
    }

    // The byte of a character above 127, or 0.
    char Byte(char16_t unit) const {
        // Shortcut for characters whose byte equals their value, such as 0xE9 in 1252. The unit
        // must be 0x80 or more, or the index would fall before the table; NarrowByTable skips
        // ASCII first for that reason.
        if (unit <= 0xFF && upper[unit - 0x80] == unit) return static_cast<char>(unit);
        const auto place = std::lower_bound(byUnit.begin(), byUnit.end(), unit,
                                            [](Entry entry, char16_t wanted) { return entry.unit < wanted; });
        return place != byUnit.end() && place->unit == unit ? place->byte : '\0';
    }
};

// The first 32 entries are bytes 0x80 to 0x9F, where 1252 differs from Latin-1. The five gaps
// among them become control characters in the constructor of OneByteTable.
constexpr std::array<char16_t, 128> WesternCharacters() {
    std::array<char16_t, 128> characters{
        0x20AC, Replacement, 0x201A,      0x0192, 0x201E,      0x2026,      0x2020, 0x2021,      0x02C6, 0x2030, 0x0160,
        0x2039, 0x0152,      Replacement, 0x017D, Replacement, Replacement, 0x2018, 0x2019,      0x201C, 0x201D, 0x2022,
        0x2013, 0x2014,      0x02DC,      0x2122, 0x0161,      0x203A,      0x0153, Replacement, 0x017E, 0x0178};
    // From byte 0xA0 on, the character has the value of the byte.
    for (size_t i = 32; i < characters.size(); i++)
        characters[i] = static_cast<char16_t>(0x80 + i);
    return characters;
}

constexpr OneByteTable WesternTable(WesternCharacters());

// Every loop over characters begins beyond ASCII, and skips to the next such place with this.
template <class In, class Out>
void CopyAscii(std::basic_string_view<In>& text, TextOutput<Out>& out) {
    const size_t run = AsciiRun(text.data(), text.size());
    out.Put(text.data(), run);
    text.remove_prefix(run);
}

// What iconv has open, for each page and direction. A plain pointer, so that a text can still be converted while the
// thread's other objects are taken down; and no more, since libraries that are loaded late share little such memory.
enum Direction { Widening, Narrowing };
using Converters = std::array<std::array<iconv_t, 2>, PageCount>;
thread_local Converters* converters;

struct ConverterCloser {
    ~ConverterCloser() {
        // The pointer is cleared before anything is closed, so a conversion that runs later on
        // this thread opens new converters instead of using closed ones.
        const std::unique_ptr<Converters> closed(std::exchange(converters, nullptr));
        for (const auto& both : *closed) {
            for (const iconv_t converter : both) {
                if (converter) iconv_close(converter);
            }
        }
    }
};

// Null when iconv lacks the page.
iconv_t FindConverter(const CodePageRow& page, Direction direction) {
    if (!converters) {
        converters = new Converters{};
        // Constructed when control first gets here, so only threads that convert through iconv
        // have something to take down.
        thread_local ConverterCloser closer;
    }
    iconv_t& converter = (*converters)[static_cast<size_t>(&page - Pages)][direction];
    if (converter) {
        // Null arguments put the converter back into its first shift state; otherwise the state
        // that an earlier text ended in would affect this one.
        iconv(converter, nullptr, nullptr, nullptr, nullptr);
        return converter;
    }
    const iconv_t opened =
        direction == Widening ? iconv_open("UTF-16LE", page.name) : iconv_open(page.name, "UTF-16LE");
    // A failed opening is not kept: the slot stays null and the next call tries again.
    if (opened != reinterpret_cast<iconv_t>(-1)) converter = opened;
    return converter;
}

// Converts until the input ends or a sequence cannot be converted; `text` then begins with it. A null text ends the
// output: it returns to the first shift state.
template <class In, class Out>
bool RunConverter(iconv_t converter, std::basic_string_view<In>* text, TextOutput<Out>& out) {
    char* from = text ? reinterpret_cast<char*>(const_cast<In*>(text->data())) : nullptr;
    size_t left = text ? text->size() * sizeof(In) : 0;
    std::array<Out, 256> piece;
    size_t result;
    bool isFull;
    do {
        char* to = reinterpret_cast<char*>(piece.data());
        size_t room = sizeof(piece);
        result = iconv(converter, text ? &from : nullptr, &left, &to, &room);
        // A full buffer is no failure: the piece is handed on and iconv continues where it
        // stopped. errno is read before other calls can change it.
        isFull = result == static_cast<size_t>(-1) && errno == E2BIG;
        // `room` is what is left in bytes, so the difference is the number of units written.
        out.Put(piece.data(), piece.size() - room / sizeof(Out));
    } while (isFull);
    // iconv has moved past what it converted; `left` counts the unread bytes, and the view is
    // shortened to match.
    if (text) text->remove_prefix(text->size() - left / sizeof(In));
    return result != static_cast<size_t>(-1);
}

bool WidenByIconv(const CodePageRow& page, std::string_view text, TextOutput<char16_t>& out) {
    const iconv_t converter = FindConverter(page, Widening);
    if (!converter) return Fail(Error::GeneralFailure);
    // Each failure replaces and skips one byte, so the loop comes to an end. A lone lead byte 0x81
    // at the end of a 932 text gives one Replacement, and the next run, on an empty text,
    // succeeds.
    while (!RunConverter(converter, &text, out)) {
        out.Put(Replacement);
        text.remove_prefix(1);
    }
    RunConverter<char>(converter, nullptr, out);
    return true;
}

bool IsHighSurrogate(char16_t unit) {
    // The upper six bits tell the halves apart: 0xD800 to 0xDBFF come first in a pair, 0xDC00 to
    // 0xDFFF second.
    return (unit & 0xFC00) == 0xD800;
}

bool IsLowSurrogate(char16_t unit) {
    return (unit & 0xFC00) == 0xDC00;
}

// The next character of a text; half a pair counts as a character that no page has.
char32_t TakeCharacter(std::u16string_view& text) {
    // The text must not be empty.
    const char16_t first = text[0];
    text.remove_prefix(1);
    if (!IsHighSurrogate(first) && !IsLowSurrogate(first)) return first;
    // Only the first unit has been taken here, so whatever follows a lone half is read again as a
    // character of its own.
    if (IsLowSurrogate(first) || text.empty() || !IsLowSurrogate(text[0])) return Replacement;
    // Each half carries ten bits: 0xD83D 0xDE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600.
    const char32_t character = 0x10000 + ((first & 0x3FF) << 10) + (text[0] & 0x3FF);
    text.remove_prefix(1);
    return character;
}

bool NarrowByIconv(const CodePageRow& page, std::u16string_view text, TextOutput<char>& out, bool& usedDefault) {
    const iconv_t converter = FindConverter(page, Narrowing);
    if (!converter) return Fail(Error::GeneralFailure);
    while (!RunConverter(converter, &text, out)) {
        // Only pages of Kind::ManyBytes report the substitution; for Escapes and Hz the flag stays
        // as it was.
        usedDefault |= page.kind == Kind::ManyBytes;
        std::u16string_view mark = u"?";
        // The mark goes through the converter and not straight to `out`, because in a page with
        // shift states a bare '?' could be read as part of a longer character.
        RunConverter(converter, &mark, out);
        // Skips a whole pair at once, so a character beyond 0xFFFF becomes one mark and not two.
        TakeCharacter(text);
    }
    RunConverter<char16_t>(converter, nullptr, out);
    return true;
}

// The table of a page other than 1252 is made when it is first wanted, and stays.
const OneByteTable* FindTable(const CodePageRow& page) {
    if (page.number == 1252) return &WesternTable;
    static std::atomic<const OneByteTable*> tables[PageCount];
    std::atomic<const OneByteTable*>& kept = tables[&page - Pages];
    if (const OneByteTable* table = kept.load(std::memory_order_acquire)) return table;

    std::array<char16_t, 128> characters;
    for (size_t i = 0; i < characters.size(); i++) {
        const char byte = static_cast<char>(0x80 + i);
        // Each byte is converted alone into its own slot; one that iconv rejects leaves
        // Replacement there.
        TextOutput<char16_t> out(&characters[i], 1);
        if (!WidenByIconv(page, {&byte, 1}, out)) return nullptr;
    }
    auto made = std::make_unique<const OneByteTable>(characters);
    const OneByteTable* table = nullptr;
    // Two threads may both make the table. The first to store it wins and gives up ownership; for
    // the other, the exchange writes the winner's pointer into `table`, and its own copy is freed.
    return kept.compare_exchange_strong(table, made.get(), std::memory_order_acq_rel) ? made.release() : table;
}

bool WidenByTable(const CodePageRow& page, std::string_view text, TextOutput<char16_t>& out) {
    const OneByteTable* table = FindTable(page);
    if (!table) return false;
    for (const char byte : text)
        out.Put(table->Character(byte));
    return true;
}

bool NarrowByTable(const CodePageRow& page, std::u16string_view text, TextOutput<char>& out, bool& usedDefault) {
    const OneByteTable* table = FindTable(page);
    if (!table) return false;
    // The text begins beyond ASCII here, and CopyAscii after each character makes that so again,
    // as OneByteTable::Byte requires.
    for (; !text.empty(); CopyAscii(text, out)) {
        const char32_t character = TakeCharacter(text);
        // A table holds single 16-bit units, so the cast would turn a character above 0xFFFF into
        // a wrong one; such a character gets '?' instead.
        const char byte = character <= 0xFFFF ? table->Byte(static_cast<char16_t>(character)) : '\0';
        if (byte == 0) usedDefault = true;
        out.Put(byte ? byte : '?');
    }
    return true;
}

// The next character of UTF-8. What is no character, overlong forms and surrogates among it, counts as Replacement.
char32_t TakeCharacter(std::string_view& text) {
    const auto first = static_cast<unsigned char>(text[0]);
    text.remove_prefix(1);
    if (first < 0x80) return first;
    // 0x80 to 0xBF only continue a sequence, 0xC0 and 0xC1 could only begin overlong forms, and
    // from 0xF5 on the value would exceed 0x10FFFF.
    if (first < 0xC2 || first > 0xF4) return Replacement;

    const int following = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
    // The limits are narrower for the second byte after some first bytes: 0xE0 and 0xF0 need a
    // higher least to exclude overlong forms, 0xED a lower most to exclude surrogates, and 0xF4
    // one to stay within 0x10FFFF.
    unsigned least = first == 0xE0 ? 0xA0 : first == 0xF0 ? 0x90 : 0x80;
    unsigned most = first == 0xED ? 0x9F : first == 0xF4 ? 0x8F : 0xBF;
    // The mask keeps the payload of the first byte: five, four or three bits for one, two or three
    // following bytes. 0xE2 0x82 0xAC starts with 2, then becomes 0x82 and 0x20AC.
    char32_t character = first & (0x3F >> following);
    for (int i = 0; i < following; i++) {
        // At the end of the text 0 stands in, which is below `least`, so a sequence cut short is
        // rejected like a wrong one.
        const unsigned next = text.empty() ? 0 : static_cast<unsigned char>(text[0]);
        // The offending byte is not taken and starts the next character: 0xE2 0x41 gives
        // Replacement and then 'A'.
        if (next < least || next > most) return Replacement;
        character = character << 6 | (next & 0x3F);
        text.remove_prefix(1);
        // The special limits hold for the second byte only.
        least = 0x80;
        most = 0xBF;
    }
    return character;
}

void WidenUtf8(std::string_view text, TextOutput<char16_t>& out) {
    for (; !text.empty(); CopyAscii(text, out)) {
        const char32_t character = TakeCharacter(text);
        // 0xD7C0 is 0xD800 less 0x10000 >> 10, which saves a subtraction: 0x1F600 >> 10 is 0x7D
        // and gives 0xD83D, and the low half is 0xDC00 + 0x200 = 0xDE00.
        if (character >= 0x10000) out.Put(static_cast<char16_t>(0xD7C0 + (character >> 10)));
        out.Put(static_cast<char16_t>(character >= 0x10000 ? 0xDC00 + (character & 0x3FF) : character));
    }
}

void NarrowUtf8(std::u16string_view text, TextOutput<char>& out) {
    for (; !text.empty(); CopyAscii(text, out)) {
        const char32_t character = TakeCharacter(text);
        // ASCII has been skipped, so at least one byte follows the first. A lone surrogate arrives
        // as Replacement and is written in three bytes.
        const int following = character >= 0x10000 ? 3 : character >= 0x800 ? 2 : 1;
        // The shift leaves 0xC0, 0xE0 or 0xF0 in the low byte, and the cast drops the rest. For
        // 0x20AC that is 0xE0 | 2 = 0xE2, followed by 0x82 and 0xAC.
        out.Put(static_cast<char>((0xFF00 >> (following + 1)) | (character >> (6 * following))));
        for (int i = following - 1; i >= 0; i--)
            out.Put(static_cast<char>(0x80 | ((character >> (6 * i)) & 0x3F)));
    }
}

// Sets the high bit of the bytes between "~{" and "~}", which makes them EUC-CN: "~{VP~}" becomes
// 0xD6 0xD0. "~~" stands for one tilde, and a tilde before a line end vanishes together with it.
std::string HzToEuc(std::string_view text) {
    std::string euc;
    char shift = 0;
    while (!text.empty()) {
        const std::string_view mark = text.substr(0, 2);
        const bool isMark = mark == "~{" || mark == "~}" || mark == "~~" || mark == "~\n";
        if (mark == "~{") shift = '\x80';
        if (mark == "~}") shift = 0;
        // A tilde that begins none of the four marks is kept as an ordinary byte.
        if (!isMark || mark == "~~") euc += static_cast<char>(text[0] | shift);
        text.remove_prefix(isMark ? 2 : 1);
    }
    return euc;
}

std::string EucToHz(std::string_view text) {
    std::string hz;
    bool isShifted = false;
    for (const char byte : text) {
        // True when the byte belongs to the other state than the present one, so a mark is written
        // only where the state changes.
        if (IsAscii(byte) == isShifted) {
            hz += isShifted ? "~}" : "~{";
            isShifted = !isShifted;
        }
        hz += static_cast<char>(byte & 0x7F);
        // Compares the byte before its high bit is dropped: a real tilde is doubled, but 0xFE,
        // which also comes out as 0x7E, is not.
        if (byte == '~') hz += '~';
    }
    // A text that ends shifted is closed, so that another can follow it.
    return isShifted ? hz + "~}" : hz;
}

bool NarrowHz(const CodePageRow& page, std::u16string_view text, TextOutput<char>& out, bool& usedDefault) {
    // Two bytes for each unit are enough, since no character of EUC-CN takes more.
    std::string euc(2 * text.size(), '\0');
    TextOutput<char> eucOutput(euc.data(), euc.size());
    if (!NarrowByIconv(page, text, eucOutput, usedDefault)) return false;
    euc.resize(eucOutput.Length());
    const std::string hz = EucToHz(euc);
    out.Put(hz.data(), hz.size());
    return true;
}

// In the other kinds an ASCII byte can be part of a mark or a shifted character, so every byte has
// to go through the conversion.
bool HoldsAscii(const CodePageRow& page) {
    return page.kind != Kind::Escapes && page.kind != Kind::Hz;
}

bool WidenInto(const CodePageRow& page, std::string_view text, TextOutput<char16_t>& out) {
    // A text of ASCII alone ends here, without a table or converter, so it succeeds even where
    // iconv lacks the page.
    if (HoldsAscii(page)) CopyAscii(text, out);
    if (text.empty()) return true;
    switch (page.kind) {
        case Kind::OneByte: return WidenByTable(page, text, out);
        case Kind::Utf8: WidenUtf8(text, out); return true;
        case Kind::Hz: return WidenByIconv(page, HzToEuc(text), out);
        default: return WidenByIconv(page, text, out);
    }
}

bool NarrowInto(const CodePageRow& page, std::u16string_view text, TextOutput<char>& out, bool& usedDefault) {
    if (HoldsAscii(page)) CopyAscii(text, out);
    if (text.empty()) return true;
    switch (page.kind) {
        case Kind::OneByte: return NarrowByTable(page, text, out, usedDefault);
        case Kind::Utf8: NarrowUtf8(text, out); return true;
        case Kind::Hz: return NarrowHz(page, text, out, usedDefault);
        default: return NarrowByIconv(page, text, out, usedDefault);
    }
}

// Converts into `out`, or only measures when it is empty.
template <class Unit, class Convert>
size_t ConvertInto(unsigned codePage, std::span<Unit> out, Convert&& convert) {
    const CodePageRow* page = FindPage(codePage);
    TextOutput<Unit> output(out.data(), out.size());
    const bool converted = page ? convert(*page, output) : Fail(Error::InvalidParameter);
    if (!converted) return 0;
    // Length goes on counting beyond the room, which is how an empty `out` measures and how an
    // overflow is noticed.
    if (!out.empty() && output.Length() > out.size()) return Fail(Error::InsufficientBuffer);
    return output.Length();
}

// Converts into a text that is made as long as `guess` at first; a second pass is only needed where that was too short.
template <class Unit, class Convert>
std::basic_string<Unit> ConvertWhole(unsigned codePage, size_t guess, Convert&& convert) {
    std::basic_string<Unit> text(guess, Unit());
    const CodePageRow* page = FindPage(codePage);
    // When the guess was too short, the text has been resized to the measured length, so the
    // second pass fits. Narrowing a lone 0x20AC to UTF-8 guesses 2 bytes, measures 3 and converts
    // again.
    while (page) {
        TextOutput<Unit> output(text.data(), text.size());
        if (!convert(*page, output)) break;
        const bool fits = output.Length() <= text.size();
        text.resize(output.Length());
        if (fits) return text;
    }
    // Only an unknown page is reported here; a failed conversion has set its own error.
    if (!page) Fail(Error::InvalidParameter);
    return {};
}

}  // namespace

unsigned DefaultCodePage() {
    // Relaxed order is enough, because no other data is published along with the number.
    return defaultPage.load(std::memory_order_relaxed);
}

void SetDefaultCodePage(unsigned codePage) {
    // An unknown number leaves the default as it is, and so does 0, which FindPage resolves to the
    // present default.
    if (const CodePageRow* page = FindPage(codePage)) defaultPage.store(page->number, std::memory_order_relaxed);
}

bool IsCodePageKnown(unsigned codePage) {
    return FindPage(codePage) != nullptr;
}

// Answers only for the four pages listed; others give false even where their characters take
// several bytes, as in UTF-8.
bool IsLeadByte(unsigned codePage, unsigned char byte) {
    switch (codePage == 0 ? DefaultCodePage() : codePage) {
        // The gap between the two ranges holds the half-width katakana, which take one byte each.
        case 932: return (byte >= 0x81 && byte <= 0x9F) || (byte >= 0xE0 && byte <= 0xFC);
        case 936:
        case 949:
        case 950: return byte >= 0x81 && byte <= 0xFE;
        default: return false;
    }
}

size_t ToWide(unsigned codePage, std::string_view text, std::span<char16_t> out) {
    return ConvertInto(codePage, out,
                       [&](const CodePageRow& page, auto& output) { return WidenInto(page, text, output); });
}

size_t ToNarrow(unsigned codePage, std::u16string_view text, std::span<char> out, bool* usedDefault) {
    bool isDefaultUsed = false;
    const size_t length = ConvertInto(codePage, out, [&](const CodePageRow& page, auto& output) {
        return NarrowInto(page, text, output, isDefaultUsed);
    });
    // Written on failure too, so the caller's flag never keeps an old value.
    if (usedDefault) *usedDefault = isDefaultUsed;
    return length;
}

std::u16string Widen(std::string_view text, unsigned codePage) {
    return ConvertWhole<char16_t>(codePage, text.size(),
                                  [&](const CodePageRow& page, auto& output) { return WidenInto(page, text, output); });
}

std::string Narrow(std::u16string_view text, unsigned codePage) {
    const bool isAscii = AsciiRun(text.data(), text.size()) == text.size();
    bool usedDefault = false;
    // Beyond ASCII two bytes a unit are guessed, which covers the double-byte pages. Substituted
    // characters are not reported to the caller; ToNarrow does that.
    return ConvertWhole<char>(
        codePage, isAscii ? text.size() : 2 * text.size(),
        [&](const CodePageRow& page, auto& output) { return NarrowInto(page, text, output, usedDefault); });
}

std::u16string FromUtf8(std::string_view text) {
    return Widen(text, Utf8Page);
}

std::string ToUtf8(std::u16string_view text) {
    return Narrow(text, Utf8Page);
}

}  // namespace platform
