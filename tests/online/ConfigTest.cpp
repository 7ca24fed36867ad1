#include "online/OrvelleConfig.h"
#include "platform/Clock.h"
#include "tests/online/Folder.h"

using namespace online;

namespace {

class OrvelleConfigTest : public Folder {
protected:
    void SetUp() override {
        Folder::SetUp();
        platform::WriteEnvironment("ORVELLEINI", nullptr);
    }
};

TEST_F(OrvelleConfigTest, TheFileIsLookedForInOrder) {
    EXPECT_EQ(OrvelleConfig().ResolveFile(), u"orvelle.ini");
    WriteFile("orvelle.ini", "[a]\nplace=current\n");
    WriteFile("other.ini", "[a]\nplace=variable\n");
    ASSERT_TRUE(platform::CreateFolder("sub"));
    WriteFile("sub/orvelle.ini", "[a]\nplace=sub\n");
    OrvelleConfig config(u"a");
    EXPECT_EQ(config.GetString(u"place", u""), u"current");
    platform::WriteEnvironment("ORVELLEINI", "other.ini");
    EXPECT_EQ(config.GetString(u"place", u""), u"variable");
    config.SetSource(u"a", u"", u"sub\\orvelle.ini");
    EXPECT_EQ(config.GetString(u"place", u""), u"sub");
    config.SetSource(u"a", u"", u"sub/missing.ini");
    EXPECT_EQ(config.GetString(u"place", u"none"), u"none");
    platform::WriteEnvironment("ORVELLEINI", "missing.ini");
    EXPECT_EQ(OrvelleConfig(u"a").GetString(u"place", u""), u"current");
}

TEST_F(OrvelleConfigTest, ASubSectionGoesFirst) {
    WriteFile("orvelle.ini",
              "[server]\nhost=common\nport=80\nalone=1\n"
              "[server_test]\nhost=special\nport=0x\n"
              "[other_test]\nhost=other\n");
    const OrvelleConfig config(u"server", u"test");
    EXPECT_EQ(config.GetString(u"host", u""), u"special");
    EXPECT_EQ(config.GetString(u"alone", u""), u"1");
    EXPECT_EQ(config.GetString(u"missing", u"default"), u"default");
    EXPECT_EQ(config.GetString(u"other", u"host", u""), u"other");
    EXPECT_EQ(config.GetInt(u"port", 5), 0);
    EXPECT_EQ(config.GetInt(u"alone", 5), 1);
    EXPECT_EQ(config.GetInt(u"missing", 5), 5);
    EXPECT_EQ(OrvelleConfig(u"server").GetInt(u"port", 5), 80);
}

TEST_F(OrvelleConfigTest, VariablesAreExpanded) {
    platform::WriteEnvironment("ONLINE_A", "<%ONLINE_B%>");
    platform::WriteEnvironment("ONLINE_B", "b");
    platform::WriteEnvironment("ONLINE_SELF", "%ONLINE_SELF%%ONLINE_SELF%");
    const std::pair<const char16_t*, const char16_t*> cases[] = {
        {u"x%ONLINE_B%y", u"xby"},   {u"%ONLINE_A%", u"<b>"}, {u"100%%", u"100%"},    {u"%%ONLINE_B%%", u"%ONLINE_B%"},
        {u"[%ONLINE_NONE%]", u"[]"}, {u"50%", u"50"},         {u"x%ONLINE_B", u"xb"}, {u"%%%ONLINE_B%", u"%b"},
    };
    const OrvelleConfig config(u"a");
    for (const auto& [value, expanded] : cases) {
        EXPECT_EQ(config.GetString(u"key", value), expanded) << FromWide(value).CString();
    }
    EXPECT_LT(config.GetString(u"key", u"%ONLINE_SELF%").Length(), 10'000u);

    WriteFile("orvelle.ini", "[a]\nlong=" + std::string(5000, 'x') + "\n");
    EXPECT_EQ(config.GetString(u"long", u"").Length(), 4095u);
}

TEST(OrvelleConfigWordsTest, TruthHasManyWords) {
    for (const char16_t* word : {u"yes", u"TRUE", u"Y", u"t", u"1", u"On"})
        EXPECT_TRUE(OrvelleConfig::ParseBool(word, false));
    for (const char16_t* word : {u"No", u"false", u"N", u"F", u"0", u"oFF"})
        EXPECT_FALSE(OrvelleConfig::ParseBool(word, true));
    for (const bool missing : {true, false}) {
        for (const char16_t* word : {u"", u"2", u"yes "})
            EXPECT_EQ(OrvelleConfig::ParseBool(word, missing), missing);
    }
}

}  // namespace
