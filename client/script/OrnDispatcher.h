#pragma once

// The machine's loop: reads an instruction, does it, goes on to the next.

#include "client/script/OrnContext.h"

class OrnDispatcher {
public:
    // Answers the first result that is not Continue. A native function may run another context inside its own call.
    static OrnResult Execute(OrnContext& context);

private:
    static OrnResult Interpret(OrnContext& context);
};
