#pragma once

// The game's two servers: the one that keeps the characters, and behind it the one that runs the world.

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "client/qualities/appearance/CharacterSet.h"
#include "standin/Service.h"
#include "standin/game/ThingBook.h"
#include "standin/udp/BadLine.h"

namespace standin {

struct WorldText {
    std::string rules;                      // a program of scripts
    const ThingBook* things = nullptr;      // which must live as long; without them there is no world
    CharacterSet characters;                // whom a new account begins with
    std::string shelf = ".run/characters";  // the folder where they are kept
    std::optional<BadLine::Faults> line;
    std::function<bool(const std::string& listener, const std::string& speaker)> ignores;  // as GameServer has it
    std::function<void(const std::string& account)> hasLeftWorld;                          // and this
};
std::unique_ptr<Service> MakeGameService(uint16_t port, const WorldText& world = {});

}  // namespace standin
