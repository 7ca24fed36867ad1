// Particles: what is kept of them, when they are born, and how they move.

#include "client/render/effects/ParticleEmitter.h"
#include "tests/support/Records.h"

namespace {

using namespace particle_attribute;

// A system with one emitter, which the test describes.
struct Emitting {
    // The description is filled in before the emitter is built, because the particle layout
    // depends on it. A lifetime of 100 keeps particles alive through a test unless describe
    // shortens it.
    explicit Emitting(const std::function<void(ParticleEmitterInfo&)>& describe = {}, bool follows = false) {
        desc.followsFrame = follows;
        desc.stepInterval = 0;
        ParticleEmitterInfo& info = desc.emitters.emplace_back();
        info.lifetime = Waveform(100);
        if (describe) describe(info);
        emitter.emplace(desc, info);
        emitter->Start(0);
    }
    void Run(double now) {
        // Update brings forth what is due by now, and StepParticles then moves the new ones
        // together with the old.
        emitter->Update(now);
        emitter->StepParticles(now);
    }
    Vector Place(uint32_t index) const {
        // A particle's place is relative to where its frame stood at birth, so both are added. An
        // attribute that the layout does not keep still answers through Get, with its constant
        // value.
        return emitter->Layout().Get<Vector>(emitter->Particle(index), particle_attribute::Place) +
               emitter->Layout().Get<Vector>(emitter->Particle(index), FrameOrigin);
    }
    double Birth(uint32_t index) const { return emitter->Layout().Get<double>(emitter->Particle(index), BirthTime); }

