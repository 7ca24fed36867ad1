/*
 * Keeps every living attractor in one shared list and judges by its moves, its age and the frame
 * of its last move whether it counts.
 */
#include "client/render/effects/ParticleAttractor.h"

#include "core/GameClock.h"

ParticleAttractor::ParticleAttractor(const Position& at, const Settings& ofSettings)
    : place(at), settings(ofSettings), birth(GameClock::GameTime()) {
    // The list holds bare pointers, so the destructor has to take this one out again.
    all.push_back(this);
}

ParticleAttractor::~ParticleAttractor() {
    std::erase(all, this);
}

void ParticleAttractor::MoveTo(const Position& newPlace, uint32_t frameNumber) {
    place = newPlace;
    touchedIn = frameNumber;
    moves++;
}

bool ParticleAttractor::HasEnded() const {
    return settings.lifetime > Tolerance && GameClock::GameTime() - birth >= settings.lifetime;
}

bool ParticleAttractor::IsActive(uint32_t frameNumber) const {
    constexpr uint32_t fewFrames = 2;
    // Moved in frame 10, it counts up to frame 12. The difference is unsigned, so a frame number
    // below `touchedIn` wraps to a huge one and does not count.
    return moves > 0 && frameNumber - touchedIn <= fewFrames && !HasEnded() &&
           !(settings.leastMoves > Tolerance && settings.leastMoves > static_cast<float>(moves));
}
