/*
 * Reads the pieces of an entry once into a row of nodes, and then renders values through them as
 * often as wanted. The constructor joins the pieces with a Frame for each value, lets the Reader
 * fill the nodes, ties choices to values and finds the roles. Render goes to Build, which splits
 * each value into text and flags, measures the result and has Write fill a buffer. The nodes hold
 * views into the pattern's own texts, so that string must not move. An error found while reading
 * stays, and each Render answers with it.
 */
#include "client/data/text/StringTablePattern.h"

#include <algorithm>
#include <map>
#include <memory_resource>

#include "client/data/text/StringTableInfo.h"
#include "client/data/text/StringTableMetaLanguage.h"
#include "platform/Text.h"

using Language = StringTableMetaLanguage;
using View = std::u16string_view;

namespace {

constexpr char16_t Frame = 1;  // stands for a value; no text holds it
// In units of UTF-16, so 262144. Build checks it before it takes memory for the text.
constexpr size_t LongestText = 1 << 18;
constexpr const char* ParseError = "parse error";

// The number with another digit behind it, as far as there is room for it.
int32_t AddDigit(int32_t number, char16_t digit) {
    // The greatest result is 214748363 * 10 + 9 = 2147483639, so neither it nor its negative
    // overflows. Longer numbers stay near that limit, with their last digit.
    return std::min(number, INT32_MAX / 10 - 1) * 10 + (digit - u'0');
}

// What a whole number tells of itself. Its digits may be grouped.
std::u16string NumberFlags(View text, const StringTableInfo* language) {
    const bool isNegative = text.starts_with(u'-');
    const View digits = text.substr(isNegative);
    // A number must begin and end with a digit. "1,234" passes when the comma is the group
    // separator, but "12 apples" and "5," get no flags.
    if (digits.empty() || !platform::IsDigit(digits.front()) || !platform::IsDigit(digits.back())) return {};
    // The first unit of the separator is all that counts. Without a language there is none, and a
    // grouped number gets no flags.
    const char16_t separator = language ? *language->groupSeparator.Text() : 0;
    int32_t count = 0;
    for (const char16_t c : digits) {
        if (platform::IsDigit(c)) {
            count = AddDigit(count, c);
        } else if (c != separator) {
            return {};
        }
    }
    if (isNegative) count = -count;
    std::u16string flags;
    // Without a language, "1" has the flags "1+", "0" and "25" have "+", and "-3" has none.
    if (language ? language->IsSingular(count) : count == 1) flags += u'1';
    if (count >= 0) flags += u'+';
    return flags;
}

std::u16string TagFlags(View tag, const StringTableInfo* language) {
    // The language's letters, or the common ones where it has none. Without a language, the tag "M
    // v" becomes "mnv".
    const auto letters = [language](const wpstring StringTableInfo::*own, View common) {
        return language && !(language->*own).IsEmpty() ? (language->*own).AsView() : common;
    };
    std::u16string flags;
    for (const char16_t c : tag) {
        if (c == u'M') {
            flags += letters(&StringTableInfo::masculineLetters, u"mn");
        } else if (c == u'F') {
            flags += letters(&StringTableInfo::feminineLetters, u"fn");
        } else if (c != u' ') {
            flags += c;
        }
    }
    return flags;
}

int ScoreOption(View flags, View tag) {
    // An option without a tag scores 1: more than one of which nothing fits, and less than one
    // with a single fitting letter.
    if (tag.empty()) return 1;
    int score = 0;
    for (size_t i = 0; i < tag.size(); i++) {
        // The mark turns the next letter around: with the flags "mn", the tag "m!s" scores 4 and
        // "f" scores 0. At the end of a tag it has no letter to turn and is compared like one.
        const bool isUnwanted = tag[i] == u'!' && i + 1 < tag.size();
        if (isUnwanted) i++;
        const bool isThere = flags.find(tag[i]) != View::npos;
        if (isThere != isUnwanted) score += 2;
    }
    return score;
}

}  // namespace

struct StringTablePattern::Value {
    View text;
    std::u16string flags;
    wpstring unescaped;  // what the text is a piece of, where it needed that
};

