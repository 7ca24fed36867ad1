/*
 * Ties one script object to the contexts in which native code calls it. The factories get a handle
 * from the object table and wrap it in a process, whose constructor registers it with the machine.
 * The destructor gives back idle contexts, leaves running ones to their runner, and unregisters
 * last.
 */
#include "client/script/OrnProcess.h"

#include <algorithm>

#include "client/script/OrnInterpreter.h"

OrnProcess::OrnProcess(OrnInterpreter& owner, OrnHandle ofObject) : machine(owner), object(ofObject) {
    machine.Processes().Register(*this);
}

OrnProcess::~OrnProcess() {
    for (OrnContext* const context : contexts) {
        if (machine.IsRunning(*context)) {
            // Whoever runs it releases it.
            context->process = nullptr;
            context->isAbandoned = true;
        } else {
            machine.GiveBack(context);
        }
    }
    machine.Processes().Unregister(*this);
}

std::unique_ptr<OrnProcess> OrnProcess::Create(OrnInterpreter& machine, int32_t classIndex, ScriptedGameObject* owner,
                                               bool initialise) {
    // Nothing may be stored between getting this handle and registering the process, which makes
    // the object a root: a collection in between could take it for dead.
    const OrnHandle object = machine.Objects().CreateScriptObject(classIndex, owner, initialise, true);
    return object == NullHandle ? nullptr : std::make_unique<OrnProcess>(machine, object);
}

std::unique_ptr<OrnProcess> OrnProcess::CreateFromStored(OrnInterpreter& machine, uint32_t dataId,
                                                         ScriptedGameObject* owner) {
    bool isStored = false;
    const OrnHandle object = machine.Objects().LoadInstance(dataId, owner, isStored);
    return object == NullHandle ? nullptr : std::make_unique<OrnProcess>(machine, object);
}

std::unique_ptr<OrnProcess> OrnProcess::ForClassName(OrnInterpreter& machine, const PString& name) {
    const OrnHandle object = machine.ClassInstanceHandle(name);
    return object == NullHandle ? nullptr : std::make_unique<OrnProcess>(machine, object);
}

std::weak_ptr<OrnProcess> OrnProcess::Remember() {
    // The deleter is empty because the process is owned elsewhere. The weak pointers expire when
    // self is reset or destroyed with the process.
    if (!self) self.reset(this, [](OrnProcess*) {});
    return self;
}

OrnContext* OrnProcess::FindContext(uint32_t id) const {
    const auto found = std::ranges::find(contexts, id, &OrnContext::id);
    return found == contexts.end() ? nullptr : *found;
}

int32_t OrnProcess::ObjectClass() const {
    return machine.Objects().GetObject(object);
}
