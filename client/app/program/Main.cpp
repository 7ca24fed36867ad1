/*
 * Hands the arguments to RunProgram as one text and returns its result.
 */
#include "client/app/Program.h"
#include "platform/Process.h"

int main(int count, char** arguments) {
    return RunProgram(platform::CommandLineText(count, arguments).c_str());
}
