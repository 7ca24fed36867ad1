// What an effect begins on a body, and what is taken back of it.

#include <gtest/gtest.h>
#include <map>

#include "client/qualities/appearance/AppliedAppearanceKey.h"
#include "client/render/Light.h"
#include "client/render/effects/DecalRequest.h"
#include "client/render/effects/StreakSet.h"
#include "client/scene/body/ObjectEffects.h"
#include "client/scene/land/LandBlockInfo.h"
#include "tests/client/sound/SoundStage.h"
#include "tests/support/MemoryDatabase.h"

namespace {

// Applies effects through ObjectEffects to a recording body and compares what the body was asked
// to do with what the effect's table entry tells. The first fixture fills a table and a land
// block; its tests then read the recorded attachments, marks, materials and layers, both while an
// effect plays and after it is taken back. The second fixture lets real time pass over a sound
// stage and measures the samples written to a file, so it checks pitch and silence rather than
// calls. In each test the body is declared before the effects, since they give things back to it
// when they end.
constexpr uint32_t Room = 0x10100100, Step = 1, Glow = 2, Frost = 3, Foot = 0x40000019;
constexpr DataID Smoke = 0x39000001, Print = 0x2C000001, Ice = 0x31000001, Gold = 0x31000002;

// Stands in for the body. What is lent stays in `attached` under its number until it is removed,
// so an empty map means that everything came back.
class EffectStage final : public IEffectHost {
public:
    Position GetPosition() const override { return {Room, Frame({10, 10, 1}, {})}; }
    Vector GetVelocity() const override { return velocity; }
    // `out` is filled for any place, but only Foot counts as found. It lies at y 11, one ahead of
    // the body at y 10, so a mark shows by its y from which of the two it was measured.
    bool FindPlace(uint32_t place, Position& out) const override {
        out = {Room, Frame({10, 11, 1}, {})};
        return place == Foot;
    }
    uint32_t AttachParticlesAtLocation(DataID, uint32_t, bool) override { return 0; }
    // 0 means nothing was attached. Attach counts up before it stores, so real numbers begin at 1
    // and cannot be mistaken for it.
    uint32_t AttachParticlesAtKey(DataID particles, uint32_t bone, const Vector&, bool) override {
        return bone == Foot ? Attach(particles) : 0;
    }
    uint32_t AttachParticlesAtOffset(DataID particles, const Vector&, bool) override { return Attach(particles); }
    uint32_t AttachLight(const Light& light, const Vector& offset, float) override {
        // The product shows in one number that both intensity and offset arrived; losing either
        // would change it.
        lit = light.intensity.base * offset.z;
        return Attach(0);
    }
    uint32_t AttachStreak(const StreakDesc& streak) override { return Attach(streak.materialId); }
    uint32_t HoldThing(DataID setup, uint32_t place) override { return place == Foot ? Attach(setup) : 0; }
    bool RemoveAttachment(uint32_t system) override { return attached.erase(system) > 0; }
    bool LeaveMark(const Position& there, const DecalRequest& mark) override {
        // Size is kept apart from place and lifetime because it may fall anywhere in a range and
        // cannot be compared exactly.
        marks.emplace_back(there.frame.origin.y, mark.lifetime);
        markSize = mark.size;
        return true;
    }
    void ChangeMaterials(uint32_t, DataID modifier, DataID) override { changes.push_back(modifier); }
    // Clears the changes of all effects at once. When one effect ends, those that remain must
    // therefore be laid on again, or they would be lost from the list.
    void RestoreMaterials() override { changes.clear(); }

    bool ActivateParts(uint32_t) override { return isSeen = true; }
    bool DeactivateParts(uint32_t) override { return isSeen = false; }
    void AddAppliedLayer(DataID table, const AppliedAppearanceKey& setting) override { worn[table] = setting.value; }
    void RemoveAppliedLayer(DataID table, const AppliedAppearanceKey&) override { worn.erase(table); }
    void AnimateChildrenParameter(uint32_t, float value, float seconds) override { held = {value, seconds}; }

    // The comma stores first and then returns the new number. Numbers are not used twice, so a
    // late removal cannot hit a newer attachment.
    uint32_t Attach(DataID particles) { return attached[++last] = particles, last; }

