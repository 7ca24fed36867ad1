// Texts of the sample that stand in places of one size, in each of its languages: each has room there.

#include "client/input/DirectInputManager.h"
#include "client/input/InputCodes.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIListBox.h"
#include "client/ui/elements/UIMenu.h"
#include "tests/client/gameui/play/PlayTest.h"

namespace {

class TextsTest : public PlayTest, public testing::WithParamInterface<uint32_t> {
protected:
    // This does not call PlayTest's SetUp, which would open the game in English whatever the
    // parameter says.
    void SetUp() override {
        platform::WriteEnvironment("PROJECT_DAT", SAMPLE_DATA);
        constexpr uint32_t Plainest = 1;
        ASSERT_TRUE(Open({1024, 768}, GetParam(), Plainest));
        ASSERT_TRUE(Enter());
    }
    static void ExpectFits(UIElement& paper, const wpstring& text) {
        // Measures the text by its width, so it suits places that hold a single line.
        EXPECT_LE(paper.MeasureText(LiteralText(text)).width, paper.GetWidth()) << text.ToNarrow().Text();
    }
    static void CheckTitle(const char* element) { ExpectFits(Find(element), Find(element).AsText()->GetText()); }
    // What is written below an element, and all choices where the chosen one is shown.
    static void Check(UIElement& element) {
        UIText* const words = element.AsText();
        if (words && element.IsVisibleInTree()) {
            // Text that is too long shows in its height here. Hidden elements are left out, so
            // whatever is to be checked must be opened first.
            EXPECT_LE(words->GetContentSize().height, words->GetHeight()) << words->GetText().ToNarrow().Text();
        }
        if (auto* const menu = dynamic_cast<UIMenu*>(&element)) {
            // The place of the chosen one goes by either of two names. Each choice is measured
            // against it, not just the current one; a menu with neither name is passed over.
            UIElement* shown = menu->FindDescendantById(UIName("option_shown"));
            if (!shown) shown = menu->FindDescendantById(UIName("CallTypeSelection"));
            for (int32_t i = 0; shown && i < menu->GetItemCount(); i++)
                ExpectFits(*shown, menu->GetItem(i)->AsText()->GetText());
        }
        for (UIElement* const child : element.GetChildren())
            Check(*child);
    }
};

TEST_P(TextsTest, HaveRoom) {
    constexpr const char* LongestTale = "0x10066 [ function [ 0x007F0050 ] arguments [ said [ 201 ] 0x0501 ] ]";
    SayText(LongestTale);
    Pass(0.3);
    CheckTitle("RecipeLabel");
    UIElement& talk = Find("ChatLog");
    // A sign taken from another font would make the line higher, so both lines must measure the
    // same. German quotes, the dash and the dots are what a plain font may lack.
    EXPECT_EQ(talk.MeasureText(LiteralText(u"\u201EMind the cork \u2013 and the hermit \u2026\u201C")).height,
              talk.MeasureText(LiteralText(u"Mind the cork")).height)
        << "another font has its quotes";

    Strike(action::SOCIAL);
    Pass(0.3);
    ExpectFits(Find("FellowshipNameText"), u"The Lamplighters of Lanthorp");

    Strike(action::OPTIONS);
    for (const auto& [tab, name] : {std::pair("ClientTab", "ClientList"), std::pair("CharacterTab", "CharacterList"),
                                    std::pair("ChatTab", "ChatOptionsList")}) {
        Find(tab).SetState(ui_state::Open);
        RunFrame();
        UIListBox& list = *Find(name).AsListBox();
        // The sections are opened by their headers, because Check passes over texts that are not
        // visible. The frame after the loop comes before anything is measured.
        for (int32_t i = 0; i < list.Count(); i++) {
            UIElement* const header = list.GetItem(i)->FindDescendantById(UIName("TreeHeader"));
            UIManager::Get()->SendElementMessage(header->GetId(), header, ui_message::MouseReleaseOn, 0);
        }
        RunFrame();
        Check(list);
    }
    Find("AssistanceTab").SetState(ui_state::Open);
    RunFrame();
    Check(Find("AssistancePage"));

    Screens().RequestScreen(UIName("keyboard"));
    Pass(0.5);
    UIListBox& actions = *Find("list_box").AsListBox();
    // Only each third item is measured with its own text; item 1 lends its width to the names of
    // keys further down.
    for (int32_t i = 0; i < actions.Count(); i += 3)
        ExpectFits(*actions.GetItem(i), actions.GetItem(i)->AsText()->GetText());
    StringInfo keys = InterfaceText("ID_Keyboard_key_meta");
    keys.SetVariableStringInfo(StringHash("key2"), InterfaceText("DIKEYBOARD_LSHIFT"));
    // Each key is put into the text for two keys held together, with the left shift as the other.
    // Codes without a name are skipped, and so are the modifiers.
    for (uint32_t scanCode = 1; scanCode < 256; scanCode++) {
        const StringInfo key = InterfaceText(InputNameByCode(input_code::Key + scanCode).Text());
        const bool isModifier = DirectInputManager::IsModifierKey(input_code::Key + scanCode);
        if (!key.IsValid() || isModifier) continue;
        keys.SetVariableStringInfo(StringHash("key"), key);
        ExpectFits(*actions.GetItem(1), keys.ToString());
    }
}

// The last argument names the runs by language, so a failure reads HaveRoom/German and not
// HaveRoom/1.
INSTANTIATE_TEST_SUITE_P(In, TextsTest, testing::Values(language::English, language::German),
                         [](const auto& each) { return each.param == language::German ? "German" : "English"; });

}  // namespace
