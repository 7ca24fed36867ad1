/*
 * Plays the keyframes of all playable scenes in one row. Loading and the darkening of the screen
 * run side by side, and each calls Begin when done; the later one starts the story. From then on
 * each frame compares the clock with dueTime and moves on when it is reached. The world's view is
 * disabled while the story runs, and Stop gives it back, whether the story ends by itself, by a
 * key or with the panel.
 */
#include "client/gameui/play/StoryPanel.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "client/data/Database.h"
#include "client/events/GameEventRegistry.h"
#include "client/scene/WorldView.h"
#include "client/sound/SoundSystem.h"
#include "client/ui/UIScreenManager.h"
#include "core/GameClock.h"
#include "core/ids/Actions.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName Background("BackgroundField"), Fields[] = {UIName("StoryField1"), UIName("StoryField2")},
                                                Picture("ImageField"), Text("TextField");
constexpr uint32_t Frames[] = {UIName("Frame1"), UIName("Frame2")}, Play = UIName("play");
constexpr float FadeSeconds = 2;

// What is heard goes, and the other one comes.
void Exchange(uint32_t& heard, const SoundDescriptor& sound) {
    SoundSystem* const system = SoundSystem::Get();
    if (!system) return;
    // The handle is cleared before the new sound is started, so that an old one is not stopped
    // twice. An empty descriptor only fades out what is heard.
    if (heard) system->StopSound(heard, FadeSeconds);
    heard = 0;
    if (sound.id) (void)system->PlaySound(sound, &heard);
}

// As much of the screen as the layout gives it on its own. On a smaller screen it keeps its size, and fits.
void Enlarge(UIElement& field, const UIElement& screen) {
    const UILayout* const layout = field.GetLayout();
    if (!layout || layout->designWidth == 0 || layout->designHeight == 0) return;
    // The smaller ratio keeps the shape: a layout of 800 by 600 on a screen of 1920 by 1080 gives
    // 2.4 and 1.8, so 1.8 is used.
    const float scale = std::min(static_cast<float>(screen.GetWidth()) / static_cast<float>(layout->designWidth),
                                 static_cast<float>(screen.GetHeight()) / static_cast<float>(layout->designHeight));
    if (scale <= 1) return;
    // Measured from the layout and not from the present size, as Enter comes here again for each
    // new picture and would otherwise enlarge it further.
    const platform::PixelRect place = field.LayoutPlace();
    field.SetSize(static_cast<int32_t>(static_cast<float>(place.Width()) * scale),
                  static_cast<int32_t>(static_cast<float>(place.Height()) * scale));
    field.MoveTo((screen.GetWidth() - field.GetWidth()) / 2, (screen.GetHeight() - field.GetHeight()) / 2);
}

}  // namespace

StoryPanel::StoryPanel(UIController& parent, const gmSceneInfoList& toldScenes, bool canBeSkipped)
    : UIPanelController(parent), scenes(toldScenes), isSkippable(canBeSkipped) {
    background = FindElement(layout::Popups, Background);
    for (size_t i = 0; i < std::size(fields); i++)
        fields[i] = FindElement(layout::Popups, Fields[i]);
    Enter(Frames[0]);
    ListenToElement(Background, Play);
    ListenToMessage(ui_notice::ActionPressed);
    for (const gmSceneInfo& scene : scenes) {
        if (!scene.playable) continue;
        for (const gmKeyframe& keyframe : scene.keyframes)
            keyframes.push_back(keyframe);
    }
    GameEventRegistry::Tell(game_event::PopupsChanged, false);
    Load();
    // Without a background nobody would send the message that opens the story, so it counts as
    // open at once.
    isOpen = background == nullptr;
    Begin();
}

StoryPanel::~StoryPanel() {
    GameEventRegistry::Tell(game_event::PopupsChanged, true);
    Stop();
    // The database holds a pointer to this panel for its answer.
    if (request) GetDatabase()->CancelHandle(request);
    for (UIElement*& field : fields)
        DestroyElement(field);
    DestroyElement(background);
}

// --- it begins when the screen is dark and all of it is there -------------------------------------------------------

void StoryPanel::Load() {
    constexpr uint32_t ForPlaying = 0x40000007;
    QualifiedDataIDSet data;
    for (const gmKeyframe& each : keyframes)
        each.ReportDataIds(ForPlaying, data);
    Database* const database = GetDatabase();
    // With nothing to fetch, or nobody to fetch it, no answer would come, and the story would wait
    // forever.
    isLoaded = data.Count() == 0 || !database;
    if (!isLoaded) request = database->RequestSet(ForPlaying, data, this);
}

