#pragma once

// Ribbons that moving things leave behind: a blade, an arrow. Two points of the thing are told in every frame; what
// lies between where they were fades with its age.
//
// All ribbons of a set share their vertices.

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "client/render/geometry/VertexBuffer.h"
#include "client/render/materials/MaterialInstance.h"
#include "core/math/Position.h"

class RenderFrame;
struct ParticleVertex;

struct StreakDesc {
    Vector left, right;  // the edges, in the axes of what moves
    float lifetime = 0;  // seconds in which it grows; 0: without end
    float fadeTime = 0.5f;
    float timeStep = 0;  // a new piece at least so often; 0: by length alone
    float segmentLength = 0.1f;
    RGBAColor color = {};
    DataID materialId = 0;    // of an instance; 0: it glows
    float textureRepeat = 1;  // a metre
};

class Streak {
public:
    struct CrossSection {
        double time = 0;
        Vector left, right;
        float alpha = 1;
        float length = 0;  // of the ribbon up to here
    };

    explicit Streak(const StreakDesc& ofDescription);

    // In every frame in which it is to be seen. Left out for as long as its ribbon lasts, it begins anew.
    void Attach(uint32_t frameNumber, const Position& position, float newWidth = 1);
    void Update(double now);

    const std::vector<CrossSection>& CrossSections() const { return sections; }

private:
    friend class StreakSet;

    // Seconds after which a piece is gone.
    double LastsFor() const;
    bool IsGrowing(double now) const { return description.lifetime == 0 || now - birth <= description.lifetime; }
    CrossSection SectionAt(const Position& at, double time) const;
    void Grow(const Position& at, double time);
    uint32_t BuildVertices(std::span<ParticleVertex> out) const;

    const StreakDesc description;
    RefHandle<MaterialInstance> material;
    const double birth;
    std::optional<Position> place, earlierPlace;
    double earlierTime = 0;
    uint32_t homeCell = 0;  // from whose block everything is measured
    float width = 1;
    uint32_t attachedIn = 0;  // a frame's number
    bool hasMoved = false;    // attached since the last update
    std::vector<CrossSection> sections;
    uint32_t firstVertex = 0, vertexCount = 0;
};

class StreakSet {
public:
    static constexpr uint32_t MostVertices = 4000;

    StreakSet();

    // Stays until it is removed.
    Streak& AddStreak(const StreakDesc& description) {
        return *streaks.emplace_back(std::make_unique<Streak>(description));
    }
    // False when there is no such one.
    bool RemoveStreak(const Streak* streak);
    // Once a frame, when all that move have told where they are.
    void Update();
    void Draw(RenderFrame& frame);

private:
    std::vector<std::unique_ptr<Streak>> streaks;
    VertexBuffer vertices;
    Material glow;
};
