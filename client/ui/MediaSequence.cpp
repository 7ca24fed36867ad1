/*
 * Plays the entries of a state's media one after another for one element. Start begins with the
 * first, and Go hands entry after entry to the Play that fits its kind until one answers false;
 * that one is asked again in the next frame. The start time, the frame and the movie belong to the
 * current entry, and Reset clears them before the next one.
 */
#include "client/ui/MediaSequence.h"

#include <algorithm>

#include "client/sound/SoundSystem.h"
#include "client/ui/UIManager.h"
#include "client/ui/UIMovie.h"
#include "core/GameClock.h"
#include "core/Random.h"

MediaSequence::MediaSequence() = default;
MediaSequence::~MediaSequence() = default;

void MediaSequence::Start(const UIStateDesc* state, UIElement& element) {
    starts++;
    position = 0;
    // Only the address is kept, so whoever changes or drops the description has to call Start with
    // null first.
    entries = state ? &state->media : nullptr;
    Reset();
    Run(element);
}

void MediaSequence::Reset() {
    startTime = -1;
    frame = -1;
    player.reset();
}

// Entries that take no time may lead round in a ring; then they go on in the next frame.
void MediaSequence::Go(UIElement& element) {
    const uint32_t start = starts;
    for (size_t steps = 0; position < entries->size() && steps < entries->size(); steps++) {
        const UIMediaKinds& entry = (*entries)[position];
        const bool isDone = std::visit([&](const auto& media) { return Play(media, element); }, entry);
        // Once starts has changed, entries may be null or belong to another state, so nothing more
        // is touched then.
        if (starts != start || !isDone) return;  // the element has another state, or this one takes time
        Reset();
        position++;
    }
}

bool MediaSequence::Play(const UIMediaAnimation& animation, UIElement& element) {
    const auto count = static_cast<int32_t>(animation.frames.size());
    if (count == 0) return true;
    const double now = GameClock::GameTime();
    if (startTime < 0) startTime = now;
    const double share = animation.duration > 0 ? (now - startTime) / animation.duration : 1;
    // Four frames with a duration of 2, when 1.1 have gone by: 0.55 * 4 = 2.2, so frame 2. The
    // clamp holds a late call at the last frame.
    const auto due = static_cast<int32_t>(std::clamp(share * count, 0.0, static_cast<double>(count - 1)));
    if (due != frame) element.SetImage(animation.frames[static_cast<size_t>(due)], animation.imageMode);
    frame = due;
    // Done as soon as the last frame is set, which is at 1.5 of those 2; its image stays while the
    // next entry begins.
    return frame == count - 1;
}

bool MediaSequence::Play(const UIMediaPause& pause, UIElement&) {
    const double now = GameClock::GameTime();
    if (startTime < 0) {
        startTime = now;
        // Drawn once for the pause; a new draw in each frame would keep moving its end.
        pauseLength = RandomFloat(pause.shortest, pause.longest);
    }
    return now - startTime >= pauseLength;
}

bool MediaSequence::Play(const UIMediaImage& image, UIElement& element) {
    element.SetImage(image.image, image.imageMode);
    return true;
}

bool MediaSequence::Play(const UIMediaSecondImage& image, UIElement& element) {
    element.SetSecondImage(image.image);
    return true;
}

bool MediaSequence::Play(const UIMediaSound& sound, UIElement&) {
    if (SoundSystem::Get()) (void)SoundSystem::Get()->PlaySound({.id = sound.sound});
    return true;
}

bool MediaSequence::Play(const UIMediaJump& jump, UIElement&) {
    // Go adds 1 afterwards. For target 0 the subtraction wraps round to the largest size_t, and
    // the addition brings it back to 0.
    if (RandomFloat(0, 1) <= jump.probability) position = size_t{jump.target} - 1;
    return true;
}

bool MediaSequence::Play(const UIMediaMessage& message, UIElement& element) {
    if (RandomFloat(0, 1) <= message.probability) element.SendMessage(message.message);
    return true;
}

bool MediaSequence::Play(const UIMediaState& state, UIElement& element) {
    element.SetState(state.state);
    return true;
}

bool MediaSequence::Play(const UIMediaMovie& movie, UIElement& element) {
    const UILayer* const layer = element.GetRootLayer();
    if (!layer) return true;
    if (!player) {
        player = std::make_unique<UIMovie>(movie.file, element.GetScreenPlace() + platform::Point{movie.x, movie.y},
                                           UIManager::Get()->Stage().overlay, layer->Depth());
        // Of two with one depth the newer one is drawn first.
        UIManager::Get()->Restack(layer->Depth());
    }
    return !player->Run();
}

bool MediaSequence::Play(const UIMediaCursor& cursor, UIElement& element) {
    element.SetCursor({cursor.image, cursor.hotX, cursor.hotY});
    return true;
}
