/*
 * Shows a winding tunnel over the picture while the traveller is under way, with sounds for its
 * states. Enter begins it, Leave asks for its end, and Update, called for each picture, moves the
 * traveller on and steps through the states by their durations. Draw builds the mesh when it is
 * first needed, bends the rings anew around the way covered so far, and blends tunnel and light by
 * how far the state has come.
 */
#include "client/scene/picture/TravelTunnel.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "client/data/FetchData.h"
#include "client/sound/SoundSystem.h"
#include "core/GameClock.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"
#include "core/math/Waveform.h"

namespace {

constexpr float Radius = 3, BetweenRings = 1.2f, Pace = 26;  // metres, and metres a second
constexpr uint32_t Format = platform::VertexPosition | platform::VertexDiffuse | 1 << platform::VertexSetShift;

// Written straight into the locked buffer, so its fields must stand as Format has them: place,
// colour, one pair of texture coordinates.
struct TunnelVertex {
    Vector place;
    uint32_t color;
    float u, v;
};

void DrawLight(RenderFrame& frame, float strength, float brightness = 1) {
    (void)frame.DrawScreenTexture({}, {0.96f * brightness, 0.93f * brightness, 0.86f * brightness, strength},
                                  platform::BlendFactor::SourceAlpha, platform::BlendFactor::InverseSourceAlpha);
}

}  // namespace

// The sounds are numbered in the order of the states, beginning with Entering. A new state between
// them shifts those after it.
static uint32_t SoundOf(TravelTunnel::State state) {
    return single::TunnelBegins + static_cast<uint32_t>(state) - static_cast<uint32_t>(TravelTunnel::State::Entering);
}

// Without an end of its own: 0.
float TravelTunnel::DurationOf(State state) {
    // Indexed by the number of the state, so the order must follow the enumeration. Update never
    // ends a state with 0 by itself.
    constexpr std::array<float, 6> Seconds{0, 0.4f, 0, 0.5f, 0.9f, 0.01f};
    return Seconds[static_cast<size_t>(state)];
}

TravelTunnel::~TravelTunnel() {
    (void)StopSoundByHandle(rumble, 0);
}

void TravelTunnel::ChangeTo(State next) {
    constexpr float FadeSeconds = 1;
    state = next;
    inState = 0;
    SoundSystem* const sound = SoundSystem::Get();
    (void)StopSoundByHandle(std::exchange(rumble, 0), FadeSeconds);
    const bool hasSound = next != State::Outside && next != State::Through;
    const DataID id = sound && isHeard && hasSound ? MapDataID(SoundOf(next), id_map::Singles) : 0;
    if (id) (void)sound->PlaySound({.id = id}, next == State::Inside ? &rumble : nullptr);
}

void TravelTunnel::Enter(bool isSeen) {
    isLeaving = false;
    if (HidesArrival()) return;
    // It closes again from where it is.
    const double closed = state == State::Nearing ? 1 : state == State::Opening ? 1 - inState / DurationOf(state) : 0;
    isHeard = isSeen;
    updateTime = GameClock::GameTime();
    // Sets the time in the state to 0, so the share already closed is worked out before and put in
    // after. Caught 0.36 seconds into the 0.9 of Opening, the tunnel is still 0.6 closed, and
    // Entering goes on from 0.24 of its 0.4 seconds.
    ChangeTo(State::Entering);
    inState = closed * DurationOf(state);
}

void TravelTunnel::Leave() {
    // While the tunnel is still closing this is only noted, and Update acts on it as soon as
    // Inside is reached.
    isLeaving = true;
    if (state == State::Inside) ChangeTo(State::Nearing);
}

void TravelTunnel::Update() {
    if (!IsUnderWay()) return;
    constexpr double LongestPicture = 0.3;
    // A long halt counts as 0.3 seconds at most, so a state is not jumped over after it.
    const double now = GameClock::GameTime(), passed = std::min(now - std::exchange(updateTime, now), LongestPicture);
    way += passed * Pace;
    inState += passed;
    const float lasts = DurationOf(state);
    if (lasts == 0 || inState < lasts) return;
    ChangeTo(state == State::Through ? State::Outside : static_cast<State>(static_cast<int>(state) + 1));
    if (state == State::Inside && isLeaving) ChangeTo(State::Nearing);
}

