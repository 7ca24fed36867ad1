#include "client/ui/UIManager.h"

#include "client/input/DirectInputManager.h"

// What the player does now shows in the picture of this frame.
void UIManager::Update() {
    if (DirectInputManager* input = GetInputManager()) input->Poll();
}
