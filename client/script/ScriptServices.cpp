#include "client/script/ScriptServices.h"

bool ScriptServices::ReadCommand(PString& line) {
    constexpr int LongestLine = 512;
    char text[LongestLine];
    if (!std::fgets(text, LongestLine, stdin)) return false;
    line = text;
    return true;
}

void ScriptServices::Reply(const PString& text) {
    std::fputs(text.Text(), stdout);
    std::fflush(stdout);
}
