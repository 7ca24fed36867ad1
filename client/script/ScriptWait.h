#pragma once

// Scripts that wait. A native function remembers the running script as a ScriptWait and answers Suspend; whoever has
// the answer gives it there, and the script goes on in a later pass of the frame, never inside a callback of the
// engine:
//
//     {91, "WaitForText", Native<[](OrnContext& context, const StringInfo& text, OrnLater<wpstring> into) {
//          ask(text, [wait = ScriptWait(context), into](const wpstring& answer) { wait.Answer(into, answer); });
//          return OrnResult::Suspend;
//      }>},
//
// A wait is answered once at most. Its script may end meanwhile, and so may the object that the script belongs to: the
// answer then finds nobody.

#include <functional>

#include "client/script/ScriptCall.h"

class ScriptWait {
public:
    ScriptWait() = default;
    // Who was asked before has no answer for it any more.
    explicit ScriptWait(OrnContext& running);

    // False when the script, or the object that it belongs to, has ended meanwhile.
    bool IsAwaited() const { return FindContext() != nullptr; }
    // The script that waits, or null.
    OrnContext* FindContext() const {
        const std::shared_ptr<OrnProcess> owner = process.lock();
        OrnContext* const found = owner ? owner->FindContext(context) : nullptr;
        return found && found->waits == wait ? found : nullptr;
    }
    // The script goes on when this game time has come. 0: at once.
    void Continue(double due = 0) const { Push(due, {}); }
    template <class T>
    void Answer(OrnLater<T> variable, const T& value) const {
        Push(0, [variable, value](OrnContext& context) { return variable.Set(context, value), true; });
    }
    // There will be no answer: the script ends here.
    void End() const {
        Push(0, [](OrnContext&) { return false; });
    }

private:
    // What is done first; false ends the script.
    using Preparation = std::function<bool(OrnContext&)>;
    void Push(double due, Preparation prepare) const;

    std::weak_ptr<OrnProcess> process;
    uint32_t context = 0, wait = 0;
};

// Calls a function of the process's object, without arguments, in a later pass of the frame. It may wait.
void PostFunctionCall(OrnProcess& process, uint32_t functionId);
