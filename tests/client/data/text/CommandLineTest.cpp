// Lines that the player types.

#include <gtest/gtest.h>

#include "client/data/text/CommandLine.h"
#include "client/data/text/StringTable.h"
#include "core/ids/Maps.h"
#include "core/ids/StringTables.h"
#include "platform/CodePage.h"
#include "tests/support/MemoryDatabase.h"

namespace {

// The fixture is the context as well, so that a handler can check that it gets the very object
// that was given to Submit.
class CommandLineTest : public testing::Test, public CommandContext {
protected:
    CommandLineTest() {
        StringTable texts;
        // The first text names the command for lines without a slash, the second heads the list of
        // commands. The backslash before the line end is gone when the list is shown.
        for (const auto& [name, text] :
             {std::pair{"ID_DefaultCommand", u"say"}, {"ID_HelpListLabel", u"Commands:\\\n"}}) {
            StringTableEntry entry;
            entry.pieces = {text};
            texts.AddEntry(StringHash(name), std::move(entry));
        }
        database.Put(0x25000001, texts);
        database.Map(string_table::Console, id_map::StringTables, 0x25000001);

        // Each command remembers how it was called.
        const CommandHandler handler = {[this](CommandContext& context, const CommandCall& call) {
                                            EXPECT_EQ(&context, this);
                                            called = platform::ToUtf8(call.name.AsView()) + '(' +
                                                     platform::ToUtf8(call.rest.AsView()) + ')';
                                            for (const wpstring& word : call.words)
                                                called += '|' + platform::ToUtf8(word.AsView());
                                            return CommandResult::Done;
                                        },
                                        [](CommandContext&, const wpstring& name, bool isListing, wpstring& text) {
                                            // The text is written even for the hidden command, so
                                            // the list has to go by the result and not by whether
                                            // there is a text.
                                            text = wpstring::Concat(isListing ? u"short " : u"long ", name);
                                            return name == u"hidden" ? CommandResult::Nothing : CommandResult::Done;
                                        }};
        // The names come in mixed case and in no order, which the sorted list of small names below
        // relies on.
        for (const char16_t* name : {u"Say", u"help", u"hidden", u"DANCE"})
            EXPECT_TRUE(line.Registry().AddCommand(name, handler, 6));
    }

