/*
 * Turns class ids into objects through one map from id to registered object. The constructor fills
 * it from MessageKinds, with a factory for each of a kind's two bodies and one for the message
 * that holds them. CreateInstance looks up the entry, asks it for IClassFactory and lets it build.
 * QueryFactory stops a step earlier and hands out the registered object itself, which is how a
 * LoginMessage finds its service.
 */
#include "sornclient/ClassRegistry.h"

#include "sornclient/LoginMessage.h"

namespace online {

namespace {

// Makes objects of one kind of its table.
template <class Made, class Kind>
class Factory final : public InterfaceObject<IClassFactory> {
public:
    // Kept by reference, so the kind must outlive the factory; the rows of MessageKinds do.
    explicit Factory(const Kind& madeKind) : kind(madeKind) {}

    Result CreateInstance(IObject* outer, const InterfaceId& id, void** out) override {
        if (outer) return NoAggregation;
        if (!out) return NullPointer;
        *out = nullptr;
        const Ref made(new Made(kind));
        return made ? made->QueryInterface(id, out) : OutOfMemory;
    }

private:
    const Kind& kind;
};

}  // namespace

ClassRegistry::ClassRegistry() {
    for (const MessageKind& each : MessageKinds) {
        for (const BodyKind* const body : {&each.request, &each.response})
            RegisterFactory(body->classId, Ref<IObject>(new Factory<MessageBody, BodyKind>(*body)));
        RegisterFactory(each.classId, Ref<IObject>(new Factory<LoginMessage, MessageKind>(each)));
    }
}

Result ClassRegistry::RegisterFactory(const InterfaceId& classId, Ref<IObject> factory, Ref<IObject>* previous) {
    if (!factory) return Failure;
    // After the swap `factory` holds what stood there before, or null for a new id, because
    // operator[] first makes an empty entry.
    std::swap(factories[classId], factory);
    if (previous) *previous = std::move(factory);
    return Ok;
}

Result ClassRegistry::GetFactory(const InterfaceId& classId, Ref<IObject>& out) const {
    const auto found = factories.find(classId);
    if (found == factories.end()) return NotRegistered;
    out = found->second;
    return Ok;
}

Result ClassRegistry::QueryFactory(const InterfaceId& classId, const InterfaceId& id, void** out) const {
    Ref<IObject> factory;
    const Result result = GetFactory(classId, factory);
    return Failed(result) ? result : factory->QueryInterface(id, out);
}

Result ClassRegistry::CreateInstance(const InterfaceId& classId, IObject* outer, const InterfaceId& id,
                                     void** out) const {
    Ref<IObject> registered;
    if (const Result result = GetFactory(classId, registered); Failed(result)) return result;
    const Ref factory = QueryFor<IClassFactory>(registered.Get());
    // Services stand in the same map; one that is no factory ends here with NoInterface.
    return factory ? factory->CreateInstance(outer, id, out) : NoInterface;
}

// Never torn down: objects may come to their end after everything else.
ClassRegistry& GetClassRegistry() {
    static ClassRegistry& registry = *new ClassRegistry;
    return registry;
}

}  // namespace online
