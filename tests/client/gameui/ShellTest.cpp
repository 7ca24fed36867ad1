// The screens before the game, with the sample's layouts and texts, against the game's server.

#include <gmock/gmock.h>

#include "client/data/ClientDatabase.h"
#include "client/data/names/DIDNameService.h"
#include "client/data/text/StringTableInfo.h"
#include "client/events/GameEventRegistry.h"
#include "client/gameui/GameScreenManager.h"
#include "client/glue/GameScriptHost.h"
#include "client/glue/messages/GlueMessageRouter.h"
#include "client/net/GlueMessages.h"
#include "client/qualities/records/gmCharGenResult.h"
#include "client/render/RenderDriver.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/WorldView.h"
#include "client/scene/body/SceneFigures.h"
#include "client/services/IProgram.h"
#include "client/ui/elements/UIListBox.h"
#include "client/ui/elements/UIText.h"
#include "core/PackFields.h"
#include "core/ids/Actions.h"
#include "core/ids/Languages.h"
#include "standin/game/CharacterShelf.h"
#include "tests/client/net/Stage.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

CharacterEntry Describe(uint64_t id, const char16_t* name) {
    CharacterEntry entry;
    entry.id = InstanceID{id};
    entry.name = name;
    return entry;
}

// The fixture is the program too: the screens call it to connect or quit, and a test steers the
// answers by connectError, host and wantedCharacter. What the server sends waits in the router's
// queue until Pump, which the waiting in Comes takes care of.
class ShellTest : public Stage, protected IProgram {
protected:
    void SetUp() override {
        Stage::SetUp();
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        // The order matters: the texts are read from the data files opened here, and the frame
        // needs the device, which needs the driver.
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true));
        ASSERT_TRUE(database.OpenLocalDat(language::English));
        ASSERT_TRUE(LoadStringTableInfo());
        ASSERT_TRUE(RenderDriver::Create({}));
        ASSERT_TRUE(RenderDevice::Create({.width = 1024, .height = 768}, {}));
        frame = std::make_unique<RenderFrame>();
        ASSERT_TRUE(frame->Init());
        client->AddListener(router);
        // Keeps what the server says it has done, such as "deletes Bert", so that a test can wait
        // for it.
        characters->tell = [this](const std::string&, const std::string& what) { told.push_back(what); };
        // The entry with the ID 0 makes no row in the list. Rows and entries therefore differ:
        // Bert is row 1, but entry 2.
        set.entries = {Describe(11, u"Anna"), Describe(0, u"Nobody"), Describe(12, u"Bert"), Describe(13, u"Cleo")};
        shelf.emplace(set);
        shelf->ListenTo(*characters);
        screens = std::make_unique<GameScreenManager>(world, UIStage{frame->overlay, frame->cursor, figures},
                                                      static_cast<IProgram&>(*this), database.Download());
    }
    void TearDown() override {
        // The screens draw into the frame's overlay and cursor, so they have to go before it.
        screens.reset();
        frame.reset();
        UnloadStringTableInfo();
        RenderDevice::ReleaseFrameResources();
        Stage::TearDown();
    }

    // --- the program ---
    void Quit() override { hasQuit = true; }
    void CaptureScreen() override {}
    void UseChosenResolution(bool) override {}
    // An error set by a test is returned at once, without trying the network.
    NetErrorRecord Connect() override { return connectError.IsSuccess() ? Stage::Connect() : connectError; }
    const wpstring& GetConnectionText() const override { return connectionText; }
    const wpstring& GetHost() const override { return host; }
    int32_t GetPort() const override { return 7304; }
    uint32_t GetCryptoErrorCode() const override { return 0; }
    // Taking the name empties it, so that somebody who comes back to the list is not sent straight
    // in again.
    wpstring TakeCharacterName() override { return std::exchange(wantedCharacter, {}); }

    // --- the player ---
    // Elements of a screen that has gone are deleted a frame later.
    bool Comes(const char* screen, double seconds = 30) {
        return Until(
            [&] {
                router.Pump();
                UIManager::Get()->Update();
                // When "intro" gives way to "datapatch", the first look finds the old screen
                // before and the new one now, which is not enough; the second finds the new one
                // twice. The value lasts from call to call, so a screen already seen can count at
                // the first look.
                const uint32_t before = std::exchange(seen, screens->GetCurrentScreenId());
                return before == UIName(screen) && seen == before;
            },
            seconds);
    }
    static UIElement& Find(const char* element) {
        UIElement* const found = UIManager::Get()->FindElement(UIName(element));
        platform::Require(found, element);
        return *found;
    }
    // The message goes out in the button's name, without a cursor or a place on the screen.
    // Whether a ghosted button obeys is thus left to the screen.
    static void Press(const char* button) {
        UIManager::Get()->SendElementMessage(UIName(button), &Find(button), UIName("mouse_release_on"), 0);
    }
    static bool IsGhosted(const char* button) { return Find(button).GetProperty(ui_property::Ghosted); }
    static std::string TextOf(const char* element) { return Find(element).AsText()->GetText().ToNarrow().Text(); }
    static std::vector<std::string> Rows() {
        std::vector<std::string> rows;
        UIListBox& list = *Find("CharacterListBox").AsListBox();
        for (int32_t i = 0; i < list.Count(); i++)
            rows.emplace_back(list.GetItem(i)->AsText()->GetText().ToNarrow().Text());
        return rows;
    }
    void Choose(int32_t row) { Find("CharacterListBox").AsListBox()->SelectIndex(row, true); }
    // From the game's name to the characters, or wherever the server's word leads.
    void Begin(const char* screen = "characterselection") {
        ASSERT_TRUE(Comes("intro"));
        UIManager::Get()->OnActionPress(action::ACCEPT, 1);
        ASSERT_TRUE(Comes("datapatch"));
        // The message below goes over the connection, so it has to stand first.
        ASSERT_TRUE(Until([&] { return isConnected; }));
        const std::vector<uint8_t> hasAllData{0x3B, 0, 1, 0};
        ASSERT_TRUE(GlueMessageSender(hasAllData, queue_id::Data));
        ASSERT_TRUE(Comes(screen)) << screen;
    }

    ClientDatabase database;
    GameEventRegistry events;
    GlueMessageRouter router{queues[queue_id::Glue]};
    SceneFigures figures;
    WorldView world;
    std::unique_ptr<RenderFrame> frame;
    CharacterSet set;
    std::optional<standin::CharacterShelf> shelf;
    std::unique_ptr<GameScreenManager> screens;
    std::vector<std::string> told;

    NetErrorRecord connectError;
    wpstring connectionText = u"localhost closed the connection", host = u"localhost", wantedCharacter;
    bool hasQuit = false;
    // The one that was current when Comes last looked.
    uint32_t seen = 0;  // screen
};

