// The format is groups in braces, control words, and text. A group inherits how text looks from the one around it and
// hands nothing back. Some groups are no text at all but tables, or notes for other programs.

#include <algorithm>
#include <charconv>
#include <map>
#include <utility>

#include "platform/CodePage.h"
#include "platform/win/controls/Rtf.h"

namespace platform {

namespace {

// A file that nests deeper is refused as a whole.
constexpr size_t DeepestNesting = 200;
constexpr size_t LargestTable = 4096;  // of faces or colours
constexpr size_t MostTabs = 64;
constexpr unsigned LatinPage = 1252;
constexpr unsigned SymbolPage = 0;  // signs by their place in the face

// Apply handles what changes looks and text, and passes the rest on to ApplyToDocument.
enum class Action : uint8_t {
    // How text looks
    Bold,
    Italic,
    Underline,
    StrikeOut,
    Hidden,
    Face,
    Size,
    Color,
    Plain,
    // How paragraphs look
    Align,
    Left,
    Right,
    First,
    Before,
    After,
    Spacing,
    Tab,
    PlainParagraph,
    // Text
    Sign,     // the value is a character
    Unicode,  // the number is one
    UnicodeSkip,
    Bytes,  // as many follow that are no text
    // The document
    CodePage,
    DefaultFace,
    Skip,  // the group is no text
    FaceTable,
    Charset,
    ColorTable,
    // The three colours must stay neighbours in this order: their distance from Red is the index
    // into channels.
    Red,
    Green,
    Blue,
};

struct ControlWord {
    std::string_view name;
    Action action;
    int32_t value = 0;
};

using Align = ParagraphLook::Align;

// The value is the UTF-16 unit for a Sign and the enumerator for an Align; -1 makes a switch turn
// off without a number.
constexpr ControlWord ControlWords[] = {
    {"ansicpg", Action::CodePage},
    {"b", Action::Bold},
    {"bin", Action::Bytes},
    {"blue", Action::Blue},
    {"bullet", Action::Sign, 0x2022},
    {"cell", Action::Sign, u'\t'},
    {"cf", Action::Color},
    {"colortbl", Action::ColorTable},
    {"deff", Action::DefaultFace},
    {"emdash", Action::Sign, 0x2014},
    {"emspace", Action::Sign, 0x2003},
    {"endash", Action::Sign, 0x2013},
    {"enspace", Action::Sign, 0x2002},
    {"f", Action::Face},
    {"fcharset", Action::Charset},
    {"fi", Action::First},
    {"fldinst", Action::Skip},
    {"fonttbl", Action::FaceTable},
    {"footer", Action::Skip},
    {"footerf", Action::Skip},
    {"footerl", Action::Skip},
    {"footerr", Action::Skip},
    {"footnote", Action::Skip},
    {"fs", Action::Size},
    {"green", Action::Green},
    {"header", Action::Skip},
    {"headerf", Action::Skip},
    {"headerl", Action::Skip},
    {"headerr", Action::Skip},
    {"i", Action::Italic},
    {"info", Action::Skip},
    {"ldblquote", Action::Sign, 0x201C},
    {"li", Action::Left},
    {"line", Action::Sign, 0x2028},
    {"lquote", Action::Sign, 0x2018},
    {"object", Action::Skip},
    {"page", Action::Sign, u'\n'},
    {"par", Action::Sign, u'\n'},
    {"pard", Action::PlainParagraph},
    {"pict", Action::Skip},
    {"plain", Action::Plain},
    {"qc", Action::Align, static_cast<int32_t>(Align::Center)},
    {"qj", Action::Align, static_cast<int32_t>(Align::Both)},
    {"ql", Action::Align, static_cast<int32_t>(Align::Left)},
    {"qr", Action::Align, static_cast<int32_t>(Align::Right)},
    {"rdblquote", Action::Sign, 0x201D},
    {"red", Action::Red},
    {"ri", Action::Right},
    {"row", Action::Sign, u'\n'},
    {"rquote", Action::Sign, 0x2019},
    {"sa", Action::After},
    {"sb", Action::Before},
    {"sect", Action::Sign, u'\n'},
    {"sl", Action::Spacing},
    {"strike", Action::StrikeOut},
    {"stylesheet", Action::Skip},
    {"tab", Action::Sign, u'\t'},
    {"tx", Action::Tab},
    {"u", Action::Unicode},
    {"uc", Action::UnicodeSkip},
    {"ul", Action::Underline},
    {"ulnone", Action::Underline, -1},
    {"v", Action::Hidden},
};
// ReadControl finds words by binary search, so a word in the wrong place stops the build here.
static_assert(std::ranges::is_sorted(ControlWords, {}, &ControlWord::name));

struct CharsetPage {
    int32_t charset;
    unsigned codePage;
};
// A charset that is not listed leaves the face with the page of the document.
constexpr CharsetPage CharsetPages[] = {{2, SymbolPage}, {128, 932},  {129, 949},  {134, 936},  {136, 950},
                                        {161, 1253},     {162, 1254}, {177, 1255}, {178, 1256}, {186, 1257},
                                        {204, 1251},     {222, 874},  {238, 1250}};

enum class Destination : uint8_t { Text, Skipped, Faces, Colors };

// What a brace opens starts as a copy of this and is dropped at the closing brace, which is how
// changes end with their group.
struct Group {
    Destination destination = Destination::Text;
    CharacterLook look;
    ParagraphLook paragraph;
    bool isHidden = false;
    unsigned codePage = LatinPage;
    int32_t unicodeSkip = 1;  // characters that stand in for one that old readers do not know
};

struct Face {
    std::string name;
    unsigned codePage = LatinPage;
    uint16_t index = 0;  // in the text, once it is used
};

// Plain ASCII, whatever the locale; bytes above 127 end a word's name.
bool IsLetter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

// Run reads the file once, character by character. Control words go through ReadControl to Apply
// and change the innermost group; other characters go to TakeByte, which sorts them by the group's
// destination. Text bytes gather until Flush converts them, and TakeText appends them with the
// looks then in force. A reader serves for one file.
class Reader {
public:
    explicit Reader(std::string_view file) : rest(file) {}
    bool Run(RichText& out);

private:
    // There is always one: Run puts a base group under the file's own, and stops when the file's
    // own is closed.
    Group& Now() { return groups.back(); }
    void ReadControl();
    void Apply(const ControlWord& word, int32_t number, bool hasNumber);
    void ApplyToDocument(const ControlWord& word, int32_t number);
    void UseFace(int32_t number);
    void TakeByte(char c);
    void TakeText(std::u16string_view part);
    void Flush();

