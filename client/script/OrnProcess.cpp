#include "client/script/OrnProcess.h"

#include "client/script/OrnInterpreter.h"
#include "core/GameClock.h"

OrnProcess::OrnProcess(OrnInterpreter& owner, OrnHandle ofObject)
    : machine(owner), object(ofObject), createdAt(GameClock::GameTime()) {
    machine.Processes().Register(*this);
}

OrnProcess::~OrnProcess() {
    for (const auto& node : contexts) {
        if (machine.IsRunning(*node.value)) {
            // Whoever runs it releases it.
            node.value->process = nullptr;
            node.value->isAbandoned = true;
        } else {
            machine.GiveBack(node.value);
        }
    }
    machine.Processes().Unregister(*this);
}

std::unique_ptr<OrnProcess> OrnProcess::Create(OrnInterpreter& machine, int32_t classIndex, ScriptedGameObject* owner,
                                               bool initialise) {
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

OrnContext* OrnProcess::AcquireContext() {
    if (++lastId == 0) lastId = 1;
    if (contexts.Contains(lastId)) return nullptr;
    OrnContext* const context = machine.TakeContext();
    context->Init(lastId, this);
    contexts.Insert(lastId, context);
    return context;
}

void OrnProcess::RemoveContext(OrnContext* context) {
    contexts.Erase(context->id);
    machine.GiveBack(context);
}

void OrnProcess::Renumber(OrnContext& context) {
    contexts.Erase(context.id);
    while (++lastId == 0 || contexts.Contains(lastId)) {
    }
    context.id = lastId;
    contexts.Insert(lastId, &context);
}

std::weak_ptr<OrnProcess> OrnProcess::Remember() {
    if (!self) self.reset(this, [](OrnProcess*) {});
    return self;
}

OrnContext* OrnProcess::FindContext(uint32_t id) const {
    OrnContext* const* const found = contexts.Find(id);
    return found ? *found : nullptr;
}

int32_t OrnProcess::ObjectClass() const {
    return machine.Objects().GetObject(object);
}
