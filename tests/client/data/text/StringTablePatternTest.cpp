// The language of texts: what becomes of an entry and its values.

#include <algorithm>
#include <gtest/gtest.h>

#include "client/data/text/StringTableMetaLanguage.h"
#include "client/data/text/StringTablePattern.h"
#include "platform/CodePage.h"

namespace {

using Texts = std::vector<std::u16string>;

// In these tests "%" stands where a value goes. Of a broken entry, what is wrong in angle brackets.
std::u16string Render(const std::u16string& entry, const Texts& values = {}, const Texts& names = {}) {
    // The entry is cut at each "%", so n of them make n + 1 pieces and a value goes between two
    // neighbours: "a%b" gives "a" and "b". An entry without "%", even an empty one, is a single
    // piece.
    std::vector<wpstring> pieces(1);
    for (const char16_t c : entry) {
        if (c == u'%') {
            pieces.emplace_back();
        } else {
            pieces.back().Append(&c, 1);
        }
    }
    // These views point into the caller's values, which have to live until the pattern has
    // rendered.
    const std::vector<std::u16string_view> views(values.begin(), values.end());
    const std::vector<wpstring> roles(names.begin(), names.end());
    // The number of variables is taken from the values, not from the pieces, so an entry here
    // needs as many "%" as there are values.
    const StringTablePattern pattern(pieces, static_cast<uint32_t>(values.size()), roles);
    // A text that is there beforehand shows that a failed Render leaves its output alone.
    wpstring text = u"as it was";
    // No message means success. Faults of the entry and faults of a value both arrive here, though
    // the former are known once the pattern is made.
    if (const char* message = pattern.Render(views, text).message) {
        EXPECT_EQ(text, u"as it was");
        return u'<' + platform::Widen(message) + u'>';
    }
    return std::u16string(text.AsView());
}

// Give one value for each "%" in the entry. A text in angle brackets expects that error message,
// word for word.
struct Case {
    const char16_t* entry;
    Texts values;
    const char16_t* text;
};

void ExpectTexts(std::initializer_list<Case> cases) {
    // A case that fails names its entry and does not stop those after it.
    for (const Case& each : cases)
        EXPECT_EQ(platform::ToUtf8(Render(each.entry, each.values)), platform::ToUtf8(each.text))
            << "of " << platform::ToUtf8(each.entry);
}

TEST(StringTablePattern, PutsValuesIntoTexts) {
    // Runs of blanks shrink to one, and those at the start go. "^" raises the first letter behind
    // blanks and signs, so "  ¿dónde?" gives "¿Dónde?", but leaves "/who eva" alone. Of the
    // escapes in an entry \q becomes a quotation mark, while the others stay for later. Marks
    // inside a value are plain text and are not parsed again; its flags in brackets and the
    // control character \1 are dropped.
    ExpectTexts({
        {u"", {}, u""},
        {u"Cancel", {}, u"Cancel"},
        {u"%, you have % left.", {u"Eva", u"3"}, u"Eva, you have 3 left."},
        {u"%: ^%", {u"eva", u"  ¿dónde?"}, u"eva: ¿Dónde?"},
        {u"^%", {u"/who eva"}, u"/who eva"},
        {u"  two   blanks\t \tand an end  ", {}, u"two blanks\tand an end "},
        {u"{{keepspaces}}  as  it  is", {}, u"  as  it  is"},
        {u"a | b } c: #5, # 12 : text", {}, u"a | b } c: #5, # 12 : text"},
        {uR"(\{not a choice\} \#1:% \q% \x)", {u"a", u"b"}, uR"(\{not a choice\} \#1:a "b \x)"},
        {u"%", {u"{a|b} #1: ^x {{item}} 100%s\1"}, u"{a|b} #1: ^x {{item}} 100%s"},
        {u"the % here", {u"sword [n] "}, u"the sword here"},
    });
}

TEST(StringTablePattern, ChoosesWordsByFlags) {
    // A block without a number belongs to the one variable without a number, even if that comes
    // later in the entry.
    const char16_t* const article = u"{a|an[v]} %";
    // No option here is a default, so "things [p]" matches neither and the block writes nothing.
    // The case of a flag does not matter: "F" finds [f].
    const char16_t* const gender = u"%{ he[m]| she[f]}";
    // A digit in an option is compared with the whole number: "1" takes "coin", but "1,000" does
    // not, and neither does the word "one".
    const char16_t* const coins = u"% {coin[1]|coins}";
    // An option that matches two flags beats a later one that matches one, and between equals the
    // later wins: hence "fits" for [nv], but "last" for [n]. Zero counts as [+]. A variable with a
    // negative number is not written, yet still decides the choice, so "Eva [F]" gives "She
    // waits." Inside an option, marks such as "{{" and "^#1:" are mere words.
    ExpectTexts({
        {article, {u"sword [n]"}, u"a sword"},
        {article, {u"axe [nv]"}, u"an axe"},
        {gender, {u"Eva [F]"}, u"Eva she"},
        {gender, {u"Adam [M]"}, u"Adam he"},
        {gender, {u"things [p]"}, u"things"},
        {u"% {first[n]|last[n]}", {u"axe [n]"}, u"axe last"},
        {u"% {fits[ n v ]|fits less[n]}", {u"axe [nv]"}, u"axe fits"},
        {u"% {is[!p]|are[p]}", {u"scissors [p]"}, u"scissors are"},
        {coins, {u"1"}, u"1 coin"},
        {coins, {u"1,000"}, u"1,000 coins"},
        {coins, {u"one"}, u"one coins"},
        {u"{lost|gained[+]} %", {u"-3"}, u"lost -3"},
        {u"{lost|gained[+]} %", {u"0"}, u"gained 0"},
        {u"#1:% #2:% #1:{coin[1]|coins} #2:{gem[1]|gems}", {u"1", u"2"}, u"1 2 coin gems"},
        {u"# - 1 : % {He[m]|She[f]} waits.", {u"Eva [F]"}, u"She waits."},
        {u"% {a {{b ^#1:c|d[x]}", {u"1"}, u"1 a {{b ^#1:c"},
    });
}

TEST(StringTablePattern, TellsWhatIsWrong) {
    // The last five entries are sound and fail by their values. In "x] [n" the first "]" already
    // ends the flags, so the rest counts as text after it. Two values of 150,000 characters make
    // 300,000, which is too long, while the 200,000 of SurvivesAnyMarks still pass.
    ExpectTexts({
        {u"%{}", {u"a"}, u"<parse error>"},
        {u"%{a|}", {u"a"}, u"<parse error>"},
        {u"{a%|b}", {u"a"}, u"<parse error>"},
        {u"{a[%]|b}", {u"a"}, u"<parse error>"},
        {u"%{a", {u"a"}, u"<parse error>"},
        {u"^plain", {}, u"<parse error>"},
        {u"%{a|b|c[p]}", {u"a"}, u"<multiple default choices in this block>"},
        {u"#1:% #1:%", {u"a", u"b"}, u"<multiple variables with the same ID; ambiguity>"},
        {u"% % {a|b[p]}", {u"a", u"b"}, u"<multiple un-numbered variables; ambiguity>"},
        {u"% #3:{a|b[p]}", {u"a"}, u"<no variable has the same ID as this choice block>"},
        {u"{a|b[p]}", {}, u"<no default variable exists to match with this default choice block>"},
        {u"%", {u"x [n"}, u"<variable-substitution string is missing ']'>"},
        {u"%", {u"x [n] y"}, u"<there is text after the ']' in a variable-substitution string>"},
        {u"%", {u"x] [n"}, u"<there is text after the ']' in a variable-substitution string>"},
        {u"%%", {std::u16string(150'000, u'x'), std::u16string(150'000, u'x')}, u"<the text is too long>"},
    });

    // The error can be read without rendering. If the variable counts as one character, these
    // pieces read "one % {two|}", and 11, counted from 0, is the closing brace after the empty
    // option.
    const wpstring pieces[] = {u"one ", u" {two|}"};
    const StringTablePattern pattern(pieces, 1, {});
    EXPECT_STREQ(pattern.GetError().message, "parse error");
    EXPECT_EQ(pattern.GetError().position, 11u);
}

TEST(StringTablePattern, TagsItems) {
    const Texts names = {u"PRE", u"NAME", u"POST"};
    const Texts values = {u"an old [v1]", u"axe [Mv]", u"of glass [sn]"};
    // The flags of the three values end in one tag: [v1], [Mv] and [sn] give [vmns], without the
    // digit or a second v, and with M made small. The tag follows the text directly, with no blank
    // added.
    EXPECT_EQ(Render(u"{{item}}% % %", values, names), u"an old axe of glass[vmns]");
    // The negative number keeps "of glass" out of the text, and the tag then has n but no s. The
    // blank before the tag is the entry's own.
    EXPECT_EQ(Render(u"{{item}}% % #-5:%", values, names), u"an old axe [vmn]");
    // Without {{item}} no tag is added. The value in the role NAME keeps its \q as written, while
    // the one in PRE gets its quotation mark.
    EXPECT_EQ(Render(u"% % %", {u"the\\q", u"axe\\q", u"x"}, names), u"the\" axe\\q x");
}

// What hostile data might try: every mark everywhere, none of which may do more than fail.
TEST(StringTablePattern, SurvivesAnyMarks) {
    // There must be 16 marks, as the index below is masked with 15. "{" is among them three times
    // and so comes up more often.
    const std::u16string marks = u"#1:{}|[]^%\\q- {{";
    // With a fixed start, every run makes the same entries, so a failure can be repeated.
    uint32_t random = 1;
    for (int i = 0; i < 20'000; i++) {
        std::u16string entry;
        for (int length = 0; length < 12; length++)
            entry += marks[(random = random * 214013 + 2531011) >> 16 & 15];
        // What comes out does not matter here, only that Render returns and that a failure leaves
        // the text as it was.
        Render(entry, Texts(std::ranges::count(entry, u'%'), u"a[M]"));
    }
    // Outside a block "[" is plain text, so as many come out as went in. Inside a block, as in the
    // next entry, they are an unfinished list of flags, and long input must still come to an end.
    EXPECT_EQ(Render(std::u16string(200'000, u'[')).size(), 200'000u);
    Render(u"%{" + std::u16string(200'000, u'['), {u"x"});
}

TEST(StringTableMetaLanguage, HandlesTagsAndEscapes) {
    using Language = StringTableMetaLanguage;
    EXPECT_EQ(Language::Escape(uR"(a[b] {c} \#|!^)"), uR"(a\[b\] \{c\} \\\#\|\!\^)");
    EXPECT_EQ(Language::Unescape(Language::Escape(uR"(a[b] {c} \#|!^)")), uR"(a[b] {c} \#|!^)");
    // Unlike Render, Unescape drops the backslash before a letter it does not know, and also a
    // lone one at the end.
    EXPECT_EQ(Language::Unescape(uR"(\qx\q \y\)"), u"\"x\" y");
    // Only a "[" without a backslash begins the flags. The blank before it goes too, and the text
    // that remains is still escaped.
    EXPECT_EQ(Language::StripFlags(uR"(a \[b \[ [n])"), uR"(a \[b \[)");
    EXPECT_EQ(Language::StripFlags(uR"(a \[b \[)"), uR"(a \[b \[)");

    // The second argument decides between M and F. A first letter that is a vowel, "Ü" included,
    // adds v, and the p of "apples" comes out as s. An empty name still gets its tag.
    EXPECT_EQ(Language::MakeItemName(u"apples [p]", false), u"apples [Fvs]");
    EXPECT_EQ(Language::MakeItemName(u" Übung ", true), u"Übung [Mv]");
    EXPECT_EQ(Language::MakeItemName(u"", true), u" [M]");

    wpstring text = u"sword [n x]", flags;
    // The text is source and target at once, so SplitFlags must have the flags before it shortens
    // the text. They come without brackets, with their inner blank kept.
    Language::SplitFlags(text, text, flags);
    EXPECT_EQ(text, u"sword");
    EXPECT_EQ(flags, u"n x");
}

}  // namespace
