/*
 * Runs one KeywordBlockParser over small parsed texts and compares its result, the order of its
 * handler calls and its messages. Note is the handler of the four keywords and writes to a log,
 * and the hook between the passes adds a bar, so one string shows what ran in which pass.
 */
#include <gtest/gtest.h>

#include "core/document/KeywordBlockParser.h"
#include "core/document/PFileParser.h"

namespace {

using Log = std::string;

bool Note(Log& log, PFileNode& node) {
    log += PString::Concat(node.GetString(), "(").Text();
    log += PString::Concat(node.GetChildString(0), ") ").Text();
    return !node.GetChildString(0).Equals("bad");
}

KeywordBlockParser<Log> Hooks() {
    KeywordBlockParser<Log> parser;
    parser.AddKeyword("name", Note, {.isRequired = true, .isFirstPass = true, .leastNodes = 1, .mostNodes = 1});
    parser.AddKeyword("tag", Note, {.isFirstPass = true, .isRepeatable = true});
    parser.AddKeyword("loop", Note, {.isRequired = true});
    parser.AddKeyword("sound", Note, {.isRepeatable = true, .leastNodes = 1});
    parser.SetBetweenPasses([](Log& log, PFileNode&) { return log += "| ", true; });
    return parser;
}

// First pass keywords run in the order they were added, so NAME comes before the earlier tag[t];
// the second pass follows the text, so sound(s1) precedes loop. A refused loop[bad] still leaves
// loop[2] to be handled, while a wrong number of sub-nodes skips the handler.
TEST(KeywordBlockParser, HandlesKeywordsInTwoPasses) {
    const struct {
        const char* text;
        bool isGood;
        const char *log, *messages;
    } cases[] = {
        {"sound[s1] loop tag[t] NAME[n] sound[s2] tag[u]", true, "NAME(n) tag(t) tag(u) | sound(s1) loop() sound(s2) ",
         ""},
        {"name[n] name[m] loop loop[2] what why", true, "name(n) | loop() ",
         "warning: Keyword specified more than once;warning: Keyword specified multiple times;warning: Unknown keyword;"
         "warning: Unknown keyword;"},
        {"name[n] loop[bad] loop[2] sound", false, "name(n) | loop(bad) loop(2) ",
         "Bad value for keyword loop;warning: Bad number of sub-nodes;"},
        {"name loop", false, "| loop() ", "warning: Bad number of sub-nodes;Missing required keyword name;"},
        {"name[bad] loop", false, "name(bad) | loop() ", "Bad value for keyword name;"},
    };
    const auto parser = Hooks();
    for (const auto& [text, isGood, log, messages] : cases) {
        PFileNode block;
        ASSERT_TRUE(PFileParser().ParseString(block, text));
        Log handled, told;
        EXPECT_EQ(parser.Parse(block, handled), isGood) << text;
        EXPECT_EQ(handled, log);
        // A message looks like "-string-(1): text", so its text starts three characters after the
        // place where "): " is found.
        for (const PString& message : block.Diagnostics()->messages)
            told += std::string(message.Text()).substr(message.Find("): ") + 3) + ";";
        EXPECT_EQ(told, messages) << text;
    }
}

}  // namespace