    Vector velocity;
    std::map<uint32_t, DataID> attached;
    uint32_t last = 0;
    float lit = 0;
    std::vector<std::pair<float, float>> marks;
    Vector markSize;
    std::vector<DataID> changes;
    bool isSeen = true;
    std::map<DataID, float> worn;
    std::pair<float, float> held;
};

class ObjectEffectsTest : public testing::Test {
protected:
    ObjectEffectsTest() {
        EXPECT_TRUE(LandDefs::SetMeasures({}) && LandDefs::SetWorldSize(255, 255));
        // Stored under the info index of Room's own block, so that the ground at the body's place
        // can be looked up.
        LandBlockInfo rooms;  // with boards
        database.Put((Room & LandDefs::BlockMask) | LandDefs::BlockInfoIndex, rooms);

        const auto add = [this](uint32_t effect, const FxEntry& entry) {
            FxEntryArray entries;
            (void)entries.Add(entry);
            table.AddEntries(effect, entries);
        };
        FxEntry step;
        FxDesc onBoards;
        onBoards.place = Foot;
        onBoards.hasMark = 1;
        onBoards.mark.material = Print;
        onBoards.mark.lifetime = 7;
        onBoards.mark.smallest = 0.2f;
        onBoards.mark.largest = 0.4f;
        // Added to the place of the foot: 11 + 0.5 gives the y of 11.5 that the test expects.
        onBoards.mark.offset = {0, 0.5f, 0};
        // The entry's own description stays empty and only this variant has a mark. If the variant
        // were not chosen, the step would leave none.
        step.variants.Insert(0x505, onBoards);
        add(Step, step);
        FxEntry glow;
        glow.description.particles = {Smoke};
        glow.description.materialModifier = Gold;
        add(Glow, glow);
        FxEntry frost;
        frost.description.materialModifier = Ice;
        add(Frost, frost);
    }

    MemoryDatabase database;
    FxTableRef table;
    EffectStage body;
};

TEST_F(ObjectEffectsTest, BeginTogetherAndAreTakenBack) {
    constexpr auto Mage = static_cast<InstanceID>(5), Nobody = InstanceID::Null;
    {
        // The inner block ends the effects while the body lives on, so that the last check can see
        // what their destructor gave back.
        ObjectEffects effects(body);
        EXPECT_FALSE(effects.Apply(Glow, 1, Nobody)) << "without a table it means nothing";
        effects.SetTable(table);
        EXPECT_FALSE(effects.Apply(99, 1, Nobody));
        EXPECT_TRUE(effects.Apply(Step, 1, Nobody));
        EXPECT_EQ(body.marks, (std::vector<std::pair<float, float>>{{11.5f, 7}})) << "at the foot, as it is on boards";
        const auto [along, across, above] = body.markSize;
        // Length may be anything from 0.2 to 0.4, but the mark has to be a cube: one size is
        // chosen and used for all three.
        EXPECT_TRUE(along >= 0.2f && along <= 0.4f && across == along && above == along);

        // Twice the same is one; what others have changed stays.
        EXPECT_TRUE(effects.Apply(Glow, 1, Mage) && effects.Apply(Frost, 0.5f, Nobody) && effects.Apply(Glow, 1, Mage));
        // Frost has no particles, and the Mage's second Glow replaced his first, which leaves one
        // attachment.
        EXPECT_EQ(body.attached.size(), 1u);
        // Glow, Frost, Glow ends as Ice, Gold: the repeated effect moves to the end, and its older
        // Gold does not remain below Ice.
        EXPECT_EQ(body.changes, (std::vector<DataID>{Ice, Gold}));
        std::vector<ObjectEffects::Applied> playing;
        effects.CopyAppearance(playing);
        EXPECT_EQ(playing.size(), 2u) << "a step is over when it is done";
        // Another look has other materials, over which both lie again.
        body.changes = {Print};
        effects.RenewMaterials();
        EXPECT_EQ(body.changes, (std::vector<DataID>{Ice, Gold}));
        // Goes by who applied the effect. Frost came from Nobody and stays; Glow is gone, so
        // removing it again below reports false.
        effects.RemoveFrom(Mage);
        EXPECT_TRUE(body.attached.empty());
        EXPECT_EQ(body.changes, std::vector<DataID>{Ice});
        EXPECT_FALSE(effects.Remove(Glow));

        effects.ApplyAppearance({Glow, 0.5f}, Nobody);
        EXPECT_TRUE(effects.IsPlaying(Glow));
        // The value decides: 0.5 begins the effect, while the Removed value ends it.
        effects.ApplyAppearance({Glow, AppliedAppearanceKey::Removed}, Nobody);
        EXPECT_FALSE(effects.IsPlaying(Glow));
        // Frost still plays too, so the destructor has both materials and an attachment to take
        // back.
        effects.ApplyUntargeted(Glow, 1);
    }
    EXPECT_TRUE(body.attached.empty() && body.changes.empty()) << "with the object all of it goes";
}

// What an effect lends a body goes with it, each by itself.
TEST_F(ObjectEffectsTest, LendLightsRibbonsAndThings) {
    constexpr uint32_t Swing = 7;
    FxEntry swing;
    FxDesc& told = swing.description;
    // No particles are named, so the three attachments counted below are the light, the streak and
    // the thing.
    told.hasLight = told.hasStreak = told.hasThing = 1;
    told.light.offset = {0, 0, 2};
    told.light.intensity = Waveform(0.5f);
    told.streak.material = Gold;
    told.thing.entity.sourceId = Print;
    told.thing.place = Foot;
    FxEntryArray entries;
    (void)entries.Add(swing);
    table.AddEntries(Swing, entries);
    ObjectEffects effects(body);
    effects.SetTable(table);
    ASSERT_TRUE(effects.Apply(Swing, 1, InstanceID::Null));
    EXPECT_EQ(body.attached.size(), 3u);
    // Intensity 0.5 times height 2.
    EXPECT_EQ(body.lit, 1);
    EXPECT_TRUE(effects.Remove(Swing));
    EXPECT_TRUE(body.attached.empty());
}

TEST_F(ObjectEffectsTest, ChangeTheThingForAsLongAsTheyLast) {
    constexpr uint32_t Ghost = 8, Clothes = 0x22000001;
    FxEntry ghost;
    FxDesc& told = ghost.description;
    told.isUnseen = told.lookKey = told.heldParameter = 1;
    told.lookTable = Clothes;
    told.lookValue = 0.5f;
    // Elements 0 and 2 are value and seconds at the beginning, 1 and 3 those at the end: first (0,
    // 2), after removal (1, 3).
    told.heldValues = {0, 1, 2, 3};
    FxEntryArray entries;
    (void)entries.Add(ghost);
    table.AddEntries(Ghost, entries);
    ObjectEffects effects(body);
    effects.SetTable(table);
    ASSERT_TRUE(effects.Apply(Ghost, 1, InstanceID::Null));
    EXPECT_FALSE(body.isSeen);
    EXPECT_EQ(body.worn, (std::map<DataID, float>{{Clothes, 0.5f}}));
    EXPECT_EQ(body.held, std::pair(0.0f, 2.0f));
    EXPECT_TRUE(effects.Remove(Ghost));
    EXPECT_TRUE(body.isSeen && body.worn.empty());
    EXPECT_EQ(body.held, std::pair(1.0f, 3.0f));
}

class EffectSoundTest : public SoundStage {
protected:
    void SetUp() override {
        SoundStage::SetUp();
        // Four short of the body along y, so a velocity towards smaller y brings the thing nearer.
        listener = {Room, Frame({10, 6, 1}, {})};
    }