    std::string_view rest;
    std::vector<Group> groups;
    RichText text;
    std::string bytes;        // characters of the file, not yet converted: two may make one
    int32_t toSkip = 0;       // characters that stand in for one already taken
    bool isOptional = false;  // the next word's group is for those who know it

    unsigned documentPage = LatinPage;
    int32_t defaultFace = 0;
    std::map<int32_t, Face> faces;
    // The entry that names and charsets now go to.
    int32_t faceInTable = 0;
    std::vector<Color> colors;
    int32_t channels[3] = {};
    bool hasChannels = false;  // an entry without them is the control's own colour
};

void Reader::TakeText(std::u16string_view part) {
    if (Now().destination != Destination::Text || Now().isHidden) return;
    // Set anew with each piece, so a paragraph ends up with the settings in force at its last
    // character or its line feed.
    text.LookLast(Now().paragraph);
    text.Append(part, Now().look);
}

// Must run before the look, the page or the group changes, since the waiting bytes belong to the
// old ones.
void Reader::Flush() {
    if (bytes.empty()) return;
    std::u16string part;
    if (Now().codePage == SymbolPage) {  // of these, lists use the round mark
        for (const char c : bytes)
            part += c == '\xB7' ? u'\u2022' : c == '\xA7' ? u'\u25AA' : static_cast<char16_t>(static_cast<uint8_t>(c));
    } else {
        part = Widen(bytes, Now().codePage);
    }
    bytes.clear();
    TakeText(part);
}

void Reader::TakeByte(char c) {
    if (toSkip > 0) {
        --toSkip;
        return;
    }
    switch (Now().destination) {
        case Destination::Text: bytes += c; return;
        case Destination::Faces:
            // The semicolon ends the name and is no part of it.
            if (c != ';') faces[faceInTable].name += c;
            return;
        case Destination::Colors:
            // A semicolon closes an entry: red 255, green 0 and blue 0 before it give Rgb(255, 0,
            // 0). A bare one, as often stands first, gives NoColor.
            if (c != ';' || colors.size() >= LargestTable) return;
            colors.push_back(hasChannels ? Rgb(static_cast<uint8_t>(channels[0]), static_cast<uint8_t>(channels[1]),
                                               static_cast<uint8_t>(channels[2]))
                                         : NoColor);
            hasChannels = false;
            return;
        case Destination::Skipped: return;
    }
}

// An unknown number leaves face and page as they are. A face enters the text's table at its first
// use, so unused entries of the file do not get there.
void Reader::UseFace(int32_t number) {
    const auto face = faces.find(number);
    if (face == faces.end()) return;
    if (face->second.index == 0) face->second.index = text.AddFace(face->second.name);
    Now().look.face = face->second.index;
    Now().codePage = face->second.codePage;
}

void Reader::ReadControl() {
    // A backslash was the last character. The group is still open, so Run answers false.
    if (rest.empty()) return;
    const char first = rest.front();
    if (!IsLetter(first)) {
        rest.remove_prefix(1);
        switch (first) {
            case '\'': {
                // Two hex digits make one byte. It is not converted at once, because the next one
                // may be its second half. Without a valid digit the value stays 0.
                unsigned value = 0;
                const std::string_view digits = rest.substr(0, 2);
                std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
                rest.remove_prefix(digits.size());
                return TakeByte(static_cast<char>(value));
            }
            case '*': isOptional = true; return;
            // What was gathered comes before this sign, so it must be written first.
            case '~': Flush(); return TakeText(u"\u00A0");
            case '_': Flush(); return TakeText(u"\u2011");
            case '\n':
            case '\r': Flush(); return TakeText(u"\n");
            case '\\':
            case '{':
            case '}': return TakeByte(first);
            default: return;
        }
    }
    const auto nameEnd = std::find_if_not(rest.begin(), rest.end(), IsLetter);
    const std::string_view name(rest.begin(), nameEnd);
    rest.remove_prefix(name.size());
    int32_t number = 0;
    const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), number);
    const bool hasNumber = end != rest.data();
    // Both a missing number and one out of range count as 0; the digits of the latter are still
    // passed over.
    if (error != std::errc()) number = 0;
    rest.remove_prefix(static_cast<size_t>(end - rest.data()));
    // One blank belongs to the word; a second is text.
    if (rest.starts_with(' ')) rest.remove_prefix(1);