TEST_F(ShellTest, TheRightCharacterIsDeletedAndComesBack) {
    Begin();
    EXPECT_THAT(Rows(), ElementsAre("Anna", "Bert", "Cleo"));
    EXPECT_FALSE(IsGhosted("CreateButton"));
    EXPECT_FALSE(IsGhosted("EnterButton"));

    // Another list comes while the player is being asked.
    Choose(1);
    Press("DeleteButton");
    EXPECT_THAT(TextOf("QuestionText"), HasSubstr("Bert"));
    EXPECT_TRUE(IsGhosted("EnterButton"));
    // Swaps Bert and Cleo, rows 1 and 2, while the question about Bert is open. The event is fired
    // on the client alone, and the server still has its old order.
    std::swap(set.entries[2], set.entries[3]);
    events.Fire(game_event::CharacterSet, set);
    EXPECT_THAT(Rows(), ElementsAre("Anna", "Cleo", "Bert"));
    EXPECT_TRUE(IsGhosted("EnterButton"));
    CharacterSet without = set;
    // Bert is the last entry after the swap, so this list lacks the very one the question is
    // about.
    without.entries.pop_back();
    events.Fire(game_event::CharacterSet, without);
    UIManager::Get()->Update();
    EXPECT_FALSE(UIManager::Get()->FindElement(UIName("ConfirmationField"))) << "he has gone by himself";
    EXPECT_FALSE(IsGhosted("EnterButton"));
    events.Fire(game_event::CharacterSet, set);
    // Bert is in row 2 now. The server must still hear his name, and not that of Cleo, who has
    // this place in its own list.
    Choose(2);
    Press("DeleteButton");
    Press("YesButton");
    ASSERT_TRUE(Until([&] { return !told.empty() && told.back() == "deletes Bert"; }));
    // The second of waiting lets the server's new list arrive. It has the old order again, so Bert
    // is back in row 1, and the choice has to follow him rather than the row.
    EXPECT_FALSE(Comes("play", 1));
    EXPECT_THAT(Rows(), ElementsAre("Anna", "Bert", "Cleo"));
    EXPECT_TRUE(IsGhosted("EnterButton")) << "he is chosen still";

    Press("RestoreButton");
    // Restoring needs no question, unlike deleting. Once the server's answer is there, Bert can
    // enter again.
    ASSERT_TRUE(Until([&] { return told.back() == "restores Bert"; }));
    EXPECT_FALSE(Comes("play", 1));
    EXPECT_EQ(TextOf("ErrorMsg"), "It is done.");
    EXPECT_FALSE(IsGhosted("EnterButton"));
    Press("EnterButton");
    EXPECT_TRUE(Comes("play"));
}

