#pragma once

// The root of the interfaces that libraries and their hosts show each other. An object goes with its last reference.

#include <array>
#include <cstdint>

#include "online/Result.h"

namespace online {

struct InterfaceId {
    uint32_t first = 0;
    uint16_t second = 0;
    uint16_t third = 0;
    std::array<uint8_t, 8> rest{};

    bool operator==(const InterfaceId&) const = default;
};

class IObject {
public:
    static constexpr InterfaceId Id{0, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};

    // The object as another of its interfaces, with a reference. NoInterface when it has none such; `out` then holds
    // nothing of use.
    virtual Result QueryInterface(const InterfaceId& id, void** out) = 0;
    // Both answer the new number of references.
    virtual uint32_t AddRef() = 0;
    virtual uint32_t Release() = 0;

protected:
    ~IObject() = default;
};

}  // namespace online