    // The star holds for one word. An unknown word behind it skips its group, while one without a
    // star is ignored and the group's text is read.
    const bool wasOptional = std::exchange(isOptional, false);
    const auto* const word = std::ranges::lower_bound(ControlWords, name, {}, &ControlWord::name);
    if (word != std::end(ControlWords) && word->name == name) {
        Apply(*word, number, hasNumber);
    } else if (wasOptional) {
        Now().destination = Destination::Skipped;
    }
}

void Reader::Apply(const ControlWord& word, int32_t number, bool hasNumber) {
    Flush();
    if (word.action != Action::Sign) toSkip = 0;
    Group& now = Now();
    CharacterLook& look = now.look;
    ParagraphLook& paragraph = now.paragraph;
    // The word b alone or with 1 turns bold on, b with 0 turns it off, and ulnone is off through
    // its value.
    const bool isOn = word.value >= 0 && (!hasNumber || number != 0);
    // At most 100 inches either way, which keeps later sums and their pixels within range.
    const int32_t length = std::clamp(number, -100 * 1440, 100 * 1440);
    switch (word.action) {
        case Action::Bold: look.bold = isOn; return;
        case Action::Italic: look.italic = isOn; return;
        case Action::Underline: look.underline = isOn; return;
        case Action::StrikeOut: look.strikeOut = isOn; return;
        case Action::Hidden: now.isHidden = isOn; return;
        // Not below 2, as 0 would mean the control's own size.
        case Action::Size: look.halfPoints = static_cast<uint16_t>(std::clamp(number, 2, 800)); return;
        case Action::Color:
            look.color = number >= 0 && static_cast<size_t>(number) < colors.size()
                             ? colors[static_cast<size_t>(number)]
                             : NoColor;
            return;
        // Back to 24 half points, which are 12 points, and to the default face with its code page.
        case Action::Plain: look = {.halfPoints = 24}; return UseFace(defaultFace);
        case Action::Face:
            // Inside the face table the same word opens an entry instead of choosing a face. The
            // document's page holds until a charset names another.
            if (now.destination == Destination::Faces) {
                if (faces.size() < LargestTable) faces[faceInTable = number].codePage = documentPage;
                return;
            }
            return UseFace(number);

        case Action::Sign: {
            const auto sign = static_cast<char16_t>(word.value);
            if (toSkip > 0) {
                --toSkip;
                return;
            }
            return TakeText({&sign, 1});
        }
        case Action::Unicode: {
            // Units from 0x8000 on may be written as negative numbers: -10179 wraps to 0xD83D.
            // That is a high half, and the next such word appends its low half right behind it.
            const auto unit = static_cast<char16_t>(number);
            TakeText({&unit, 1});
            toSkip = now.unicodeSkip;
            return;
        }
        case Action::UnicodeSkip: now.unicodeSkip = std::clamp(number, 0, 16); return;
        // These bytes may hold braces and backslashes, so they are passed over before the main
        // loop sees them. A length beyond the end takes what is left.
        case Action::Bytes: rest.remove_prefix(std::min(rest.size(), static_cast<size_t>(std::max(0, number)))); return;

        case Action::Align: paragraph.align = static_cast<Align>(word.value); return;
        case Action::Left: paragraph.left = length; return;
        case Action::Right: paragraph.right = length; return;
        case Action::First: paragraph.first = length; return;
        case Action::Before: paragraph.before = std::max(0, length); return;
        case Action::After: paragraph.after = std::max(0, length); return;
        // From half to ten times a line's own height; other values, negative ones among them, fall
        // back to 240.
        case Action::Spacing: paragraph.spacing = number >= 120 && number <= 2400 ? number : 240; return;
        case Action::Tab:
            if (paragraph.tabs.size() < MostTabs && length > 0) paragraph.tabs.push_back(length);
            // RichLayout takes the first stop beyond the current place, so the order matters.
            std::sort(paragraph.tabs.begin(), paragraph.tabs.end());
            return;
        case Action::PlainParagraph: paragraph = {}; return;
        default: return ApplyToDocument(word, number);
    }
}