TEST_F(ShellTest, TheAccountHasTheNameThatTheServerGaveIt) {
    Begin();
    // The account is changed in the client's list only, so the message to the server can have this
    // name from nowhere else.
    set.account = "Traveller@Lanthorp";
    events.Fire(game_event::CharacterSet, set);
    standin::Bytes heard;
    characters->hear = [&](standin::Session&, standin::Message& message) { heard = message.data; };
    Press("DeleteButton");
    Press("YesButton");
    ASSERT_TRUE(Until([&] { return !heard.empty(); }, 5));
    // The message begins with its number, and the account comes next, so the fields have to be
    // read in this order.
    PackCursor cursor = PackCursor::ToUnPack(heard);
    uint32_t message = 0;
    PString account;
    ASSERT_TRUE(PackFields(cursor, message, account));
    EXPECT_EQ(account, set.account);
}

TEST_F(ShellTest, KeysLeadFromTheCharactersThroughAllButtons) {
    Begin();
    // Presses and releases a key and tells which element is active then.
    const auto after = [](uint32_t action) {
        UIManager::Get()->OnActionPress(action, 1);
        UIManager::Get()->OnActionRelease(action);
        return UIManager::Get()->GetActiveElement()->GetId();
    };
    EXPECT_EQ(after(action::RIGHT), UIName("EnterButton"));
    // The way leads around in a ring: from EnterButton through the other buttons to the list, and
    // back to EnterButton. RestoreButton is not on it.
    for (const char* const each : {"DeleteButton", "CreateButton", "OptionsButton", "CreditsButton", "QuitButton",
                                   "CharacterListBox", "EnterButton"})
        EXPECT_EQ(after(action::CHAT), UIName(each)) << each;
    EXPECT_EQ(after(action::LEAD_ON), UIName("DeleteButton")) << "Tab, when another key begins to talk";
}

