// What the command line says, and what it comes to.

#include <gtest/gtest.h>

#include "client/app/ClassFactory.h"
#include "client/app/GameClientApplication.h"
#include "client/data/ClientDatabase.h"
#include "client/data/EnumNames.h"
#include "client/data/text/StringInfo.h"
#include "client/data/text/StringTableInfo.h"
#include "client/events/GameEventRegistry.h"
#include "client/render/D3DRenderDriver.h"
#include "client/script/FlagWords.h"
#include "client/services/LaunchSettings.h"
#include "client/services/ReportFlags.h"
#include "core/config/BoolOption.h"
#include "core/config/ChoiceOption.h"
#include "core/config/FloatOption.h"
#include "core/config/OptionTable.h"
#include "core/config/PreferencesFile.h"
#include "core/config/StringOption.h"
#include "core/ids/Enumerations.h"
#include "platform/CodePage.h"
#include "platform/Registry.h"
#include "platform/UdpSocket.h"
#include "platform/win/Display.h"
#include "platform/win/MessageBox.h"
#include "tests/platform/Sandbox.h"

namespace {

// Starts the client with various command lines and looks at what became of them: settings,
// preferences, the login ticket, the account's code page and the port it connects from. Take puts
// a common account and host in front of a test's own arguments and runs Init. Tests that go on to
// StartUp create the ClassFactory before the Client and destroy it after the Client is gone. Many
// switches change state of the whole process, which TearDown sets back for the next test.
class OptionsTest : public Sandbox {
protected:
    struct Client : GameClientApplication {
        using GameClientApplication::GetLoginTicket;
        bool Take(std::vector<const char*> arguments) {
            // The common arguments come first, so a test may name an account of its own later in
            // the line, and the later one counts.
            arguments.insert(arguments.begin(), {"client", "-a", "ANN", "-h", "localhost"});
            return Init(arguments, true);
        }
    };

    static void SetUpTestSuite() { platform::UsePictureDisplay(); }
    void SetUp() override {
        Sandbox::SetUp();
        // Nobody is there to click a message box, so each is answered with Ok at once.
        platform::SetBoxAnswerer([](auto...) { return platform::BoxAnswer::Ok; });
    }
    void TearDown() override {
        platform::SetBoxAnswerer({});
        // These outlive the Client that set them. Left alone, a switch of one test would still
        // hold in the next.
        ReportFlags::Replace(flags);
        launchSettings = {};
        SetGoreAmountOverride(0);
        SetGoreHueOverride(0);
        D3DRenderDriver::SetReportsEnabled(true);
        Sandbox::TearDown();
    }

