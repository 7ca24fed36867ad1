/*
 * Writes a line to the thread's error reporter for an action that listeners are told, giving its
 * input, number, name and value.
 */
#include "client/input/ActionLog.h"

#include "client/data/DataErrorReporter.h"
#include "client/data/EnumNames.h"
#include "client/input/InputActions.h"
#include "client/input/InputCodes.h"
#include "core/ids/Enumerations.h"
#include "platform/File.h"

std::unique_ptr<ActionLog> ActionLog::MakeIfWanted() {
    std::string wanted;
    return platform::ReadEnvironment("INPUT_LOG", wanted) && wanted == "1" ? std::make_unique<ActionLog>() : nullptr;
}

void ActionLog::OnInput(uint32_t action, float value, uint32_t, uint32_t inputCode, uint32_t) {
    // Cursor actions come whenever the mouse moves and would bury the lines about keys.
    if (input_action::IsOfCursor(action)) return;
    PString name, line;
    EnumValueToName(enumeration::Actions, action, name);
    line.Format("input: %s: action 0x%08X %s %g\n", InputNameByCode(inputCode), action, name, value);
    if (DataErrorReporter* const reporter = GetThreadReporter()) reporter->Log(line);
}
