#pragma once

// The base of objects that show one interface: they count their references, and go with the last one.

#include "online/Counted.h"
#include "online/IObject.h"

namespace online {

// Whatever these libraries make answers to this.
inline constexpr InterfaceId AnyObjectId{0xDEADBEEF, 0x0000, 0x0000, {0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0xAB, 0xCD}};

template <class Interface>
class InterfaceObject : public Interface, public SharedHeapObject {
public:
    InterfaceObject() = default;
    InterfaceObject(const InterfaceObject&) = delete;
    InterfaceObject& operator=(const InterfaceObject&) = delete;

    // Clears `out` when it has no such interface.
    Result QueryInterface(const InterfaceId& id, void** out) final {
        if (!out) return NullPointer;
        *out = nullptr;
        if (id != IObject::Id && id != AnyObjectId && !HasInterface(id)) return NoInterface;
        AddRef();
        *out = static_cast<Interface*>(this);
        return Ok;
    }
    uint32_t AddRef() final {
        references.Add();
        return static_cast<uint32_t>(references.Owners());
    }
    uint32_t Release() final {
        const int32_t left = references.Release();
        if (left == 0) {
            references.Add();  // whoever hears of the end may take a reference once more, and give it back
            delete this;
        }
        return static_cast<uint32_t>(left);
    }

protected:
    virtual ~InterfaceObject() = default;
    // All ids stand for the same table of operations.
    virtual bool HasInterface(const InterfaceId& id) const { return id == Interface::Id; }

private:
    platform::SharedCount references{1};
};

// The object as another of its interfaces. Null when it has none such, or when there is no object.
template <class Interface>
Ref<Interface> QueryFor(IObject* object) {
    void* found = nullptr;
    if (!object || Failed(object->QueryInterface(Interface::Id, &found))) return {};
    return Ref(static_cast<Interface*>(found));
}

}  // namespace online