Vector TravelTunnel::CentreAt(double along) const {
    const Waveform bends(Waveform::Kind::Perlin, 0, 1, 0, 1);
    const double at = along / 22;
    // The second axis is measured from the traveller, who is always at 0. The difference is taken
    // in double before it is narrowed, so it stays exact on a long way. The 500 only gives the
    // height other bends than the side.
    return {bends.Evaluate(0, at) * 7, static_cast<float>(along - way), bends.Evaluate(500, at) * 4};
}

bool TravelTunnel::Build() {
    // A filled buffer means all is done. After a failure the next picture tries again.
    if (vertices.Count() > 0) return true;
    if (const DataID id = MapDataID(single::Tunnel, id_map::Singles)) material = FetchReadyData<MaterialInstance>(id);
    if (!material || !material->Rebuild() || !vertices.Init(Rings * RingVertices, Format, false)) return false;
    indices.Init((Rings - 1) * Sides * 6);
    uint32_t place = 0;
    for (uint32_t ring = 0; ring + 1 < Rings; ring++) {
        for (uint32_t side = 0; side < Sides; side++) {
            // Two triangles for each side, between vertices side and side + 1 of this ring and the
            // same two of the next.
            for (const uint32_t corner : {0u, 1u, RingVertices, 1u, RingVertices + 1, RingVertices})
                indices.SetIndex(place++, ring * RingVertices + side + corner);
        }
    }
    return true;
}

// The rings stay where they are on the way, and the traveller passes them. Far ahead there is light.
void TravelTunnel::Wind() {
    // The last whole ring at or behind the traveller: at 10 metres it is the one at 9.6, so the
    // tunnel begins 0.4 behind him.
    const double first = std::floor(way / BetweenRings) * BetweenRings;
    auto* vertex = reinterpret_cast<TunnelVertex*>(vertices.LockVertices(0, vertices.Count()));
    for (uint32_t ring = 0; ring < Rings; ring++) {
        const double along = first + static_cast<double>(ring) * BetweenRings;
        const Vector centre = CentreAt(along);
        // From 0.25 at the first ring over 0.44 halfway to nearly 1 at the last.
        const float depth = static_cast<float>(ring) / Rings, light = 0.25f + 0.75f * depth * depth;
        const uint32_t color = RGBAColor{light, light * 0.95f, light * 0.86f, 1}.ToARGB();
        for (uint32_t side = 0; side < RingVertices; side++, vertex++) {
            const float around = static_cast<float>(side) / Sides, angle = around * 2 * std::numbers::pi_v<float>;
            *vertex = {centre + Vector{std::cos(angle) * Radius, 0, std::sin(angle) * Radius}, color, around * 3,
                       static_cast<float>(std::fmod(along / 9, 64.0))};
        }
    }
    vertices.UnlockVertices(true);
}

void TravelTunnel::Draw(RenderFrame& frame) {
    RenderDevice* const device = RenderDevice::Get();
    if (!IsUnderWay() || !device) return;
    // The least divisor keeps a state without a duration from dividing by zero.
    const float share = std::clamp(static_cast<float>(inState) / std::max(DurationOf(state), 0.01f), 0.0f, 1.0f);
    const float seen = state == State::Through    ? 0
                       : state == State::Entering ? share
                       : state == State::Opening  ? 1 - share
                                                  : 1;
    if (Build()) {
        Wind();
        CameraView camera;
        camera.nearDistance = 0.2f;
        camera.farDistance = 400;
        camera.fieldOfView = 70;
        const Vector ahead = CentreAt(way + 9);
        camera.current = Position(frame.Viewer().cellId, Frame(CentreAt(way + 1), {}));
        camera.current.frame.SetFacing(ahead - camera.current.frame.origin);
        // The world is drawn already. Without its depths the tunnel covers it wherever it stands.
        device->Clear(RenderDevice::ClearDepth, {}, 1);
        device->SetFog(false, {}, 0, 1000);
        if (seen > 0) DrawLight(frame, seen, state == State::Entering ? share : 1);
        frame.SetCamera(camera);
        frame.SetWorldMatrixAsIs({});
        (void)vertices.DrawIndexed(indices, {.material = *material->Drawn(), .color = {1, 1, 1, seen}});
    }
    // Into the light at the end.
    if (state == State::Nearing || state == State::Opening) DrawLight(frame, state == State::Nearing ? share : seen);
}
