/*
 * Checks that registry values survive a round trip through text files kept under the sandbox's
 * folders, that damaged entries are refused, and that two programs can write at once. Values
 * travel as a type plus raw bytes, and failures are read back through LastError straight after the
 * call that failed.
 */
#include <thread>

#include "platform/Error.h"
#include "platform/Registry.h"
#include "tests/platform/Sandbox.h"

using namespace platform;

namespace {

class RegistryTest : public Sandbox {};

constexpr char Key[] = "Software\\Brasken\\zr2";

TEST_F(RegistryTest, ValuesComeBackAsTheyWere) {
    // These bytes would upset a line-based file: quotes, a percent sign, brackets, line breaks,
    // outer spaces and an embedded zero. The explicit lengths 3 and 4 keep the std::string
    // constructor from stopping at that zero.
    const RegistryValue values[] = {
        {RegistryType::Text, ""},
        {RegistryType::Text, " \"100%\" = [a];\r\n\t\xE9 "},
        {RegistryType::Binary, std::string("\0\xFF\n", 3)},
        {RegistryType::Number, std::string("\xFF\xFF\0\x80", 4)},
    };
    for (const RegistryValue& value : values) {
        RegistryValue read;
        ASSERT_TRUE(WriteRegistry(Hive::CurrentUser, Key, "a=b] ", value));
        // Key and value name are looked up in another case here, while the listing below still
        // expects the spelling that was written.
        ASSERT_TRUE(ReadRegistry(Hive::CurrentUser, "SOFTWARE\\brasken\\ZR2", "A=B] ", read));
        EXPECT_EQ(read.type, value.type);
        EXPECT_EQ(read.bytes, value.bytes);
    }
    EXPECT_EQ(RegistryValueNames(Hive::CurrentUser, Key), std::vector<std::string>{"a=b] "});
    const auto permissions = std::filesystem::status(ConfigFolder() + "/user.registry").permissions();
    EXPECT_EQ(permissions, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);

    EXPECT_TRUE(DeleteRegistryValue(Hive::CurrentUser, Key, "a=b] "));
    EXPECT_FALSE(DeleteRegistryValue(Hive::CurrentUser, Key, "a=b] "));
    EXPECT_EQ(LastError(), Error::FileNotFound);
    // A Number is four bytes, so three are refused.
    EXPECT_FALSE(WriteRegistry(Hive::CurrentUser, Key, "n", {RegistryType::Number, "123"}));
}

TEST_F(RegistryTest, DamagedValuesAreErrors) {
    // Good is the largest 32-bit number and Wide is one more. Half has an odd count of hex digits,
    // and Cut ends one digit into its escape.
    WriteFile("etc/brasken/machine.registry",
              "[Key]\nGood=number:4294967295\nWide=number:4294967296\nWord=number:1x\nHalf=binary:123\nHex=binary:+1\n"
              "Cut=text:a%4\nKind=date:1\nBare=\n");
    // A failed read must leave the caller's value alone, so "old" has to last through the whole
    // loop.
    RegistryValue value{RegistryType::Text, "old"};
    for (const char* name : {"Wide", "Word", "Half", "Hex", "Cut", "Kind", "Bare"}) {
        EXPECT_FALSE(ReadRegistry(Hive::LocalMachine, "Key", name, value)) << name;
        EXPECT_EQ(LastError(), Error::FileInvalid) << name;
        EXPECT_EQ(value.bytes, "old");
    }
    EXPECT_TRUE(ReadRegistry(Hive::LocalMachine, "Key", "Good", value));
    EXPECT_EQ(value.bytes, "\xFF\xFF\xFF\xFF");
}

TEST_F(RegistryTest, ProgramsShareIt) {
    int exitCode = -1;
    {
        // The jthread joins at the closing brace, so exitCode is settled before it is read.
        const std::jthread peer([&] { exitCode = RunPeer({"write-registry", "theirs"}); });
        for (int i = 0; i < 20; i++) {
            EXPECT_TRUE(WriteRegistry(Hive::CurrentUser, "Software\\Shared", "ours" + std::to_string(i), {}));
        }
    }
    EXPECT_EQ(exitCode, 0);
    // Our 20 distinct names leave 20 for the peer; a lost update from either side would lower the
    // sum.
    EXPECT_EQ(RegistryValueNames(Hive::CurrentUser, "Software\\Shared").size(), 40u);
}

}  // namespace
