// What the people of the land ask of a player who may be away.

#include "client/app/ScreenQuestions.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/UITexts.h"
#include "tests/client/gameui/play/PlayTest.h"

namespace {

using QuestionsTest = PlayTest;

// ShowQuestion returns a number for the open question, so the test can tell questions apart. The
// same text with the same name gets the number it already has, and another name gets another.
TEST_F(QuestionsTest, WhoIsAskedTheSameAgainReadsItOnce) {
    ScreenQuestions questions(Screens());
    const auto ask = [&](const char16_t* who) {
        StringInfo text = InterfaceText("ID_Chat_FirstSteps");
        text.SetVariableLiteral(StringHash("forward"), who);
        return questions.ShowQuestion(text);
    };
    const uint32_t first = ask(u"Bo");
    EXPECT_EQ(ask(u"Bo"), first);
    EXPECT_NE(ask(u"Eva"), first) << "somebody else asks";
    PressButton("YesButton");
    EXPECT_FALSE(questions.IsOpen(first));
    // The button answered Bo's question although Eva asked later. His is closed, so the same words
    // now count as new.
    EXPECT_NE(ask(u"Bo"), first) << "he has answered";
}

}  // namespace
