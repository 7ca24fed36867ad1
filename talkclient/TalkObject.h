#pragma once

// What the library's objects have in common: they show one interface, count their references, and go with the last one.

#include "online/Counted.h"
#include "talkclient/ITalkClient.h"

namespace online {

template <class Interface>
class TalkObject : public SharedHeapObject, public Interface {
public:
    TalkObject() = default;
    TalkObject(const TalkObject&) = delete;
    TalkObject& operator=(const TalkObject&) = delete;

    // Clears `out` when it has no such interface.
    Result QueryInterface(const InterfaceId& id, void** out) override {
        if (!out) return NullPointer;
        *out = nullptr;
        if (id != IObject::Id && id != Interface::Id) return NoInterface;
        AddRef();
        *out = static_cast<Interface*>(this);
        return Ok;
    }
    uint32_t AddRef() override {
        references.Add();
        return static_cast<uint32_t>(references.Owners());
    }
    uint32_t Release() override {
        const int32_t left = references.Release();
        if (left == 0) {
            references.Add();  // whoever hears of the end may take a reference once more, and give it back
            delete this;
        }
        return static_cast<uint32_t>(left);
    }

protected:
    virtual ~TalkObject() = default;

private:
    platform::SharedCount references{1};
};

}  // namespace online