// The button is up again before a picture can tell who stands there.
TEST_F(ShellTest, AClickOnAFigureChoosesIt) {
    Begin();
    UIManager& ui = *UIManager::Get();
    ui.MoveCursor({347, 540});
    ui.OnActionPress(action::CLICK_LEFT, 1);
    ui.OnActionRelease(action::CLICK_LEFT);
    // What lies under the cursor is known when a frame has been drawn, and the Update after it
    // makes the choice. Without this frame the click would have no answer.
    frame->BeginFrame(RenderFrame::ClearAll);
    ASSERT_TRUE(frame->EndFrame());
    ui.Update();
    EXPECT_EQ(Find("CharacterListBox").AsListBox()->GetSelectedIndex(), 1);
}

TEST_F(ShellTest, WhoIsNamedGoesStraightIn) {
    // Written in capitals on purpose, as the list has "Cleo" and case must not matter.
    wantedCharacter = u"CLEO";
    Begin("play");
    EXPECT_TRUE(wantedCharacter.IsEmpty());
    // The error leads back to the list. As the name has been taken, the list stays, with Cleo in
    // row 2 chosen.
    events.Fire(game_event::CharacterError, 9u, {});
    ASSERT_TRUE(Comes("characterselection"));
    EXPECT_EQ(Find("CharacterListBox").AsListBox()->GetSelectedIndex(), 2) << "and is chosen when he comes back";
}

// He may try again, and then it answers.
TEST_F(ShellTest, WhoWaitsForASilentWorldCanTurnBack) {
    Begin();
    // Names the world's address for the server to give, enters, and has the server send the first
    // client there. With port 9999 no world answers; with WorldPort the real one does.
    const auto enter = [&](uint16_t port) {
        characters->SetWorld(*Stage::world, {ServerHost, port});
        Press("EnterButton");
        ASSERT_TRUE(Comes("play"));
        characters->SendIntoWorld(*characters->Clients().begin()->second);
    };
    Choose(1);
    enter(9999);
    // The screen must not change by itself. The twenty seconds are there for the question to
    // appear.
    EXPECT_FALSE(Comes("characterselection", 20));
    EXPECT_THAT(TextOf("QuestionText"), HasSubstr("does not answer"));
    Press("YesButton");
    ASSERT_TRUE(Comes("characterselection"));
    EXPECT_EQ(Find("CharacterListBox").AsListBox()->GetSelectedIndex(), 1) << "he is chosen still";
    enter(WorldPort);
    EXPECT_TRUE(Until([&] { return client->ServerA() == 2; }, 5));
}

TEST_F(ShellTest, WhoTurnsBackToNobodyCanLeave) {
    Begin();
    characters->SetWorld(*Stage::world, {ServerHost, 9999});
    Press("EnterButton");
    EXPECT_FALSE(Comes("characterselection", 20));
    // With the server of the characters gone too, turning back finds nobody, and a second question
    // follows the first. Its YesButton quits, which is why hasQuit is checked before and after.
    characters.reset();
    Press("YesButton");
    EXPECT_FALSE(Comes("characterselection", 20));
    EXPECT_THAT(TextOf("QuestionText"), HasSubstr("Nobody answers"));
    EXPECT_FALSE(hasQuit);
    Press("YesButton");
    EXPECT_TRUE(hasQuit);
}

TEST_F(ShellTest, SaysWhyThereIsNoConnection) {
    connectError = net_error::Generic;
    // The port written behind the host wins over the 7304 of GetPort, and the text shows the two
    // apart.
    host = u"localhost:7404";
    ASSERT_TRUE(Comes("intro"));
    UIManager::Get()->OnActionPress(action::ACCEPT, 1);
    ASSERT_TRUE(Comes("disconnected"));
    EXPECT_EQ(TextOf("ErrorText"), "There is no connection: localhost cannot be reached at port 7404.");
    Press("QuitButton");
    EXPECT_TRUE(hasQuit);
}

