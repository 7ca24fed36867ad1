#pragma once

// The player stands on the sample's green, with all his panels (tools/show/app/PlayStage.h). For the tests of any room
// of panels:
//
//     house_test(journal USES playstage)
//     add_dependencies(journal_tests sample_data)

#include <gmock/gmock.h>
#include <type_traits>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/Player.h"
#include "client/ui/elements/UIText.h"
#include "platform/File.h"
#include "platform/Format.h"
#include "platform/Process.h"
#include "platform/Require.h"
#include "tools/show/app/PlayStage.h"

class PlayTest : public testing::Test, protected PlayStage {
protected:
    void SetUp() override {
        platform::WriteEnvironment("PROJECT_DAT", SAMPLE_DATA);
        constexpr uint32_t Plainest = 1;  // for the land is not what these tests look at
        ASSERT_TRUE(Open({1024, 768}, language::English, Plainest));
        ASSERT_TRUE(Enter());
        ASSERT_TRUE(PlayerWeenie());
    }

    // What a server says, as sample/messages has it.
    void SayText(const std::string& messages) {
        const std::string file =
            platform::Format("%s/said-%u.txt", platform::TemporaryFolder().c_str(), platform::CurrentProcessId());
        ASSERT_TRUE(platform::WriteWholeFile(file, messages));
        EXPECT_TRUE(Say(file.c_str()));
        (void)platform::DeleteFile(file);
    }

    // What happened to the player, as his script tells it.
    template <class... Arguments>
    static void TellPlayer(const GameEvent<WeenieObject&, Arguments...>& event,
                           std::type_identity_t<Arguments>... told) {
        PlayerWeenie()->Events().Fire(event, *PlayerWeenie(), told...);
    }

    // The oldest element of that name.
    static UIElement& Find(const char* element) {
        UIElement* const found = UIManager::Get()->FindElement(UIName(element));
        platform::Require(found, element);
        return *found;
    }
    static bool IsSeen(const char* element) {
        const UIElement* const found = UIManager::Get()->FindElement(UIName(element));
        return found && found->IsVisibleInTree();
    }
    static void PressButton(const char* button) {
        UIManager::Get()->SendElementMessage(UIName(button), &Find(button), UIName("mouse_release_on"), 0);
    }
    static std::string TextOf(const char* element) { return Find(element).AsText()->GetText().ToNarrow().Text(); }
};