    // Taken when the fixture is made, before the test's command line can change it. GoogleTest
    // makes a new fixture for each test.
    const uint32_t flags = ReportFlags::Get();
};

TEST_F(OptionsTest, ReachThoseWhoGoByThem) {
    constexpr char TicketKey[] = "Software\\Brasken\\zr2";
    platform::RegistryValue ticket{platform::RegistryType::Binary, "my ticket"};
    // The switch --sornticket has no value of its own; the ticket is fetched from here, so it has
    // to be stored before Init.
    ASSERT_TRUE(platform::WriteRegistry(platform::Hive::CurrentUser, TicketKey, "SornTicket", ticket));

    Client client;
    // Switches may lack their value: --autonomy is followed by another switch and so comes to
    // level 0. The debug flags are read as hexadecimal, 0x11.
    EXPECT_TRUE(client.Take({"--maxgore", "LOW", "--greenblood", "--nodbwlib", "--dbwlib", "main", "--debug", "0x11",
                             "--sw", "--nolb", "--watsondxdiagoff", "--sornticket", "--autonomy", "--wfilelog", "3",
                             "--migrationurl", "http://localhost/", "--migration1Timeout", "100"}));
    // The account was given as ANN and is kept in small letters.
    EXPECT_EQ(client.GetAccount(), "ann");
    EXPECT_EQ(StringTableInfo().GetDefaultGoreAmount(), 3u);
    EXPECT_EQ(StringTableInfo().GetDefaultGoreHue(), 1u);
    EXPECT_EQ(launchSettings.diskLibraryPath, PString()) << "from the disk, wherever it lies there";
    EXPECT_EQ(launchSettings.libraryName, "main");
    EXPECT_EQ(launchSettings.autonomyLevel, 0u);
    EXPECT_EQ(scriptFlags.a, 3u);
    EXPECT_EQ(ReportFlags::Get(), 0x11u);
    EXPECT_TRUE(D3DRenderDriver::WriteDxDiagReport().IsEmpty());
    uint32_t value = 0;
    const PreferencesFile& file = *PreferencesFile::GetInstance();
    EXPECT_TRUE(file.GetUInt(OptionNamed("SoftwareVertexProcessing"), value) && value == 1);
    EXPECT_TRUE(file.GetUInt(OptionNamed("LandscapeBlending"), value) && value == 0);
    EXPECT_EQ(client.GetLoginTicket(), "my ticket");
    // The ticket is good for one start: taking it also removes it from the registry.
    EXPECT_FALSE(platform::ReadRegistry(platform::Hive::CurrentUser, TicketKey, "SornTicket", ticket)) << "used up";
}

TEST_F(OptionsTest, WhatMakesNoSenseEndsTheStart) {
    // In turn: a level too high, port zero, two tickets that nobody has stored here, an empty
    // account, which the ANN before it does not make good, and an unknown switch.
    for (const auto& wrong : std::vector<std::vector<const char*>>{{"--autonomy", "4"},
                                                                   {"--outport", "0"},
                                                                   {"--sornticket"},
                                                                   {"--vaskticket"},
                                                                   {"--account", ""},
                                                                   {"--nonsense"}}) {
        Client client;
        EXPECT_FALSE(client.Take(wrong)) << wrong[0];
    }
}

// Builds the option that fits a row. std::visit picks the overload by the type of the row's start
// value: bool, text, range or choices.
struct MakeOption {
    const OptionRow& row;
    std::unique_ptr<Option> operator()(bool) const { return std::make_unique<BoolOption>(row); }
    std::unique_ptr<Option> operator()(const char*) const { return std::make_unique<StringOption>(row); }
    std::unique_ptr<Option> operator()(const OptionRange&) const { return std::make_unique<FloatOption>(row); }
    std::unique_ptr<Option> operator()(const OptionChoices& choices) const {
        ChoiceOption::OwnChoices own;
        // An empty first word means that the choices come from the option's owner. One is made up
        // here with a literal text, which needs no entry in the data's tables, so that the checks
        // on choices still have something to go through.
        if (choices.words[0] == OptionWord{}) own = {{choices.start, {0, 0, u"the owner's"}}};
        return std::make_unique<ChoiceOption>(row, own);
    }
    // Such rows get no option. Their name in the data is checked nonetheless, before the null is
    // noticed.
    std::unique_ptr<Option> operator()(uint32_t) const { return nullptr; }
};

// Whoever adds a row and forgets its name in the data, or a text in a language, reads it here.
TEST_F(OptionsTest, TheDataKnowEveryOption) {
    SetVariable("PROJECT_DAT", SAMPLE_DATA);
    for (const uint32_t language : {0x80000001u, 0x81000003u}) {
        ClientDatabase database;
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && database.OpenLocalDat(language));
        // Expects rather than asserts, so that one run names every text that is missing.
        const auto expectText = [](TextReference text, const PString& of) {
            wpstring shown;
            EXPECT_TRUE(StringInfo(text).Render(shown) && !shown.IsEmpty()) << of.Text();
        };
        for (const OptionRow& row : option_table::Rows) {
            PString section, entry;
            // The data turn the numbers of group and key into names, and the entry found must be
            // spelled as in the table of rows.
            EXPECT_TRUE(Option::FindIniNames(static_cast<uint32_t>(row.group), row.key, section, entry)) << row.name;
            EXPECT_EQ(entry.AsView(), row.name);
            const std::unique_ptr<Option> option = std::visit(MakeOption{row}, row.start);
            if (!option || !row.text.name) continue;
            expectText(option->GetName(), entry);
            expectText({Option::TextTable, option->GetHelpToken(), {}}, entry);
            // Makes sure of the type, on which the cast below relies.
            if (option->GetTypeId() != OptionType::Choice) continue;
            const auto& chosen = static_cast<const ChoiceOption&>(*option);
            HashTable<uint32_t, TextReference> choices{32};
            chosen.CopyChoiceTexts(choices);
            for (auto& choice : choices) {
                expectText(choice.value, entry);
                uint32_t word;
                PString name;
                // Only a choice that has a word is looked up among the enumeration's names; the
                // others need just their text.
                if (chosen.GetChoiceInfo(choice.key, choice.value, word)) {
                    EXPECT_TRUE(EnumValueToName(enumeration::OptionWords, word, name)) << entry.Text() << " " << word;
                }
            }
        }
    }
}

