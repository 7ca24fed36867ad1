// What the launcher knows without a window: values, options, worlds, and where a new launcher comes from.

#include <gmock/gmock.h>
#include <pty.h>
#include <unistd.h>

#include "launcher/app/agent/ConsolePrinter.h"
#include "launcher/app/agent/LAgent.h"
#include "launcher/app/agent/LSettings.h"
#include "launcher/app/agent/PatchFallback.h"
#include "launcher/app/agent/WorldCategories.h"

namespace launcher {
namespace {

using testing::ElementsAre;

TEST(ValueTest, KeepsItsFormsInStep) {
    const struct {
        LValue value;
        std::u16string text;
        double real;
        int64_t integer;
        bool flag;
    } cases[] = {
        {LValue::OfText(u"0x10"), u"0x10", 0, 16, true},       {LValue::OfText(u""), u"", 0, 0, false},
        {LValue::OfText(u"010"), u"010", 10, 8, true},         {LValue::OfDouble(2.9), u"2.900000", 2.9, 2, true},
        {LValue::OfDouble(1e300), {}, 1e300, INT64_MAX, true}, {LValue::OfInt64(-7), u"-7", -7, -7, true},
        {LValue::OfBool(true), u"true", 1, 1, true},
    };
    for (const auto& each : cases) {
        if (!each.text.empty()) {
            EXPECT_EQ(each.value.GetText(), each.text);
        }
        EXPECT_EQ(each.value.GetDouble(), each.real);
        EXPECT_EQ(each.value.GetInt64(), each.integer);
        EXPECT_EQ(each.value.GetBool(), each.flag);
    }
    LValue number = LValue::OfInt64(3);
    number.TakeForms(LValue::OfText(u"Ash"));
    EXPECT_EQ(number.GetKind(), LValue::Kind::Int64);
    EXPECT_EQ(number.GetText(), u"Ash");
    EXPECT_TRUE(number.Retype(LValue::Kind::Text));
    EXPECT_TRUE(number == LValue::OfText(u"ASH"));
    EXPECT_FALSE(LValue() == LValue());
}

class Options : public LAgent {
public:
    Options() {
        for (const LProperty& each : {property::Username, property::SkipLogin, property::World})
            EXPECT_TRUE(AddOption(each));
        EXPECT_FALSE(AddOption(property::World));
    }
};

TEST(CommandLineTest, ReadsOptionsInEveryForm) {
    const struct {
        const char* line;
        std::string error;  // "-" for none
        std::u16string userName;
    } cases[] = {
        {"-u Ann", "-", u"Ann"},
        {"--USERNAME Ann", "-", u"Ann"},
        {"-username \"Ann of the mill\"", "-", u"Ann of the mill"},
        {"/u J\xC3\xB6rg", "-", u"J\u00F6rg"},
        {"-u -2", "-", u"-2"},
        {"-2 -u Ann", "-", u"Ann"},
        {"-u Ann -u Bea", "-", u"Bea"},
        {"-2 -u", "Argument -u requires parameter", {}},
        {"word -u Ann", "Argument 'word' unknown", u"Ann"},
        {"-k -u Ann", "Unrecognized argument 'k'", u"Ann"},
        {"-?", "", {}},
        {"-u \"Ann", "Unmatched quote", {}},
    };
    for (const auto& each : cases) {
        Options options;
        EXPECT_EQ(options.ParseText(std::string("launcher ") + each.line, true), each.error == "-") << each.line;
        if (each.error != "-") {
            EXPECT_EQ(options.Error(), each.error);
        }
        EXPECT_EQ(options.GetText(property::Username), each.userName) << each.line;
    }
    EXPECT_EQ(WithoutColors("\x1b[1;31mred\x1b[0m \x1b[2J\x1b["), "red \x1b[2J\x1b[");
}

// Also where only one of the two outputs is a terminal.
TEST(ConsoleTest, ShowsColoursOnATerminal) {
    int screen = -1, terminal = -1;
    ASSERT_EQ(openpty(&screen, &terminal, nullptr, nullptr, nullptr), 0);
    const int before = dup(STDERR_FILENO);
    dup2(terminal, STDERR_FILENO);
    PrintOnConsole("\x1b[1mred");
    dup2(before, STDERR_FILENO);
    char seen[20] = {};
    EXPECT_EQ(read(screen, seen, sizeof seen), 7);
    EXPECT_STREQ(seen, "\x1b[1mred");
    for (const int each : {screen, terminal, before})
        close(each);
}

// An option that may do without its value, and one that takes what stands alone.
TEST(CommandLineTest, SettlesWhatWaits) {
    struct Parser : CommandLineParser {
        std::vector<CommandLineArg> Options() const override {
            using enum CommandLineArg::Rule;
            return {{Optional, 'c', "colour"}, {Required, 0, ""}, {Switch, 'x', "exit"}};
        }
        bool BindValue(const CommandLineArg& option, const std::string& value) override {
            told += option.name + "=" + value + " ";
            return true;
        }
        std::string told;
    };
    for (const auto& [line, told] :
         {std::pair("-c -x word", "colour= exit= =word "), {"-c red -c", "colour=red colour= "}}) {
        Parser parser;
        EXPECT_TRUE(parser.ParseText(line, false));
        EXPECT_EQ(parser.told, told);
    }
}

TEST(WorldsTest, ShowsThoseOfAContinentTheHostileOnesLast) {
    const std::u16string hints[] = {u"players", u"kingdoms", u"German", u"French"};
    const auto shown = [&hints](Continent continent) {
        std::vector<LWorldCandidate> worlds;
        for (const char16_t* name :
             {u"Nine Stones", u"saltmarsh", u"COLD ANVIL", u"Birkholt", u"Lanthorp", u"Shadow", u""})
            worlds.push_back({.name = name});
        DecorateWorlds(worlds, continent, hints);
        std::u16string text;
        for (const LWorldCandidate& each : worlds)
            text += each.name + (each.isHostile ? u"!" : u"") + u":" + each.description + u" ";
        return text;
    };
    EXPECT_EQ(shown(Continent::America), u"Lanthorp: saltmarsh: COLD ANVIL!:players Nine Stones!:kingdoms ");
    EXPECT_EQ(shown(Continent::Europe), u"Birkholt:German ");
    EXPECT_EQ(shown(Continent::Test), u"Shadow: ");
}

TEST(WorldsTest, StayWhenTheServiceSuddenlyKnowsOfNone) {
    LAgent agent;
    EXPECT_TRUE(agent.TakeWorlds({})) << "an account without worlds is told so";
    EXPECT_TRUE(agent.TakeWorlds({{.name = u"Lanthorp"}}));
    EXPECT_FALSE(agent.TakeWorlds({}));
    EXPECT_EQ(agent.worlds.size(), 1u);
}

TEST(SettingsTest, ReadsTextsOfOldFiles) {
    EXPECT_EQ(DecodeText("J\xC3\xB6rg"), u"J\u00F6rg");
    EXPECT_EQ(DecodeText("J\xF6rg"), u"J\u00F6rg");
}

TEST(FallbackTest, TakesOnlyNamesInsideItsFolder) {
    const auto read = [](const char* text) {
        std::vector<PatchFallback::Entry> entries;
        std::vector<std::string> names;
        if (!PatchFallback::ReadList(text, entries)) return names;
        for (const PatchFallback::Entry& each : entries)
            names.push_back(each.url + "=" + platform::Format("%ls", each.name.CString()));
        return names;
    };
    EXPECT_THAT(read("https://a/x ZR2launcher\r\n\r\nno-blank\nhttps://a/y two words/b"),
                ElementsAre("https://a/x=ZR2launcher", "https://a/y=two words/b"));
    for (const char* list :
         {"", "no-blank", "https://a/x ../home", "https://a/x ok\nhttps://a/y a\\..\\b", "https://a/x a\"b"})
        EXPECT_THAT(read(list), ElementsAre()) << list;
}

}  // namespace
}  // namespace launcher
