#pragma once

// Whom a message is for: an endpoint in this process, or a service on the other side of a connection.

#include <compare>
#include <cstdint>

namespace online {

struct TargetId {
    static constexpr uint32_t Local = 6, Remote = 7;  // kinds

    uint32_t low = 0;
    uint32_t high = 0;  // the kind in the top byte

    static constexpr TargetId Endpoint(uint32_t number) { return {number, Local << 24}; }
    static constexpr TargetId Service(uint32_t instance, uint8_t service = 0) {
        return {instance, Remote << 24 | uint32_t{service} << 16};
    }
    static constexpr TargetId Of(uint64_t word) {
        return {static_cast<uint32_t>(word), static_cast<uint32_t>(word >> 32)};
    }
    constexpr uint64_t Word() const { return uint64_t{high} << 32 | low; }

    constexpr uint32_t Kind() const { return high >> 24; }
    constexpr bool IsNull() const { return low == 0 && high == 0; }
    // As endpoints register: what stands beside their kind does not count.
    constexpr TargetId Normalized() const { return Kind() == Local ? TargetId{low, high & 0xFF00FFFF} : *this; }
    constexpr auto operator<=>(const TargetId&) const = default;
};

// The server that we are connected with, whichever it is, and its service for requests.
constexpr uint16_t AnyServer = 0xFFF8, CurrentServer = 0xFFFA;
constexpr TargetId RequestService = TargetId::Service(CurrentServer);
// Messages to it handle themselves.
constexpr TargetId Loopback = TargetId::Endpoint(5);

}  // namespace online
