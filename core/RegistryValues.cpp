/*
 * Reads and deletes single values through the platform's registry calls. The text and number
 * readers both go through RegistryReadValueSized, which fetches the whole value first and copies
 * it only if it fits the caller's room.
 */
#include "core/RegistryValues.h"

#include <cstring>

#include "platform/Error.h"

bool RegistryReadValue(const PString& keyPath, const PString& name, std::span<char> buffer, platform::Hive hive) {
    if (buffer.empty()) return platform::Fail(platform::Error::MoreData);
    // One byte is held back for the zero: a buffer of 10 takes at most 9 bytes of text.
    uint32_t size = static_cast<uint32_t>(buffer.size() - 1);
    if (!RegistryReadValueSized(keyPath, name, buffer.data(), size, hive)) return false;
    buffer[size] = '\0';
    return true;
}

bool RegistryReadDword(const PString& keyPath, const PString& name, uint32_t& out, platform::Hive hive) {
    uint32_t number = 0, size = sizeof(number);
    // A value shorter than four bytes would also fit, so the size it reports must match exactly;
    // on failure `out` stays untouched.
    if (!RegistryReadValueSized(keyPath, name, &number, size, hive) || size != sizeof(number)) return false;
    out = number;
    return true;
}

bool RegistryReadValueSized(const PString& keyPath, const PString& name, void* buffer, uint32_t& size,
                            platform::Hive hive) {
    platform::RegistryValue value;
    if (!platform::ReadRegistry(hive, keyPath.AsView(), name.AsView(), value)) return false;
    // Checked before the copy, so a value that is too large changes neither `buffer` nor `size`.
    if (value.bytes.size() > size) return platform::Fail(platform::Error::MoreData);
    std::memcpy(buffer, value.bytes.data(), value.bytes.size());
    size = static_cast<uint32_t>(value.bytes.size());
    return true;
}

bool RegistryDeleteValue(const PString& keyPath, const PString& name, platform::Hive hive) {
    return platform::DeleteRegistryValue(hive, keyPath.AsView(), name.AsView());
}
