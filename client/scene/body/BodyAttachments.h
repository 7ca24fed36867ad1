#pragma once

// What hangs on the parts of a body, and shines, smokes, draws a trail or drives smoke away. All of it goes with the
// body, and some of it ends by itself.

#include <memory>
#include <vector>

#include "client/render/Light.h"
#include "client/render/effects/ParticleAttractor.h"
#include "client/render/effects/ParticleSystem.h"
#include "client/render/effects/StreakSet.h"
#include "client/render/meshes/AnimTransform.h"

class RenderFrame;

class BodyAttachments {
public:
    static constexpr int32_t NoPart = -1;

    BodyAttachments() = default;
    BodyAttachments(const BodyAttachments&) = delete;
    BodyAttachments& operator=(const BodyAttachments&) = delete;
    ~BodyAttachments() { Clear(); }

    bool IsEmpty() const { return particles.empty() && lights.empty() && streaks.empty() && attractors.empty(); }
    // Something of it may be seen although the body is not.
    bool IsActive() const;

    // --- to a part, or to the body as a whole ---
    struct Place {
        int32_t part = NoPart;
        AnimTransform offset;       // in the part's axes
        bool positionOnly = false;  // it stays upright
    };
    // The id by which they are removed; 0 when there are no such particles.
    uint32_t AttachParticles(DataID description, const Place& place, bool isShared);
    // Any of these. Lights take their time to go.
    bool Remove(uint32_t id);
    // A copy of it shines for so many seconds, or for ever when that is 0, and takes some to come and to go.
    uint32_t AttachLight(const Light& light, const Vector& offset, float duration, float fadeTime);
    // The streaks outlive the body, or are cleared before they go.
    uint32_t AttachStreak(StreakSet& streaksOfScene, const StreakDesc& description);
    void AttachAttractor(const ParticleAttractor::Settings& settings, const Position& place);
    void Clear();

    // --- every frame ---
    // `parts` stand in the body's axes.
    struct Body {
        RenderFrame& frame;
        const Position& position;
        const Vector& scale;
        const std::vector<AnimTransform>& parts;
    };
    // Lights, what drives smoke away, and those particles that stay behind where the body goes.
    void Update(const Body& body, float intensity);
    // All others, while the body is drawn.
    void PlaceSeen(const Body& body);

    // How much of a light is left so long after its beginning.
    static float IntensityAt(float elapsed, float duration, float fadeTime);

private:
    struct Particles {
        uint32_t id;
        Place place;
        RefHandle<ParticleSystem> system;
    };
    struct AttachedLight {
        uint32_t id;
        RefHandle<Light> light;
        Vector offset;
        float duration, fadeTime;
        double start;
    };
    struct AttachedStreak {
        uint32_t id;
        StreakSet* owner;
        Streak* streak;
    };
    void PlaceParticles(const Body& body, bool thatStayBehind);
    void UpdateLights(const Body& body, float share);

    static inline uint32_t lastId = 0;
    std::vector<Particles> particles;
    std::vector<AttachedLight> lights;
    std::vector<AttachedStreak> streaks;
    std::vector<std::unique_ptr<ParticleAttractor>> attractors;
};