void StoryPanel::OnComplete(uint32_t, RequestStatus, uint32_t) {
    isLoaded = true;  // and stays so until the request ends
    Begin();
}

void StoryPanel::OnElementMessage(uint32_t, UIElement* sender, uint32_t, uintptr_t) {
    if (sender != background) return;
    isOpen = true;
    Begin();
}

void StoryPanel::Begin() {
    // Called whenever one of the conditions comes true; the last test keeps the view from being
    // disabled twice.
    if (!isLoaded || !isOpen || isRunning) return;
    isRunning = true;
    if (GetScreenManager()) GetScreenManager()->GetSceneView().Disable();
    ListenToMessage(ui_notice::Frame);
}

// --- it is told -----------------------------------------------------------------------------------------------------

void StoryPanel::OnMessage(uint32_t message, uintptr_t data) {
    if (message == ui_notice::ActionPressed) {
        // A key can end it even before it has begun.
        if (isSkippable && data == action::CANCEL) End();
    } else if (isRunning && GameClock::GameTime() >= dueTime) {
        ShowNext();
    }
}

void StoryPanel::ShowNext() {
    constexpr double UsualSeconds = 5;
    // Reached only when the time of the last keyframe is over; a story without keyframes ends here
    // at its first frame.
    if (next == keyframes.size()) return End();
    const gmKeyframe& keyframe = keyframes[next++];
    // A duration of NaN or infinity would give a time that never comes, so the usual one is taken.
    const bool isTimed = keyframe.HasDuration() && std::isfinite(keyframe.duration);
    dueTime = GameClock::GameTime() + (isTimed ? keyframe.duration : UsualSeconds);
    Show(keyframe);
}

// A picture that stays, and a text that is not followed by another one, are seen on.
void StoryPanel::Show(const gmKeyframe& keyframe) {
    const bool isNewPicture = keyframe.HasVideo() && keyframe.videoTrack != picture;
    if (isNewPicture) {
        picture = keyframe.videoTrack;
        // The new picture goes to the field that is not seen, 0 and 1 in turn, while the old one
        // keeps its picture to fade out.
        shown = 1 - shown;
    }
    UIElement* const field = fields[shown];
    UIElement* const image = field ? field->NeedDescendant(Picture) : nullptr;
    UIElement* const text = field ? field->NeedDescendant(Text) : nullptr;
    if (image && picture) image->SetImage(picture, image_mode::Blend);
    if (keyframe.HasSubtitle()) subtitle = keyframe.subtitle;
    // Set even when the words are the same, since the other field may still hold older ones.
    if (text) text->SetText(subtitle);
    // The world, which goes on meanwhile, is not heard beside it.
    if (keyframe.HasAudio())
        Exchange(music, {.id = keyframe.audioTrack, .kind = SoundKind::Exclusive, .group = SoundGroup::PlayerMusic});
    if (keyframe.HasVoice()) Exchange(voice, {.id = keyframe.voiceTrack, .kind = SoundKind::Exclusive});
    // Only after picture and text are in place, so that the field does not come into view with its
    // former content.
    if (isNewPicture) Enter(Frames[shown]);
}

void StoryPanel::Enter(uint32_t frame) {
    for (UIElement* const field : fields) {
        if (!field) continue;
        field->SetState(frame);  // which puts it where its layout has it
        if (background) Enlarge(*field, *background);
    }
}

// --- it ends --------------------------------------------------------------------------------------------------------

void StoryPanel::Stop() {
    // Only the first call after Begin does anything. The destructor can therefore call it again
    // after End, and the view is enabled once for each time it was disabled.
    if (!std::exchange(isRunning, false)) return;
    StopListeningToMessage(ui_notice::Frame);
    if (GetScreenManager()) GetScreenManager()->GetSceneView().Enable();
    Exchange(music, {});
    Exchange(voice, {});
}

// Whoever hears of it ends this panel, too.
void StoryPanel::End() {
    Stop();
    StopListeningToMessages();
    // A copy, because a listener may destroy this panel, and its scenes with it, while the event
    // is still being told. No member may be used after that.
    const gmSceneInfoList seen = scenes;
    GameEventRegistry::Tell(game_event::StoryEnded, seen);
}
