#pragma once

// Messages of the game that the client itself sends. All answer false, with nothing sent, when no server is connected.

#include <vector>

#include "core/InstanceID.h"
#include "core/PackObj.h"

[[nodiscard]] bool GlueMessageSender(std::vector<uint8_t> data, uint16_t queueId);

// --- what the player does before and after he is in the world ---
[[nodiscard]] bool SendLeaveWorld(const InstanceID& player);
// With `secretly` it travels enciphered. The message can be kept in a file, see MessageDump.h.
[[nodiscard]] bool SendCreateCharacter(const PString& name, PackObj& character, bool secretly);
[[nodiscard]] bool SendDeleteCharacter(const PString& account, const InstanceID& character);
// From now on the game's messages begin anew.
[[nodiscard]] bool SendEnterWorld(const InstanceID& character, const PString& account);
[[nodiscard]] bool SendRestoreCharacter(const InstanceID& character, PackObj& name, const PString& account);

// --- what becomes of objects ---
// The object has to be told anew.
[[nodiscard]] bool SendObjectRequest(InstanceID object);
// Whom the player looks at; null for nobody.
[[nodiscard]] bool SendTarget(InstanceID target);
// How far he looks up, and to the side.
[[nodiscard]] bool SendLook(float pitch, float heading);
[[nodiscard]] bool SendMovement(PackObj& movement);
// The world is seen where the server has put him.
[[nodiscard]] bool SendSceneDrawn();
// To a function of the server's scripts: a block of bytes behind its length. With `secretly` it travels enciphered.
[[nodiscard]] bool SendToScript(uint32_t functionId, PackObj& bytes, bool secretly);
