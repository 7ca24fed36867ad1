/*
 * Drives the command line parser through Program, which registers options bound to its own fields
 * and records what the parser prints and reports. A test parses one string or a list of arguments
 * and then looks at the fields, the error message, the printed text and the count of failures.
 * Rows of a table get a Program of their own, so that no field or count carries over.
 */
#include <gtest/gtest.h>

#include "core/config/CommandLineParser.h"
#include "platform/File.h"

namespace {

struct Program : CommandLineParser {
    void RegisterOptions(CommandLineArgTable& table) override {
        using enum CommandLineArgKind;
        // The type of the field decides how a value is read, as "0x10" becomes 16 in size. A
        // switch takes no value: window stores the 3 given here.
        const CommandLineArg options[] = {
            {Value, 'h', "host", "<name>: Where the server is.", &host},
            {Value, 'p', "port", "<1-65535>: Its port.", &port},
            {Value, 0, "scale", "", &scale},
            {Value, 0, "chat", "", &chat},
            {Value, 0, "size", "", &size},
            {OptionalValue, 'l', "log", "<file>: Log, into that file when there is one.", &log},
            {Switch, 0, "window", "", &mode, 3},
            {Switch, 'q', "", "Says nothing.", &isQuiet},
        };
        for (const CommandLineArg& option : options)
            EXPECT_TRUE(AddArgument(table, option));
        // An option without letter and name takes the words that belong to no other option.
        if (takesNames) {
            EXPECT_TRUE(AddArgument(table, {Value, 0, "", "", &name}));
        }
        // A letter or a name that is taken makes the whole entry fail, so "other" is not
        // registered either.
        EXPECT_FALSE(AddArgument(table, {Switch, 'h', "other"}));
        EXPECT_FALSE(AddArgument(table, {Switch, 0, "host"}));
        EXPECT_EQ(table.FindName("other"), nullptr);
    }
    void Print(const char* text) override { printed += text; }
    bool CheckOptions() override { return isAcceptable; }
    void OnParseFailed() override { failures++; }
    int32_t GetConsoleWidth() override { return width; }

    PString host, log = "none", name;
    int32_t size = 0, mode = 0;
    uint16_t port = 0;
    float scale = 0;
    bool chat = false, isQuiet = false;