    ParticleEmitterDesc desc;
    std::optional<ParticleEmitter> emitter;
};
// One key with default values: the particle rises at speed 1 and is pulled down, so its height at
// a given age is age - 4.9 * age * age.
void Throw(ParticleEmitterInfo& info) {
    info.keys.emplace_back();
}

TEST(ParticleTest, OnlyWhatChangesIsKept) {
    // Following the frame costs 12 bytes in both pairs, one Vector for the origin at birth; having
    // a key costs another 40.
    EXPECT_EQ(Emitting().emitter->Layout().Stride(), 12u);
    EXPECT_EQ(Emitting({}, true).emitter->Layout().Stride(), 24u);
    const auto still = [](ParticleEmitterInfo& info) { info.keys.emplace_back().motion = ParticleMotion::None; };
    EXPECT_EQ(Emitting(still).emitter->Layout().Stride(), 52u);
    EXPECT_EQ(Emitting(still, true).emitter->Layout().Stride(), 64u);
    const Emitting constant;
    // Velocity is not stored in this layout, so Get must answer without touching the particle,
    // which is null here.
    EXPECT_EQ(constant.emitter->Layout().Get<Vector>(nullptr, Velocity), Vector());
}

TEST(ParticleTest, TimeBearsThemNotFrames) {
    // One long step and fifty short ones must agree: birth times are 0, 0.1 and so on up to 0.9
    // however the frames fall, and each particle is moved by its own age.
    Emitting paused(Throw);
    paused.Run(1);
    ASSERT_EQ(paused.emitter->Count(), 10u);
    for (uint32_t i = 0; i < 10; i++) {
        const double age = 1 - paused.Birth(i);
        EXPECT_NEAR(age, 1 - 0.1 * i, 1e-6);
        EXPECT_NEAR(paused.Place(i).z, age - 4.9 * age * age, 1e-4) << "each is as far as it would be";
    }
    Emitting steady(Throw);
    for (int frame = 1; frame <= 50; frame++)
        steady.Run(frame / 50.0);
    EXPECT_EQ(steady.emitter->Count(), 10u);
    EXPECT_NEAR(steady.Place(3).z, paused.Place(3).z, 1e-4);
}

TEST(ParticleTest, BirthsHaveTheirLimits) {
    Emitting five([](ParticleEmitterInfo& info) {
        info.totalParticles = 5;
        info.particlesPerEmission = 3;
    });
    five.Run(0.05);
    // The first emission falls at time 0 and brings three; the second is cut to two by
    // totalParticles.
    EXPECT_EQ(five.emitter->Count(), 3u);
    EXPECT_FALSE(five.emitter->IsDone(0.2));
    five.Run(9);
    EXPECT_EQ(five.emitter->Count(), 5u);
    // IsDone speaks of births alone: all five particles are still alive here.
    EXPECT_TRUE(five.emitter->IsDone(9));

    Emitting crowded([](ParticleEmitterInfo& info) {
        info.maxParticles = 4;
        info.lifetime = Waveform(2);
        Throw(info);
    });
    crowded.Run(1);
    EXPECT_EQ(crowded.emitter->Count(), 4u);
    crowded.Run(2.25);
    // The four were born at 0, 0.1, 0.2 and 0.3 and live for 2 s, so at 2.25 only the last
    // remains. Births that fell due while all places were taken are lost.
    EXPECT_EQ(crowded.emitter->Count(), 1u) << "three are dead, and nobody makes up for what found no room";

    Emitting brief([](ParticleEmitterInfo& info) {
        info.activeDuration = 0.45f;
        Throw(info);
    });
    brief.Run(3);
    // Births at 0, 0.1, 0.2, 0.3 and 0.4 lie within 0.45 s.
    EXPECT_EQ(brief.emitter->Count(), 5u) << "one long frame, and all that fell into the time";
    EXPECT_TRUE(brief.emitter->IsDone(3));

    Emitting dead([](ParticleEmitterInfo& info) { info.lifetime = Waveform(0.25f); });
    dead.Run(1000000);
    // At ten births a second, two or three fall into the last 0.25 s; rounding at so large a time
    // decides which.
    EXPECT_LE(dead.emitter->Count(), 3u);
    EXPECT_GE(dead.emitter->Count(), 2u);
    // Whatever interval a description holds, the step has to end and the count has to stay within
    // MostParticles.
    for (const float interval : {0.0f, -1.0f, 1e-30f, NAN}) {
        Emitting hostile([interval](ParticleEmitterInfo& info) {
            info.emissionInterval = interval;
            info.maxParticles = UINT32_MAX;
            info.particlesPerEmission = UINT32_MAX;
        });
        hostile.Run(5);
        EXPECT_LE(hostile.emitter->Count(), ParticleEmitter::MostParticles);
    }
}

TEST(ParticleTest, WhoMovesLeavesThemOnHisWay) {
    const auto describe = [](ParticleEmitterInfo& info) {
        // Without an interval only distance brings particles forth. Speed and pull are 0, so each
        // stays exactly where it was born.
        info.emissionInterval = 0;
        info.distancePerEmission = 0.5f;
        info.maxParticles = 50;
        Throw(info);
        info.startSpeed = Waveform(0);
        info.keys[0].pull = 0;
    };
    for (const int frames : {1, 7, 100}) {
        Emitting walker(describe, true);
        for (int i = 0; i <= frames; i++) {
            // The way is 5.1 long rather than 5, which keeps the tenth birth at 5.0 clear of
            // rounding.
            walker.emitter->SetPlacement(Frame({5.1f * static_cast<float>(i) / static_cast<float>(frames), 0, 0}, {}),
                                         1);
            walker.Run(1 + i);
        }
        ASSERT_EQ(walker.emitter->Count(), 10u) << frames;
        for (uint32_t i = 0; i < 10; i++)
            EXPECT_NEAR(walker.Place(i).x, 0.5 * (i + 1), 1e-3) << "however many frames it took";
        walker.emitter->SetPlacement(Frame({1e9f, 0, 0}, {}), 1);
        walker.Run(200);
        // The jump calls for far more births than fit: 50 places less the 10 taken leaves 40. The
        // ten old ones are past their 100 s by now and die in the same step.
        EXPECT_EQ(walker.emitter->Count(), 40u) << "as many as there was room for";
    }
}

TEST(ParticleTest, SomebodyMayBringForthMoreAnywhere) {
    Emitting called(
        [](ParticleEmitterInfo& info) {
            info.emissionInterval = 0;
            info.particlesPerEmission = 2;
            info.maxParticles = 5;
            Throw(info);
        },
        true);
    called.emitter->SetPlacement(Frame({5, 0, 0}, {}), 1);
    called.Run(1);
    EXPECT_EQ(called.emitter->Count(), 0u);
    // Two at a time into five places: the third call has room for one, the fourth for none.
    for (const uint32_t count : {2u, 4u, 5u, 5u}) {
        called.emitter->Emit(1, {0, 3, 0});
        EXPECT_EQ(called.emitter->Count(), count);
    }
    // The point given to Emit is added to the emitter's own placement at x = 5.
    EXPECT_EQ(called.Place(0), (Vector{5, 3, 0}));
}

TEST(ParticleTest, KeysGoOnWhereTheOnesBeforeThemEnded) {
    const auto describe = [](bool isSplit) {
        return [isSplit](ParticleEmitterInfo& info) {
            info.totalParticles = 1;
            info.startSpeed = Waveform(10);
            // Four equal keys at ages 0, 0.4, 0.8 and 1.2 must give the same flight as a single
            // one. The times below reach into each of the four, so a key that began again from the
            // start would show.
            info.keys.resize(isSplit ? 4 : 1);
            for (size_t i = 0; i < info.keys.size(); i++)
                info.keys[i].age = static_cast<float>(i) * 0.4f;
        };
    };
    Emitting whole(describe(false)), split(describe(true));
    for (const double now : {0.2, 0.5, 0.9, 1.1, 1.7}) {
        whole.Run(now);
        split.Run(now);
        EXPECT_NEAR(whole.Place(0).z, split.Place(0).z, 1e-3) << now;
    }

    Emitting hopping([](ParticleEmitterInfo& info) {
        info.totalParticles = 1;
        info.keys.emplace_back().motion = ParticleMotion::Path;
        // Part 2 drives z. The height follows |2 * sin(pi * t)|, which peaks at 2 on the half
        // seconds and touches 0 on the whole ones.
        info.keys[0].path.parts[2].Set(Waveform::Kind::Bounce, 0, 2, 0, std::numbers::pi_v<float>);
    });
    for (const auto& [now, height] : {std::pair(0.5, 2.0), {1.0, 0.0}, {1.5, 2.0}, {2.0, 0.0}}) {
        hopping.Run(now);
        EXPECT_NEAR(hopping.Place(0).z, height, 1e-3) << now;
    }

    Emitting round([](ParticleEmitterInfo& info) {
        info.totalParticles = 1;
        info.keys.emplace_back().motion = ParticleMotion::Round;
        info.keys[0].points = {{1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 0}};
    });
    // Sixty-five small steps, so that errors which add up from step to step would show in the
    // distance. The bound of 6.55 makes sure that 6.5 is included despite rounding.
    for (double now = 0.1; now < 6.55; now += 0.1)
        round.Run(now);
    EXPECT_NEAR((round.Place(0) - Vector{1, 1, 0}).Length(), 0.5, 1e-2);
}

TEST(ParticleTest, CornersShowWhatKeysTell) {
    Emitting growing([](ParticleEmitterInfo& info) {
        info.totalParticles = 1;
        info.startSpeed = Waveform(0);
        info.keys.resize(2);
        info.keys[0].pull = 0;
        info.keys[0].color = {1, 0, 0, 1};
        info.keys[1].age = 2;
        info.keys[1].tells = ParticleKeyframe::Size | ParticleKeyframe::Color;
        info.keys[1].width = 3;
        info.keys[1].color = {0, 0, 1, 0};
    });
    growing.Run(1);
    ParticleVertex corners[5] = {};
    const ParticleView view{.now = 1};
    // A quad needs four vertices; with room for three, none is written rather than a part of it.
    EXPECT_EQ(growing.emitter->BuildVertices(view, {corners, 3}), 0u) << "there is no room";
    ASSERT_EQ(growing.emitter->BuildVertices(view, corners), 4u);
    // At age 1, halfway between the keys, the width is 2 between 1 and 3, while the height stays
    // 1.
    EXPECT_NEAR(corners[1].place.x - corners[0].place.x, 2, 1e-4);
    EXPECT_NEAR(corners[1].place.z - corners[2].place.z, 1, 1e-4);
    // Halfway from opaque red to transparent blue: alpha, red and blue are each 127.5, cut down to
    // 0x7F.
    EXPECT_EQ(corners[0].color, 0x7F7F007Fu);
    // The fifth vertex was beyond what had to be written and must be untouched.
    EXPECT_EQ(corners[4].color, 0u);
}

TEST(ParticleTest, ThePicturesPlaneTurnsAsTheWorldDoes) {
    const auto corner = [](float lean) {
        Emitting turned([lean](ParticleEmitterInfo& info) {
            info.totalParticles = 1;
            info.rotation = {{Waveform(lean), Waveform(0.7f), Waveform(0)}};
        });
        turned.Run(1);
        ParticleVertex corners[4] = {};
        EXPECT_EQ(turned.emitter->BuildVertices({.now = 1}, corners), 4u);
        return corners[0].place;
    };
    // A lean of a millionth is as good as none, so the corner may hardly move. If a lean of
    // exactly 0 turned the plane another way, the 0.7 turn would shift it by far more than 0.002.
    EXPECT_NEAR((corner(0) - corner(1e-6f)).Length(), 0, 2e-3);
}

TEST(ParticleTest, DescriptionsTravelWhole) {
    ParticleEmitterDesc desc;
    EXPECT_EQ(Packed(desc).size(), 48u);
    EXPECT_EQ(desc.GetDuration(), 0);
    desc.materialId = 0x26000001;
    ParticleEmitterInfo& info = desc.emitters.emplace_back();
    EXPECT_EQ(Packed(desc).size(), 48u + 1084);
    info.keys.emplace_back().points.resize(2);
    // One key takes 180 bytes and its two points 12 each.
    EXPECT_EQ(Packed(desc).size(), 48u + 1084 + 180 + 24);
    ExpectSound(desc, "ParticleEmitterDesc");

    EXPECT_EQ(desc.GetDuration(), -1) << "it has no end";
    info.totalParticles = 10;
    info.lifetime.Set(Waveform::Kind::Noise, 3, -0.5f, 0, 0);
    info.startDelay = 2;
    desc.preRoll = 1;
    // Start delay 2, ten births at 0.1 s taken as 1, and the longest lifetime 3 + 0.5, less the
    // preRoll of 1, make 5.5. The noise counts by its size, though its amplitude is negative.
    EXPECT_NEAR(desc.GetDuration(), 5.5, 1e-5);
    info.emissionInterval = 0;
    EXPECT_EQ(desc.GetDuration(), -1) << "nothing is born while it stands";
}

}  // namespace