// Takes the source apart, one token after the other. Marks mean different things inside and outside of a choice.
class StringTablePattern::Reader {
public:
    Reader(StringTablePattern& filled, View entry) : pattern(filled), source(entry) {}

    void Read() {
        for (;;) {
            // Each item starts without a label, so what has none of its own gets the number 0.
            label = 0;
            Token token = NextToken(false);
            const bool hasLabel = token == Token::Label;
            if (hasLabel) token = NextToken(false);
            if (token == Token::End) return;
            if (!ReadItem(token, hasLabel)) return Fail(ParseError);
        }
    }

private:
    enum class Token : uint8_t { End, Text, Value, Label, Capital, Open, Close, Or, Tag, Directive };

    bool ReadItem(Token token, bool hasLabel) {
        switch (token) {
            case Token::Text: Add(MetaNode::Kind::Text).text = text; return true;
            case Token::Directive:
                // A directive can only switch something on, and one that is not known is skipped.
                // None of them may have a label.
                pattern.isItem |= text == u"item";
                pattern.keepsSpaces |= text == u"keepspaces";
                return !hasLabel;
            case Token::Value: AddVariable(false); return true;
            case Token::Capital:
                // The value must follow at once. A label therefore stands before the "^": "#1:^"
                // is right, while "^#1:" is a parse error.
                if (NextToken(false) != Token::Value) return false;
                AddVariable(true);
                return true;
            case Token::Open: return ReadChoice();
            default: return false;
        }
    }

    MetaNode& Add(MetaNode::Kind kind) {
        // Directives add no node, so an entry of texts and directives still counts as constant.
        pattern.isConstant &= kind == MetaNode::Kind::Text;
        return pattern.nodes.emplace_back(MetaNode{kind, Position()});
    }

    void AddVariable(bool isCapitalized) {
        MetaNode& node = Add(MetaNode::Kind::Value);
        node.number = label;
        // The index of the value just read. It counts from the first value of the entry, whatever
        // the labels say.
        node.value = valuesSeen - 1;
        node.isCapitalized = isCapitalized;
    }

    bool ReadChoice() {
        std::vector<Option> options;
        bool hasDefault = false;
        Token token;
        do {
            // Each option needs some text, and a value cannot stand in it. So "{|s}" is a parse
            // error.
            if (NextToken(true) != Token::Text) return false;
            Option option{text, {}};
            token = NextToken(true);
            if (token == Token::Tag) {
                option.tag = text;
                token = NextToken(true);
            }
            // An empty tag "[]" makes a default too. Reading goes on after this error, and a later
            // one would replace it.
            if (option.tag.empty() && std::exchange(hasDefault, true)) Fail("multiple default choices in this block");
            options.push_back(option);
        } while (token == Token::Or);
        if (token != Token::Close) return false;
        MetaNode& node = Add(MetaNode::Kind::Choice);
        node.number = label;
        node.options = std::move(options);
        return true;
    }

    Token NextToken(bool isInChoice) {
        if (at >= source.size()) return Token::End;
        if (source[at] == Frame) {
            at++;
            valuesSeen++;
            return Token::Value;
        }
        if (isInChoice) {
            if (IsTag()) return ReadTag();
            if (source[at] == u'|') return at++, Token::Or;
            if (source[at] == u'}') return at++, Token::Close;
        } else {
            // Must be tested before the single brace, or each directive would be read as a choice.
            if (source.substr(at, 2) == u"{{") return ReadDirective();
            if (source[at] == u'{') return at++, Token::Open;
            if (source[at] == u'^') return at++, Token::Capital;
            if (const size_t end = LabelEnd(label)) return at = end, Token::Label;
        }
        return ReadText(isInChoice);
    }

    Token ReadDirective() {
        const size_t end = source.find(u"}}", at + 2);
        const View inside = source.substr(at + 2, end - at - 2);  // to the end of all when nothing closes it
        // Values inside a directive are not shown, but they are counted, or all values behind it
        // would get the wrong index.
        valuesSeen += static_cast<uint32_t>(std::ranges::count(inside, Frame));
        text = inside;
        // Without a closing mark this is the end of the source: npos is cut down to size - 2, and
        // 2 is added again.
        at = std::min(end, source.size() - 2) + 2;
        return Token::Directive;
    }

