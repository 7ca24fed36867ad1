#pragma once

// Messages of the game that the client itself sends: what the player does before and after he is in the world. All
// answer false, with nothing sent, when no server is connected.

#include <vector>

#include "core/InstanceID.h"
#include "core/PackObj.h"

[[nodiscard]] bool GlueMessageSender(std::vector<uint8_t> data, uint16_t queueId);

[[nodiscard]] bool SendLeaveWorld(const InstanceID& player);
// With `secretly` it travels enciphered. The message can be kept in a file, see MessageDump.h.
[[nodiscard]] bool SendCreateCharacter(const PString& name, PackObj& character, bool secretly);
[[nodiscard]] bool SendDeleteCharacter(const PString& account, const InstanceID& character);
// From now on the game's messages begin anew.
[[nodiscard]] bool SendEnterWorld(const InstanceID& character, const PString& account);
[[nodiscard]] bool SendRestoreCharacter(const InstanceID& character, PackObj& name, const PString& account);
