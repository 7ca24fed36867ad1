#pragma once

// The server from which data come while the game runs, as the database sees it. Who connects to it hands it in.

#include <cstdint>
#include <span>
#include <vector>

class DataServer {
public:
    virtual ~DataServer() = default;

    virtual bool IsConnected() const = 0;
    // False when it is not connected.
    [[nodiscard]] virtual bool Send(std::vector<uint8_t> message) = 0;
    // The next message that came, which stays until the one after it is taken. False when there is none.
    virtual bool TakeNext(std::span<const uint8_t>& message) = 0;
};
