#pragma once

// Who made the game: texts that scroll over a show of pictures, with music, until they have passed or a key is pressed.
//
// The layout names everything as properties of its two fields: "stringtable" with ID_Credits1 and so on, "ID_Picture0",
// and "ID_Sound0". Pictures lie at "x_0" and "y_0" and so on, each list from the beginning again when it has ended.

#include "client/ui/UIScreen.h"

class CreditsScreen final : public UIScreen {
public:
    explicit CreditsScreen(UIScreenManager& screens);

private:
    void OnMessage(uint32_t message, uintptr_t data) override;
    uint32_t AppendTexts();
    void ReadPictures();
    void ShowNextPicture();
    void PlayNextSound();
    void Scroll();
    void Finish();

    UILink<> pictureField, textField, textArea;
    std::vector<DataID> pictures;
    std::vector<int32_t> lefts, tops;
    size_t shownPicture = 0;
    uint32_t nextSound = 0;
    double scrollSeconds = 0, endTime = 0;
};
