#pragma once

// What elements of several panels have alike: messages, states and properties.

#include "client/ui/layout/UIName.h"

constexpr uint32_t Released = UIName("mouse_release_on"), KeyInput = UIName("key_input"),
                   CharacterInput = UIName("character_input"), Deactivated = UIName("deactivated");
constexpr uint32_t SelectedState = UIName("selected"), PendingState = UIName("pending");
constexpr uint32_t Editable = UIName("editable");