    // The blanks behind a tag go with it.
    Token ReadTag() {
        const size_t start = pattern.texts.size();
        // Spaces between flags have no meaning: "[m !s]" is kept as "m!s".
        std::ranges::copy_if(source.substr(at + 1, tagStop - at - 1), std::back_inserter(pattern.texts),
                             [](char16_t c) { return c != u' '; });
        text = View(pattern.texts).substr(start);
        at = SkipBlanks(tagStop + 1);
        return Token::Tag;
    }

    Token ReadText(bool isInChoice) {
        const size_t start = pattern.texts.size();
        // The first unit is taken without a test, because NextToken found no mark there. That way
        // a "#" that begins no label becomes text, and each call moves on.
        do {
            const char16_t marked = source[at] == u'\\' && at + 1 < source.size() ? source[at + 1] : 0;
            if (marked == u'q') {
                pattern.texts += u'"';
                at += 2;
                continue;
            }
            // The mark is copied together with its backslash, so the loop does not stop at it. A
            // backslash before any other unit is ordinary text.
            if (Language::IsReservedChar(marked)) pattern.texts += source[at++];  // with its backslash
            pattern.texts += source[at++];
        } while (at < source.size() && !IsMark(isInChoice));
        text = View(pattern.texts).substr(start);
        return Token::Text;
    }

    bool IsMark(bool isInChoice) {
        const char16_t c = source[at];
        if (c == Frame) return true;
        if (isInChoice) return c == u'|' || c == u'}' || IsTag();
        int32_t number;
        return c == u'^' || c == u'{' || LabelEnd(number) != 0;
    }

    // A tag ends before the next value.
    bool IsTag() {
        if (source[at] != u'[') return false;
        // The last place found is used until the reader has passed it, so a row of open brackets
        // does not search the same text again and again.
        if (tagStop < at) tagStop = std::min(source.find_first_of(u"]\1", at), source.size());
        return tagStop < source.size() && source[tagStop] == u']';
    }

    // Where a label ends that begins here; 0 when none does. It belongs to what follows, so something must.
    size_t LabelEnd(int32_t& number) const {
        constexpr size_t MostDigits = 1024;
        if (source[at] != u'#') return 0;
        size_t end = SkipBlanks(at + 1);
        const bool isNegative = source.substr(end).starts_with(u'-');
        if (isNegative) end = SkipBlanks(end + 1);
        const size_t firstDigit = end;
        int32_t read = 0;
        for (; end < source.size() && platform::IsDigit(source[end]); end++)
            read = AddDigit(read, source[end]);
        if (end == firstDigit || end - firstDigit > MostDigits) return 0;
        end = SkipBlanks(end);
        if (!source.substr(end).starts_with(u':')) return 0;
        end = SkipBlanks(end + 1);
        // A label counts only directly before a value, a "^" or a "{", with blanks allowed
        // between. "# -2 : {" starts with the label -2, but "#1: gold" is plain text.
        if (end == source.size() || View(u"\1^{").find(source[end]) == View::npos) return 0;
        number = isNegative ? -read : read;
        return end;
    }

    size_t SkipBlanks(size_t from) const { return std::min(source.find_first_not_of(u" \t", from), source.size()); }
    // Counted in the joined source, where each value is one unit wide, and pointing at the last
    // unit taken.
    uint32_t Position() const { return static_cast<uint32_t>(at - 1); }
    void Fail(const char* message) { pattern.error = {message, Position()}; }

    StringTablePattern& pattern;
    const View source;
    size_t at = 0;
    size_t tagStop = 0;       // the next end of a tag, or value
    uint32_t valuesSeen = 0;  // the last of them is the token's
    int32_t label = 0;
    View text;  // the token's
};

