/*
 * Puts a question to the user through the crash reporter's program, with its texts in UTF-8, and
 * turns the answer into a button's index.
 */
#include "online/report/SuperGenericDlg.h"

#include "online/Debug.h"
#include "platform/CodePage.h"
#include "platform/Question.h"

namespace online {

int ShowSuperGenericDlg(const SuperGenericDlgParams& params) {
    const auto toUtf8 = [](const PSString& text) { return platform::ToUtf8(ToWide(text)); };
    platform::Question question{.title = toUtf8(params.title), .text = toUtf8(params.text), .timeout = params.timeout};
    for (const PSString& each : params.buttons)
        question.buttons.push_back(toUtf8(each));
    const int answer = platform::Ask(Debug::Reporter, question);
    // FirstButton + 1 gives 1, the second of params.buttons; answers below FirstButton name no
    // button.
    return answer >= platform::FirstButton ? answer - platform::FirstButton : -1;
}

}  // namespace online
