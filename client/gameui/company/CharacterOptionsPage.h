#pragma once

// How one character is played. His script has the values.

#include "client/gameui/company/OptionsPage.h"

class CharacterOptionsPage final : public OptionsPage {
public:
    explicit CharacterOptionsPage(UIController& parent);
    void Apply() override;

private:
    void Reload();
    void OnOptionsLoaded(WeenieObject&) override { Reload(); }
    void OnOptionSwitched(WeenieObject&) override { Reload(); }
    void OnShortcutRowsChanged(uint32_t rows) override;

    std::vector<OptionCheckbox*> boxes;  // as the table has them
    OptionSlider* range = nullptr;
    OptionDropDown* rows = nullptr;
};