StringTablePattern::StringTablePattern(std::span<const wpstring> pieces, uint32_t valueCount,
                                       std::span<const wpstring> names) {
    std::u16string source;
    for (size_t i = 0; i < pieces.size(); i++) {
        // A unit 1 inside a piece would be read as a value and shift the index of all that follow,
        // so it is dropped.
        std::ranges::remove_copy(pieces[i].AsView(), std::back_inserter(source), Frame);
        if (i < valueCount) source += Frame;
    }
    // The Reader never copies more units than it reads, so this room is enough. If the string
    // grew, it would move and the views in the nodes would point nowhere.
    texts.reserve(source.size());
    Reader(*this, source).Read();
    // Needs all nodes, since a value may stand behind the choice that it steers.
    if (!error.message) LinkChoices();
    FindRoles(names);
    // Runs after FindRoles, because Build may ask for the roles. There are no value nodes here, so
    // the empty list is never indexed, and the result does not depend on the language.
    if (isConstant && !error.message) error = Build({}, constantText);
}

// Of equal names, the last counts.
void StringTablePattern::FindRoles(std::span<const wpstring> names) {
    for (uint32_t i = 0; i < names.size(); i++) {
        const View name = names[i].AsView();
        if (name == u"PRE") roles[Prefix] = i;
        if (name == u"MID" || name == u"NAME") roles[Name] = i;
        if (name == u"POST") roles[Suffix] = i;
    }
}

void StringTablePattern::LinkChoices() {
    const auto isPlainChoice = [](const MetaNode& node) {
        return node.kind == MetaNode::Kind::Choice && node.number == 0;
    };
    const bool hasPlainChoice = std::ranges::any_of(nodes, isPlainChoice);
    std::map<int32_t, uint32_t> valueOfNumber;
    for (const MetaNode& node : nodes) {
        // Emplacing fails when the number is taken. Several values without a label are fine until
        // there is a choice without one, which could not tell them apart.
        if (node.kind != MetaNode::Kind::Value || valueOfNumber.emplace(node.number, node.value).second) continue;
        if (node.number != 0) {
            error = {"multiple variables with the same ID; ambiguity", node.position};
        } else if (hasPlainChoice) {
            error = {"multiple un-numbered variables; ambiguity", node.position};
        }
        if (error.message) return;
    }
    for (MetaNode& node : nodes) {
        if (node.kind != MetaNode::Kind::Choice) continue;
        auto steering = valueOfNumber.find(node.number);
        // A choice without a label follows the value without a label, or else the one with -1.
        // That one steers without being shown.
        if (steering == valueOfNumber.end() && node.number == 0) steering = valueOfNumber.find(-1);
        if (steering == valueOfNumber.end()) {
            error = {node.number ? "no variable has the same ID as this choice block"
                                 : "no default variable exists to match with this default choice block",
                     node.position};
            return;
        }
        node.value = steering->second;
    }
}

StringTablePattern::MetaErrorReport StringTablePattern::Render(std::span<const View> values, wpstring& out) const {
    if (error.message || !isConstant) return error.message ? error : Build(values, out);
    out = constantText;
    return {};
}

// Answers what is wrong with the value, if anything is.
const char* StringTablePattern::ReadValue(View whole, uint32_t index, Value& value) const {
    const StringTableInfo* const language = CurrentStringTableInfo();
    const bool hasRoles = roles[Name] != None && (roles[Prefix] != None || roles[Suffix] != None);
    // Prefix and suffix lose their escapes before the tag is looked for, so "\[v]" at their end
    // works as a tag. The view then points into the Value, which has to outlive it.
    if (hasRoles && (index == roles[Prefix] || index == roles[Suffix])) {
        value.unescaped = Language::Unescape(wpstring(whole));
        whole = value.unescaped.AsView();
    }
    const size_t start = Language::FindUnescaped(whole, '[');
    if (start == View::npos) {
        value.text = whole;
        value.flags = NumberFlags(whole, language);
        return nullptr;
    }
    const size_t end = Language::FindUnescaped(whole, ']');
    if (end == View::npos) return "variable-substitution string is missing ']'";
    // This also catches a closing bracket that stands before the opening one, because the opening
    // one is then text behind it. So the length of the tag below cannot be negative.
    if (whole.find_first_not_of(u" \t", end + 1) != View::npos) {
        return "there is text after the ']' in a variable-substitution string";
    }
    value.text = Language::TrimmedEnd(whole.substr(0, start));
    value.flags = TagFlags(whole.substr(start + 1, end - start - 1), language);
    return nullptr;
}

