#pragma once

// Brings what scripts ask the player to him, over whatever screen he sees.

#include <vector>

#include "client/glue/game/GameServices.h"

class UIScreenManager;

class ScreenQuestions final : public Questions {
public:
    explicit ScreenQuestions(UIScreenManager& screenManager);
    ~ScreenQuestions() override;

    uint32_t ShowQuestion(const StringInfo& text) override;
    bool IsOpen(uint32_t popup) const override;

private:
    struct Asked {
        StringInfo text;
        uint32_t popup;
    };

    UIScreenManager& screens;
    std::vector<Asked> open;
};
