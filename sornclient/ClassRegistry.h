#pragma once

// Makes objects by the ids of their classes, as those travel. It knows the classes of all MessageKinds from the
// beginning, and has room for more, and for the services that answer messages. There is one for the process.

#include <unordered_map>

#include "online/Counted.h"
#include "online/IObject.h"

namespace online {

class IClassFactory : public IObject {
public:
    static constexpr InterfaceId Id{0x4A28B2A4, 0xB129, 0x4853, {0x97, 0xB8, 0x13, 0xDB, 0x47, 0x9F, 0x76, 0x2C}};
    static constexpr Result NoAggregation = 0x80040110;

    // A new object as one of its interfaces. It cannot be made a part of an `outer` one.
    virtual Result CreateInstance(IObject* outer, const InterfaceId& id, void** out) = 0;

protected:
    ~IClassFactory() = default;
};

class ClassRegistry {
public:
    static constexpr Result NotRegistered = 0x80040154;

    ClassRegistry();

    // The latest factory, or service, for an id holds. `previous` gets the one before.
    Result RegisterFactory(const InterfaceId& classId, Ref<IObject> factory, Ref<IObject>* previous = nullptr);
    Result GetFactory(const InterfaceId& classId, Ref<IObject>& out) const;
    Result QueryFactory(const InterfaceId& classId, const InterfaceId& id, void** out) const;
    Result CreateInstance(const InterfaceId& classId, IObject* outer, const InterfaceId& id, void** out) const;

private:
    struct Hash {
        size_t operator()(const InterfaceId& id) const { return id.first; }
    };
    std::unordered_map<InterfaceId, Ref<IObject>, Hash> factories;
};

ClassRegistry& GetClassRegistry();

}  // namespace online