TEST_F(ShellTest, ServerErrorsLeadToTheirScreens) {
    Begin();
    // Codes that the client does not know must not move the player, and a pending screen of 0
    // means that none was asked for.
    for (const uint32_t unknown : {1u, 22u, ~0u})
        events.Fire(game_event::CharacterError, unknown, {});
    EXPECT_EQ(screens->GetPendingScreenId(), 0u);
    StringInfo own;
    own.SetLiteral(u"It snows.");
    Press("EnterButton");
    ASSERT_TRUE(Comes("play"));
    events.Fire(game_event::CharacterError, 5, own);
    EXPECT_EQ(screens->GetPendingScreenId(), UIName("characterselection"));
    // Forgets the last screen, so that the list has to be seen twice anew.
    seen = 0;
    ASSERT_TRUE(Comes("characterselection"));
    EXPECT_FALSE(Comes("play", 1));
    EXPECT_EQ(TextOf("ErrorMsg"), "It snows.") << "also when the server has told anew who he can play";

    events.Fire(game_event::ConnectionLost);
    // The loss is told twice, and then another screen is asked for. Neither may push aside the
    // screen that says why, nor may the late error below.
    events.Fire(game_event::ConnectionLost);
    screens->RequestScreen(UIName("characterselection"));
    ASSERT_TRUE(Comes("disconnected")) << "nothing replaces it before it is read";
    EXPECT_EQ(TextOf("ErrorText"), "You are no longer connected: localhost closed the connection.");
    events.Fire(game_event::CharacterError, 5, own);
    EXPECT_EQ(screens->GetPendingScreenId(), 0u);
}

TEST_F(ShellTest, CreditsPassAndLeadBack) {
    Begin();
    Press("CreditsButton");
    ASSERT_TRUE(Comes("credits"));
    const UIElement& picture = Find("PictureField");
    // The first picture stands at x_1, as in the test of the credits alone.
    EXPECT_EQ(picture.GetScreenPlace().x, picture.GetIntProperty(UIName("x_1")));
    const int32_t begin = Find("credits_text").GetY();
    EXPECT_FALSE(Comes("play", 1));
    // The text moves upwards, so y shrinks as the second passes. When it has gone by, the screen
    // leads back without a key.
    EXPECT_LT(Find("credits_text").GetY(), begin);
    EXPECT_GT(Find("credits_text").GetHeight(), 200) << "all lines";
    EXPECT_TRUE(Comes("characterselection", 120));
}

