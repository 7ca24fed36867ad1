#pragma once

// Draws particles whose motion is to be attracted, or drives them away: somebody who walks through a bank of fog. It
// counts while its owner tells where it is.

#include <vector>

#include "core/math/Position.h"

class ParticleAttractor {
public:
    struct Settings {
        float strength = 1;  // metres a second squared, next to it; negative drives away
        float reach = 5;
        float lifetime = 0;    // seconds; 0: without end
        float leastMoves = 0;  // before it counts
        float whirl = 0;       // like the strength, but around it
    };

    ParticleAttractor(const Position& at, const Settings& ofSettings);
    ParticleAttractor(const ParticleAttractor&) = delete;
    ParticleAttractor& operator=(const ParticleAttractor&) = delete;
    ~ParticleAttractor();

    // Every frame.
    void MoveTo(const Position& newPlace, uint32_t frameNumber);

    const Position& Place() const { return place; }
    const Settings& GetSettings() const { return settings; }
    bool IsActive(uint32_t frameNumber) const;
    bool HasEnded() const;
    static const std::vector<ParticleAttractor*>& All() { return all; }

private:
    static inline std::vector<ParticleAttractor*> all;

    Position place;
    Settings settings;
    uint32_t moves = 0;
    uint32_t touchedIn = 0;
    double birth;
};
