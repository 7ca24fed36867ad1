/*
 * Fills an identifier with random bytes, marks it as a random (version 4) UUID, and writes it as
 * text.
 */
#include "online/crypto/Uuid.h"

#include "platform/RandomBytes.h"

namespace online {

bool Uuid::Create(Uuid& out) {
    constexpr uint16_t RandomKind = 0x4000;
    constexpr uint8_t UsualVariant = 0x80;
    if (!platform::RandomBytes(std::as_writable_bytes(std::span(&out, 1)))) return false;
    // Only the top four bits give way: 0xABCD becomes 0x4BCD. Below, the top two do: 0xFF becomes
    // 0xBF.
    out.third = static_cast<uint16_t>((out.third & 0x0FFF) | RandomKind);
    out.rest[0] = static_cast<uint8_t>((out.rest[0] & 0x3F) | UsualVariant);
    return true;
}

PSString Uuid::ToText() const {
    return PSString::Format("%08X-%04hX-%04hX-%02X%02X-%02X%02X%02X%02X%02X%02X", first, second, third, rest[0],
                            rest[1], rest[2], rest[3], rest[4], rest[5], rest[6], rest[7]);
}

}  // namespace online