    MemoryDatabase database;
    CommandLine line;
    std::string called;
};

// The results are given as numbers, so the table also holds the values of CommandResult in place.
// Look at "  //Dance  with   me ": the spaces in front and both slashes go, the rest keeps its
// inner spaces but not the last one, and the words are split apart. An empty pair of quotes gives
// no word, an open quote stays a plain character, and a line without a slash goes to say with its
// whole text as the rest.
TEST_F(CommandLineTest, RunsCommands) {
    struct Case {
        const char16_t* typed;
        uint32_t result;
        const char* called;
    };
    for (const Case& each : std::initializer_list<Case>{
             {u"", 2, ""},
             {u" \t ", 5, ""},
             {u"/", 5, ""},
             {u"/dance", 1, "dance()|dance"},
             {u"  //Dance  with   me ", 1, "dance(with   me)|Dance|with|me"},
             {u"/say \"two words\" third", 1, "say(\"two words\" third)|say|two words|third"},
             {u"/say \"\" it's", 1, "say(\"\" it's)|say|it's"},
             {u"/\"dance\" on", 1, "dance(on)|dance|on"},
             {u"/dance \"on and on", 1, "dance(\"on and on)|dance|\"on|and|on"},
             {u"/\"\"", 3, ""},
             {u"/fly", 3, ""},
             {u" hello all", 1, "say(hello all)|say|hello|all"},
             {u"a \"b c\" \"for now", 1, "say(a \"b c\" \"for now)|say|a|b c|\"for|now"},
         }) {
        // A line that runs nothing leaves the last call standing, which would then be taken for
        // its own.
        called.clear();
        EXPECT_EQ(static_cast<uint32_t>(line.Submit(this, each.typed)), each.result) << called;
        EXPECT_EQ(called, each.called);
        // Without a context there is nobody to run a command for, however good the line is.
        EXPECT_EQ(line.Submit(nullptr, each.typed), CommandResult::Nothing);
    }
}

TEST_F(CommandLineTest, TellsWhatCommandsThereAre) {
    wpstring text;
    EXPECT_EQ(line.HelpCommand(this, u"", text), CommandResult::Done);
    // The command hidden is left out, as its handler returns Nothing.
    EXPECT_EQ(text, u"Commands:\n  dance -- short dance\n  help -- short help\n  say -- short say\n");
    EXPECT_EQ(line.HelpCommand(this, u"HELP", text), CommandResult::Done);
    EXPECT_EQ(text, u"long help");
    EXPECT_EQ(line.HelpCommand(this, u"hidden", text), CommandResult::Nothing);
    EXPECT_EQ(line.HelpCommand(this, u"fly", text), CommandResult::Unknown);

    // The 6 is the number from the registration, and the command is found even in the middle of a
    // line. The 1 stands both for a line without a slash and for an unknown command, the 0 for a
    // slash with a space behind it.
    for (const auto& [typed, flags] :
         {std::pair{u"what is /dance for", 6u}, {u"dance", 1u}, {u"/fly", 1u}, {u"a / b", 0u}})
        EXPECT_EQ(line.GetCommandFlags(typed), flags);

    CommandRegistry& registry = line.Registry();
    // Refused in turn are a name that is taken, a name with a space in it and a handler without
    // functions.
    EXPECT_FALSE(registry.AddCommand(u"dance", *registry.FindHandler(u"say"), 0));
    EXPECT_FALSE(registry.AddCommand(u"two words", *registry.FindHandler(u"say"), 0));
    EXPECT_FALSE(registry.AddCommand(u"empty", {}, 0));
    EXPECT_TRUE(registry.AddAlias(u"D", u"dance with"));
    EXPECT_FALSE(registry.AddAlias(u"d", u"die"));
    // The refused second alias must not have replaced the first.
    EXPECT_EQ(*registry.FindAlias(u"d"), u"dance with");
}

TEST_F(CommandLineTest, RemembersLines) {
    wpstring shown;
    EXPECT_FALSE(line.Older(shown));
    for (const char16_t* typed : {u"A", u"B", u"A", u"", u"C"})
        line.Add(typed);
    // Takes one step for each character, < to older lines and > to newer ones, and writes a dash
    // where there is no line.
    const auto walk = [&](const char* steps) {
        std::string seen;
        for (; *steps; steps++) {
            const bool isThere = *steps == '<' ? line.Older(shown) : line.Newer(shown);
            seen += isThere ? platform::ToUtf8(shown.AsView()) : "-";
        }
        return seen;
    };
    // The history is B, A, C: the empty line is not kept, and the second A takes the place of the
    // first. Going back stops at B and shows it again. Going forward leaves the history behind C,
    // from where one step back shows C once more.
    EXPECT_EQ(walk("<<<<>>>><"), "CABBAC--C");

    // Of the lines a to y the last twenty remain, y to f, so 22 steps back end with f three times.
    // A new line also puts the walk back to the newest end.
    for (char16_t i = 0; i < 25; i++)
        line.Add(wpstring(std::u16string(1, u'a' + i)));
    EXPECT_EQ(walk("<<<<<<<<<<<<<<<<<<<<<<"), "yxwvutsrqponmlkjihgfff");

    std::vector<uint8_t> bytes(line.GetPackSize());
    line.Pack(bytes);
    CommandLine read;
    // The command line that was made last is the current one.
    EXPECT_EQ(CommandLine::Get(), &read);
    ASSERT_TRUE(read.UnPack(bytes));
    EXPECT_TRUE(read.Older(shown));
    EXPECT_EQ(shown, u"y");
    EXPECT_FALSE(read.UnPack(std::span(bytes).first(50)));
}

}  // namespace