    FxTableRef TableWithSound(uint32_t flags) {
        FxEntry call;
        call.description.sounds = {AddSound(1, 1, flags)};
        FxEntryArray entries;
        (void)entries.Add(call);
        FxTableRef table;
        table.AddEntries(Step, entries);
        return table;
    }
    // How often the sound of a thing swings that comes nearer so fast.
    int CountSwings(float speed) {
        EffectStage body;
        // Only the reported velocity differs between calls; the place stays fixed. A change in the
        // count thus comes from speed and not from distance.
        body.velocity = {0, -speed, 0};
        ObjectEffects effects(body);
        effects.SetTable(TableWithSound(SifData::Positioned));
        const double begin = GameClock::GameTime();
        EXPECT_TRUE(effects.Apply(Step, 1, InstanceID::Null));
        Pass(0.8);

        // A plain WAV header has 44 bytes, and each frame holds two 16-bit samples, of which the
        // first is read.
        constexpr size_t Header = 44, FrameBytes = 4;
        const std::string file = Contents("sound.wav");
        int swings = 0;
        int16_t before = 0;
        // Game time is used as the position in the file. The window of 0.4 seconds, about 17640
        // frames, leaves out the beginning of the sound and ends before the 0.8 seconds are over.
        for (auto at = static_cast<size_t>((begin + 0.3) * 44100); at < static_cast<size_t>((begin + 0.7) * 44100);
             at++) {
            int16_t sample = 0;
            if (Header + at * FrameBytes + 2 <= file.size()) std::memcpy(&sample, &file[Header + at * FrameBytes], 2);
            // One rise through zero is one period, so the count over a fixed time is proportional
            // to pitch.
            if (before < 0 && sample >= 0) swings++;
            before = sample;
        }
        return swings;
    }
};

TEST_F(EffectSoundTest, IsHigherAsItsThingComesNearer) {
    const int still = CountSwings(0);
    // The Doppler ratio for sound at about 343 metres a second: 343 / (343 - 30) is 1.096 coming
    // nearer, 343 / (343 + 30) is 0.920 going away. Both lie within the two percent allowed.
    EXPECT_NEAR(CountSwings(30), 1.1 * still, 0.02 * still);
    EXPECT_NEAR(CountSwings(-30), 0.92 * still, 0.02 * still);
}

TEST_F(EffectSoundTest, EndsWithItsEffectHoweverSoonThatIs) {
    EffectStage body;
    ObjectEffects effects(body);
    // A looping sound does not run out by itself, so silence can only come from removing the
    // effect.
    effects.SetTable(TableWithSound(SifData::Positioned | SifData::Loops));
    for (const double seconds : {0.0, 0.5}) {  // at first it has still to be loaded
        EXPECT_TRUE(effects.Apply(Step, 1, InstanceID::Null));
        Pass(seconds);
        EXPECT_TRUE(effects.Remove(Step));
        Pass(1);
        const double now = GameClock::GameTime();
        // The window lies 0.6 to 0.9 seconds after the removal, which leaves time for a short
        // fade.
        EXPECT_LT(Loudness(now - 0.4, now - 0.1).left, 1e-4) << seconds;
    }
}

}  // namespace