// Its code page is known only when the data files are open.
TEST_F(OptionsTest, KoreanNamesArriveWhole) {
    // This language has a data file but no texts. StartUp can thus open it and learn the code
    // page, yet must fail later.
    WriteFile("sources/local_Korean/datafile.txt", "type [ 3 ] id [ 0x81000005 ] version [ 3 ]");
    ASSERT_TRUE(platform::StartProgram("datamaker", {"make", In("sources"), root}, true));
    std::filesystem::copy_file(SAMPLE_DATA "/vantor.dat", In("vantor.dat"));
    SetVariable("PROJECT_DAT", root);
    // Stands before the block and its counterpart after it, so that the Client lives and dies
    // while the factory is there.
    ClassFactory::Create();
    {
        Client client;
        ASSERT_TRUE(client.Take({"--language", "Korean", "--account", "\uC5EC\uD589\uC790"}));
        EXPECT_FALSE(client.StartUp("Tovar 2", 0, 0)) << "there are no texts";
        // Three syllables of two bytes each in the Korean code page. The name was converted
        // although StartUp failed.
        EXPECT_EQ(client.GetAccount(), "\xBF\xA9\xC7\xE0\xC0\xDA");
    }
    ClassFactory::Destroy();
    // The default code page holds for the whole process, and TearDown does not touch it.
    platform::SetDefaultCodePage(1252);
}

// A firewall may let no other through.
TEST_F(OptionsTest, TheConnectionLeavesByTheNamedPort) {
    SetVariable("PROJECT_DAT", SAMPLE_DATA);
    platform::UdpSocket holder;
    // Port 0 lets the system choose a free one, which is then surely taken when the client asks
    // for it.
    ASSERT_TRUE(holder.Open() && holder.Bind({0, 0}));
    ClassFactory::Create();
    {
        Client client;
        ASSERT_TRUE(client.Take({"--outport", std::to_string(holder.Port()).c_str()}));
        ASSERT_TRUE(client.StartUp("Tovar 2", 0, 0));
        EXPECT_EQ(client.Connect(), net_error::CantBind);
        EXPECT_EQ(client.Connect(), net_error::CantBind) << "also when he tries again";
        holder.Close();
        // The same client gets through once the port is free, so its two failures must leave
        // nothing behind that stops a later try.
        EXPECT_TRUE(client.Connect().IsSuccess());
    }
    ClassFactory::Destroy();
}

TEST_F(OptionsTest, TheGameTellsWhoPlays) {
    SetVariable("PROJECT_DAT", SAMPLE_DATA);
    ClassFactory::Create();
    {
        Client client;
        ASSERT_TRUE(client.Take({}));
        ASSERT_TRUE(client.StartUp("Tovar 2", 0, 0));
        StringInfo name;
        name.SetLiteral(u"Ann the Tall");
        // The client is not told directly: the name reaches it through the event registry.
        GameEventRegistry::Get()->Fire(game_event::PlayerNamed, name);
        EXPECT_EQ(client.GetPlayerText(), u"Ann the Tall");
    }
    ClassFactory::Destroy();
}

}  // namespace