    bool takesNames = false, isAcceptable = true;
    int32_t width = 80;
    int failures = 0;
    std::string printed;
};

TEST(CommandLineParser, BindsValuesToFields) {
    Program program;
    // The true at the end says that the first word is the program's own name and is skipped. One
    // dash, two dashes or a slash can introduce an option name.
    EXPECT_TRUE(program.ParseCommandString(
        "client --host \"my host\" -p 7304 /scale 1.5 -chat 1  -size 0x10 --window -l -q", true));
    EXPECT_EQ(program.host, "my host");
    EXPECT_EQ(program.port, 7304);
    EXPECT_EQ(program.scale, 1.5f);
    EXPECT_TRUE(program.chat);
    EXPECT_EQ(program.size, 16);
    EXPECT_EQ(program.mode, 3);
    // -q is a known option, so -l goes without a value and its field loses the "none" it began
    // with.
    EXPECT_EQ(program.log, "");
    EXPECT_TRUE(program.isQuiet);
    EXPECT_EQ(program.printed, "");
    EXPECT_TRUE(Program().Parse({}, true));
}

TEST(CommandLineParser, KnowsWhatAValueIs) {
    // A word with a slash is an option only when its name is registered: "/tmp" is a value,
    // "/host" is not. Empty arguments are passed over, so the nameless option gets "Anna".
    const struct {
        std::vector<const char*> arguments;
        const char *host, *log, *name;
    } cases[] = {
        // One that must be there is whatever comes next; one that may be there is no option, though paths look like
        // some.
        {{"--host", "-p"}, "-p", "none", ""},
        {{"--log", "--host", "a"}, "a", "", ""},
        {{"--log"}, "", "", ""},
        {{"--log", "/var/x"}, "", "/var/x", ""},
        {{"--log", "/tmp"}, "", "/tmp", ""},
        {{"--log", "/host", "a"}, "a", "", ""},
        {{"--log", "//host", "a"}, "a", "", ""},
        {{"", "Anna", "", "-host", "a"}, "a", "none", "Anna"},
    };
    for (const auto& [arguments, host, log, name] : cases) {
        Program program;
        program.takesNames = true;
        EXPECT_TRUE(program.Parse(arguments, false)) << arguments.back();
        EXPECT_EQ(program.host, host);
        EXPECT_EQ(program.log, log);
        EXPECT_EQ(program.name, name);
    }
}

TEST(CommandLineParser, TellsTheLastErrorAndGoesOn) {
    // Letters are told apart by case, so -H is an error too, but only the later one, --hots, is
    // kept.
    const struct {
        const char *command, *message;
    } cases[] = {
        {"--hots a --host b", "Unrecognized argument --hots"},
        {"a --host b", "Argument 'a' unknown"},
        {"-H x --hots --host b", "Unrecognized argument --hots"},
        {"--host b --size", "Argument --size requires parameter"},
        {"--host b --port x", ""},
        {"--host b -?", ""},
    };
    for (const auto& [command, message] : cases) {
        Program program;
        program.takesNames = command[0] == '-';
        EXPECT_FALSE(program.ParseCommandString(command, false)) << command;
        EXPECT_EQ(program.ErrorMessage(), message);
        EXPECT_EQ(program.printed.starts_with("-"), *message == 0);
        // host is set even when the error came before it, and two errors in one command still call
        // OnParseFailed once.
        EXPECT_EQ(program.host, "b");
        EXPECT_EQ(program.failures, 1);
    }
    Program program;
    program.isAcceptable = false;
    EXPECT_FALSE(program.Parse({}, false));
    EXPECT_EQ(program.failures, 1);
    EXPECT_FALSE(program.ParseCommandString("--host \"open", false));
    EXPECT_EQ(program.ErrorMessage(), "Unmatched quote");
    EXPECT_EQ(program.failures, 1) << "nothing was parsed";
}

TEST(CommandLineParser, ListsItsOptions) {
    Program program;
    program.width = 50;
    EXPECT_FALSE(program.ParseCommandString("-?", false));
    // Sorted by name, with the nameless -q first. The left column takes 22 characters and a line
    // stays below the width of 50, so 27 are left for the description; with "is." the first line
    // of --host would need 28.
    EXPECT_EQ(program.printed,
              "-q                  : Says nothing.\n"
              "    --chat          : \n"
              "-h, --host          : <name>: Where the server \n"
              "                      is.\n"
              "-l, --log           : <file>: Log, into that file\n"
              "                      when there is one.\n"
              "-p, --port          : <1-65535>: Its port.\n"
              "    --scale         : \n"
              "    --size          : \n"
              "    --window        : \n");
}

TEST(CommandLineParser, SplitsAtBlanksOutsideQuotes) {
    // Quotes join what they touch, so a""b is one piece, but a pair that stands alone makes none.
    // With an open quote the rest is still delivered, and the result is false.
    const struct {
        const char* command;
        std::vector<std::string> pieces;
        bool isWhole;
    } cases[] = {
        {"", {}, true},
        {"  a  b c ", {"a", "b", "c"}, true},
        {"a\"\"b \"\" \"c d\"e", {"ab", "c de"}, true},
        {"a \"b c", {"a", "b c"}, false},
    };
    std::vector<char> buffer;
    for (const auto& [command, expected, isWhole] : cases) {
        std::vector<const char*> pieces;
        EXPECT_EQ(SplitCommandString(command, buffer, pieces), isWhole);
        EXPECT_EQ(std::vector<std::string>(pieces.begin(), pieces.end()), expected);
    }
    std::vector<const char*> none;
    EXPECT_FALSE(SplitCommandString(nullptr, buffer, none));
}

}  // namespace