// Of all that is chosen, the server hears what was seen, and nothing twice.
TEST_F(ShellTest, SomebodyNewIsMadeAndEnters) {
    // Race and sex are added into one number, 4 + 0x1000 = 0x1004, and the same sum is checked in
    // what the server gets. The woman of the same race is 0x2004.
    constexpr uint32_t QuesselMan = 4 + 0x1000, Beard = 0x10, Hair = 0x20;
    std::vector<gmCharGenResult> asked;
    // The server asks this for a newcomer. "Nemo" is refused here, while "Anna" passes and fails
    // because the shelf has her already; both are counted in asked.
    shelf->judge = [&](const gmCharGenResult& choices, standin::Character&) {
        asked.push_back(choices);
        return choices.name != u"Nemo";
    };
    Begin();
    DIDNameService names;  // by which scripts find their data
    ASSERT_TRUE(names.Read(PString::Concat(SAMPLE_DATA "/", DIDNameService::FileName)));
    // The scripts start after the names have been read, as they look their data up by them.
    ASSERT_TRUE(GameScriptHost::Restart());
    Press("CreateButton");
    ASSERT_TRUE(Comes("avatarselection"));
    EXPECT_EQ(screens->GetScreenContext().newcomers.size(), 6u);
    constexpr uint32_t FromManToWoman = 0x1000;
    // The woman comes first and is left again by BackButton. With the man the loop breaks off and
    // stays on his screen, where the sliders are moved next.
    for (const uint32_t each : {QuesselMan + FromManToWoman, QuesselMan}) {
        screens->GetScreenContext().selectedNewcomer = each;
        screens->RequestScreen(UIName("avatarmodification"));
        ASSERT_TRUE(Comes("avatarmodification"));
        EXPECT_EQ(Find("HeadDetailField").IsVisible(), each == QuesselMan) << "women have no beard";
        if (each == QuesselMan) break;
        Press("BackButton");
        ASSERT_TRUE(Comes("avatarselection"));
    }
    const auto escape = [] {
        UIManager::Get()->OnActionPress(action::CANCEL, 1);
        UIManager::Get()->OnActionRelease(action::CANCEL);
    };
    // The position is set before the message, so that whoever hears of it finds the new value.
    const auto slide = [](const char* slider, float position) {
        Find(slider).SetFloatProperty(UIName("x_position"), position);
        Find(slider).SendMessage(UIName("new_position"));
    };
    slide("HeadDetailSlider", 1);
    slide("HeadFrillSlider", 0.4f);
    // Leaves for the other newcomers and comes back to the same one. The positions of the sliders
    // must outlast this, as the last request shows.
    escape();  // for another look at the others
    ASSERT_TRUE(Comes("avatarselection"));
    screens->RequestScreen(UIName("avatarmodification"));
    ASSERT_TRUE(Comes("avatarmodification"));

    const auto enterAs = [](const char16_t* name) {
        Find("NameEntry").AsText()->SetTextString(name);
        Press("EnterButton");
    };
    Press("NextButton");
    Find("NameEntry").AsText()->SetTextString(u"Dor");
    // Going back removes the entry field, but the name typed so far is kept and stands there again
    // after NextButton.
    escape();
    ASSERT_TRUE(Comes("avatarmodification"));
    EXPECT_FALSE(UIManager::Get()->FindElement(UIName("NameEntry")));
    Press("NextButton");
    EXPECT_EQ(TextOf("NameEntry"), "Dor");
    // A name of blanks is refused without asking the server, which is why only two requests are
    // counted below.
    enterAs(u"  ");
    EXPECT_EQ(TextOf("GenerationConfirmationErrorMsg"), "Nobody can play without a name.");
    for (const auto& [name, answer] :
         {std::pair(u"Anna", "Somebody has that name already."), std::pair(u"Nemo", "Nobody may be called that.")}) {
        enterAs(name);
        EXPECT_TRUE(IsGhosted("EnterButton"));
        // Neither this second press nor the escape may do anything while an answer is due: a press
        // that got through would add a request, and an escape would take away the field that shows
        // the answer.
        Press("EnterButton");  // the server is still thinking
        escape();
        ASSERT_TRUE(Until([&] { return router.Pump(), !IsGhosted("EnterButton"); }));
        EXPECT_EQ(TextOf("GenerationConfirmationErrorMsg"), answer);
    }
    EXPECT_EQ(asked.size(), 2u);
    enterAs(u" Dora ");
    // Told by hand, this answer is not the last word: the text changes, but the client goes on
    // waiting for the server's own.
    constexpr uint32_t Pending = 2;
    events.Fire(game_event::CharacterAdded, Pending, CharacterEntry(), 0u);
    EXPECT_EQ(TextOf("GenerationConfirmationErrorMsg"), "The server still works on it.");
    ASSERT_TRUE(Comes("play")) << "once it has done so";
    ASSERT_EQ(asked.size(), 3u);
    // The blanks around the name are gone before it is sent.
    EXPECT_EQ(asked.back().name, u"Dora");
    EXPECT_EQ(asked.back().race + asked.back().sex, QuesselMan);
    // The positions set before leaving the screen twice, 1 for the beard and 0.4 for the hair, are
    // what the server gets.
    EXPECT_EQ(asked.back().GetFloat(Beard), 1);
    EXPECT_FLOAT_EQ(asked.back().GetFloat(Hair), 0.4f);
    EXPECT_THAT(told, Contains("makes Dora"));
    // The names by which the scripts find their data are local to this test, so the scripts have
    // to end before it does.
    ScriptHost::Destroy();
}

}  // namespace