void Reader::ApplyToDocument(const ControlWord& word, int32_t number) {
    switch (word.action) {
        case Action::CodePage:
            // An unknown page leaves the one set before.
            if (IsCodePageKnown(static_cast<unsigned>(number))) documentPage = static_cast<unsigned>(number);
            Now().codePage = documentPage;
            return;
        case Action::DefaultFace: defaultFace = number; return;
        case Action::Skip: Now().destination = Destination::Skipped; return;
        case Action::FaceTable: Now().destination = Destination::Faces; return;
        case Action::ColorTable: Now().destination = Destination::Colors; return;
        case Action::Charset:
            for (const CharsetPage& entry : CharsetPages) {
                if (entry.charset == number) faces[faceInTable].codePage = entry.codePage;
            }
            return;
        case Action::Red:
        case Action::Green:
        case Action::Blue:
            channels[static_cast<size_t>(word.action) - static_cast<size_t>(Action::Red)] = number;
            hasChannels = true;
            return;
        default: return;
    }
}

bool Reader::Run(RichText& out) {
    constexpr std::string_view Begin = "{\\rtf";
    if (!rest.starts_with(Begin)) return false;
    // Text before a size is named has 12 points. The file's outermost group is copied from this
    // one.
    groups.emplace_back().look.halfPoints = 24;
    size_t depth = 0;
    do {
        const char c = rest.front();
        rest.remove_prefix(1);
        switch (c) {
            case '{':
                Flush();
                toSkip = 0;
                if (++depth > DeepestNesting) return false;
                groups.push_back(Group(Now()));
                break;
            case '}': {
                // The bytes still carry the looks of the group that ends, so this comes before the
                // pop.
                Flush();
                toSkip = 0;
                isOptional = false;
                const Destination ended = Now().destination;
                groups.pop_back();
                --depth;
                // The default face is known only after the table. Entries in braces of their own
                // end inside the table and do not count as its end.
                if (ended == Destination::Faces && Now().destination == Destination::Text) UseFace(defaultFace);
                break;
            }
            case '\\': ReadControl(); break;
            // Line ends in the file are layout of the file, not text; paragraphs end by control
            // words.
            case '\r':
            case '\n':
            case '\0': break;
            default: TakeByte(c); break;
        }
    } while (depth > 0 && !rest.empty());
    // The input ended inside a group. `out` has not been touched up to here.
    if (depth > 0) return false;
    // The last paragraph's end is no paragraph more.
    const size_t length = text.Text().size();
    // Two paragraphs that each end with par give "a", a line feed, "b" and a line feed; without
    // the last one, two paragraphs remain instead of three.
    out = length > 0 && text.Text().back() == u'\n' ? text.Part(0, length - 1) : std::move(text);
    return true;
}

}  // namespace

bool ReadRtf(std::string_view file, RichText& out) {
    return Reader(file).Run(out);
}

}  // namespace platform
