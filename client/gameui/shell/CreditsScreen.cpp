/*
 * Moves numbered texts up through a field by the clock, while pictures fade and sounds follow one
 * another. The constructor does the measuring: it appends the texts, lays them out, and gets from
 * their height the seconds that the whole way takes. After that each frame message drives picture,
 * sound and scroll in turn. The end of the way, a pressed action and a layout without the fields
 * all lead to the same finish, which asks for the characters.
 */
#include "client/gameui/shell/CreditsScreen.h"

#include <algorithm>

#include "client/gameui/shell/ShellNames.h"
#include "client/input/InputActionDispatcher.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/elements/UIText.h"
#include "core/GameClock.h"
#include "core/ids/Layouts.h"

namespace {

constexpr uint32_t Fading = UIName("fading"), TextArea = UIName("textarea"), Texts = UIName("stringtable"),
                   Duration = UIName("duration");

// "ID_Picture3"
UIName Numbered(const char* beginning, size_t number) {
    return UIName(std::string_view(beginning + std::to_string(number)));
}

// The other credits are for those who know which keys to hold.
bool WantsOther() {
    const InputActionDispatcher* const input = InputActionDispatcher::Get();
    return input && input->HasModifier2() && input->HasModifier4() && !input->HasModifier1();
}

}  // namespace

CreditsScreen::CreditsScreen(UIScreenManager& screens) : UIScreen(screens) {
    const bool isOther = WantsOther();
    pictureField = FindElement(layout::Credits, UIName(isOther ? "AltPictureField" : "PictureField"));
    textField = FindElement(layout::Credits, UIName(isOther ? "AltTextField" : "TextField"));
    if (textField) textArea = textField->FindDescendantById(textField->GetIdProperty(TextArea));
    // From here on it is over with the first key, and when there is nothing to read, at once.
    ListenToMessage(ui_notice::ActionPressed);
    // Asked for before the return below, so that a layout without the fields still ends on its
    // first frame. A text area that is no text ends there too, for scrollSeconds is still 0.
    ListenToMessage(ui_notice::Frame);
    if (!pictureField || !textArea || !textArea->AsText()) return;

    // One more than there are texts, so that the division below never meets a zero.
    const double lines = AppendTexts() + 1;
    textArea->MoveTo(0, textField->GetHeight());
    // The width must stand before the text is laid out, for its height depends on where the lines
    // break.
    textArea->SetSize(textField->GetWidth(), 0);
    (void)textArea->AsText()->LayOutText();
    textArea->SetSize(textField->GetWidth(), textArea->AsText()->GetContentSize().height);
    const double field = textField->GetHeight(), area = textArea->GetHeight();
    const double lineSeconds = static_cast<double>(textField->GetFloatProperty(Duration, 1));
    // The duration is the time in which one text of average height crosses the field. With a field
    // of 400, an area of 1900 and 19 lines, a text is 100 high and has a way of 500; the whole way
    // is 2300, so a duration of 10 gives 46 seconds.
    if (field > 0) scrollSeconds = (field + area) * lineSeconds / (field + area / lines);
    endTime = GameClock::GameTime() + scrollSeconds;

    ReadPictures();
    screens.GetScreenContext().PlayMusic(0);
    PlayNextSound();
    ShowNextPicture();
}

// The first number without a text ends the count: with 1, 2 and 4 in the table, two are appended.
uint32_t CreditsScreen::AppendTexts() {
    const DataID table = textField->GetDataIdProperty(Texts);
    for (uint32_t count = 0;; count++) {
        StringInfo text;
        text.SetRaw(StringHash(("ID_Credits" + std::to_string(count + 1)).c_str()), table);
        if (!text.IsValid()) return count;
        (void)textArea->AsText()->AppendText(text);
    }
}

void CreditsScreen::ReadPictures() {
    while (const DataID image = pictureField->GetDataIdProperty(Numbered("ID_Picture", pictures.size())))
        pictures.push_back(image);
    // A zero id ends the pictures, but 0 is a proper place, so here the property itself is asked
    // for. The two lists may differ in length from the pictures and from each other.
    for (const auto& [name, places] : {std::pair("x_", &lefts), std::pair("y_", &tops)}) {
        while (pictureField->HasProperty(UIPropertyTable::Kind::Int, Numbered(name, places->size())))
            places->push_back(pictureField->GetIntProperty(Numbered(name, places->size())));
    }
}

void CreditsScreen::OnMessage(uint32_t message, uintptr_t) {
    if (message != ui_notice::Frame || !pictureField || !textArea) return Finish();
    ShowNextPicture();
    PlayNextSound();
    Scroll();
}

void CreditsScreen::ShowNextPicture() {
    // Called each frame, but the next picture waits until the last one has left the fading state.
    if (pictures.empty() || pictureField->GetStateId() == Fading) return;
    shownPicture++;
    // Each list goes round by its own length: four pictures with two places use each place twice.
    // An empty list gives 0.
    const auto next = [this](const auto& all) { return all.empty() ? 0 : all[shownPicture % all.size()]; };
    const DataID id = next(pictures);
    const UIImage image(id);
    pictureField->MoveTo(next(lefts), next(tops));
    pictureField->SetSize(image.Width(), image.Height());
    pictureField->SetImage(id, image_mode::Copy);
    pictureField->SetState(Fading);
}

// One after the other, and then from the beginning.
void CreditsScreen::PlayNextSound() {
    ScreenContext& context = *GetScreenContext();
    if (!context.IsMusicOver()) return;
    DataID sound = pictureField->GetDataIdProperty(Numbered("ID_Sound", nextSound));
    // With sounds 0 and 1, number 2 is not found, and the count goes back to 0.
    if (!sound && nextSound) sound = pictureField->GetDataIdProperty(Numbered("ID_Sound", nextSound = 0));
    if (!sound) return;
    context.PlayMusic(sound);
    nextSound++;
}

// From just below the field to just above it.
void CreditsScreen::Scroll() {
    // Without a scroll time nothing is left, so progress is 1 and the screen finishes at once.
    const double left = scrollSeconds > 0 ? (endTime - GameClock::GameTime()) / scrollSeconds : 0;
    const double progress = std::clamp(1 - left, 0.0, 1.0);
    // With a field of 400 and an area of 1900 the way is 2300: the top goes from 400 through -750
    // at half time to -1900, where the last line has just left.
    const int32_t way = textField->GetHeight() + textArea->GetHeight();
    textArea->MoveTo(textArea->GetX(), textField->GetHeight() - static_cast<int32_t>(way * progress));
    if (progress >= 1) Finish();
}

// Listening stops first, or the next frame, with progress still at 1, would come here again.
void CreditsScreen::Finish() {
    StopListeningToMessages();
    UIScreenManager& screens = *GetScreenManager();
    screens.Popups().ShowPopup(*this, InterfaceText("ID_Wait_PleaseWait"), PopupKind::Wait);
    screens.RequestScreen(screen_name::Characters);
}