// A role is that of the value which is shown in its place, counted from 0.
std::u16string StringTablePattern::ItemTag(std::span<const Value> values) const {
    constexpr View commonLetters[] = {u"v", u"mfnp", u"s"};
    const StringTableInfo* const language = CurrentStringTableInfo();
    std::u16string tags[std::size(commonLetters)];
    uint32_t place = 0;
    for (const MetaNode& node : nodes) {
        // Hidden values take no place, so the roles count only what is shown.
        if (node.kind != MetaNode::Kind::Value || node.number < 0) continue;
        for (const Role role : {Prefix, Name, Suffix}) {
            if (roles[role] != place) continue;
            const View letters = language ? language->itemLetters[role].AsView() : commonLetters[role];
            tags[role].clear();
            // Each role gives just its own letters. Without a language, a prefix with "vm", a name
            // with "fn" and a suffix with "s" make "[vfns]".
            std::ranges::copy_if(values[node.value].flags, std::back_inserter(tags[role]),
                                 [letters](char16_t c) { return letters.find(c) != View::npos; });
        }
        place++;
    }
    return u'[' + tags[Prefix] + tags[Name] + tags[Suffix] + u']';
}

StringTablePattern::MetaErrorReport StringTablePattern::Build(std::span<const View> values, wpstring& out) const {
    std::byte room[2048];  // enough for most labels
    std::pmr::monotonic_buffer_resource memory(room, sizeof(room));
    std::pmr::vector<Value> read(values.size(), &memory);
    // An upper bound: each value has one node, a choice writes one of its options, and nothing
    // later makes the text longer. Write relies on it and checks no limits.
    size_t longest = texts.size();
    for (const MetaNode& node : nodes) {
        if (node.kind != MetaNode::Kind::Value) continue;
        Value& value = read[node.value];
        if (const char* message = ReadValue(values[node.value], node.value, value)) return {message, node.position};
        longest += value.text.size();
    }
    const std::u16string tag = isItem ? ItemTag(read) : std::u16string();
    longest += tag.size();
    if (longest > LongestText) return {"the text is too long"};

    char16_t* const text = static_cast<char16_t*>(memory.allocate(longest * sizeof(char16_t), alignof(char16_t)));
    // The tag is put directly behind the text, so a blank before it has to come from the entry.
    char16_t* end = std::ranges::copy(tag, Write(read, text)).out;
    if (!keepsSpaces) end = Language::TrimAndCollapse(text, end);
    out = wpstring(View(text, end));
    return {};
}

char16_t* StringTablePattern::Write(std::span<const Value> values, char16_t* end) const {
    for (const MetaNode& node : nodes) {
        if (node.kind == MetaNode::Kind::Text) {
            end = std::copy(node.text.begin(), node.text.end(), end);
        } else if (node.kind == MetaNode::Kind::Choice) {
            end = std::ranges::copy(ChooseOption(node.options, values[node.value].flags), end).out;
        } else if (node.number >= 0) {
            char16_t* const start = end;
            end = std::ranges::remove_copy(values[node.value].text, end, Frame).out;
            // Looks at this value alone, so a value without letters does not raise the text behind
            // it.
            if (node.isCapitalized) Language::Capitalize(start, end);
        }
    }
    return end;
}

// Nothing, when no option fits at all.
View StringTablePattern::ChooseOption(std::span<const Option> options, View flags) {
    View chosen;
    int best = 1;
    for (const Option& option : options) {
        const int score = ScoreOption(flags, option.tag);
        // Options that score 0 are never taken, and among equals the last wins. Of
        // "{coin[1]|coins}", the flags "1+" choose "coin" with 2 against 1, and "+" chooses
        // "coins" with 1 against 0.
        if (score < best) continue;
        best = score;
        chosen = option.text;
    }
    return chosen;
}
