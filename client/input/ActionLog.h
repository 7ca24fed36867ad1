#pragma once

// Writes down what the player's keys do, for whoever makes key maps: started with INPUT_LOG=1 in its environment, the
// client logs a line for each action.

#include <memory>

#include "client/input/InputListener.h"

class ActionLog final : public InputListener {
public:
    // Null unless the environment asks for it.
    static std::unique_ptr<ActionLog> MakeIfWanted();

    void OnInput(uint32_t action, float value, uint32_t time, uint32_t inputCode, uint32_t device) override;
};
