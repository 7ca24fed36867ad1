// Game objects without scripts: what they answer, and what they pass on to their things in the world.

#include <gtest/gtest.h>

#include "client/objects/WeenieObject.h"
#include "client/objects/world/WorldObject.h"
#include "core/ids/BoolProperties.h"
#include "core/ids/FloatProperties.h"
#include "core/ids/TextProperties.h"

namespace {

// The fixture is itself the listener: what it is told is added to one string, so a test can
// compare both the events and their order.
class WeenieTest : public testing::Test, protected GameEventListener {
protected:
    WeenieTest() { thing.SetWorldObject(&place); }

    void OnObjectLeft(WeenieObject& source, bool isKept) override {
        EXPECT_EQ(&source, &thing);
        told += isKept ? "left;" : "deleted;";
    }
    void OnLookChanged(WeenieObject&, const VisualDesc& look) override {
        // Addresses are compared: the listener must get the description of the thing in the world
        // itself, not a copy.
        EXPECT_EQ(&look, &place.GetDesc());
        told += "look;";
    }
    void OnWeenieChanged(WeenieObject&, uint32_t style) override { told += std::to_string(style) + ";"; }

    // Declared before thing, which is tied to it, and so destroyed after it.
    WorldObject place{nullptr};
    WeenieObject thing{{InstanceID{5}}};
    std::string told;
};

TEST_F(WeenieTest, SaysWhatItsThingIsToBe) {
    WorldCreation nature;
    thing.FillWorldCreation(nature);
    EXPECT_EQ(nature.flags, 0x20Cu);
    EXPECT_EQ(nature.value, 0u);
    EXPECT_FLOAT_EQ(nature.scale, 1);
    EXPECT_FLOAT_EQ(nature.factors[0], 0.95f);
    EXPECT_FLOAT_EQ(nature.factors[1], 0.005f);
    EXPECT_FLOAT_EQ(nature.factors[2], 1);
    thing.SetBool(bool_property::HasGravity, 0);
    EXPECT_TRUE(thing.SetStaysOnGround(true));
    thing.FillWorldCreation(nature);
    // The same record is filled again, and its flags are replaced, not added to: 0x00C stays,
    // 0x200 is gone and 0x8000 is new.
    EXPECT_EQ(nature.flags, 0x800Cu);
    EXPECT_TRUE(place.HasFlag8000());

    // The object remembers the scale that it was told, while its thing in the world is held to
    // limits: 20 is seen as 10, and 0.05 as 0.1.
    for (const auto& [told, seen] : {std::pair(20.0f, 10.0f), {0.05f, 0.1f}, {2.0f, 2.0f}}) {
        EXPECT_TRUE(thing.SetScale(told));
        EXPECT_FLOAT_EQ(thing.GetScale(), told);
        EXPECT_FLOAT_EQ(place.GetScale().x, seen);
    }
}

TEST_F(WeenieTest, IsHiddenByItsDescription) {
    gmWeenieDesc description;
    const auto isHidden = [&](bool hides, bool leavesItToScripts) {
        description.Set<PropertyKind::Bool>(bool_property::IsHidden, hides);
        description.Set<PropertyKind::Bool>(bool_property::HidesByScript, leavesItToScripts);
        thing.ApplyWeenieDesc(description);
        return place.IsHidden();
    };
    EXPECT_TRUE(isHidden(true, false));
    // This rests on the call before, which hid it: left to scripts, the thing keeps its state
    // although hides is false.
    EXPECT_TRUE(isHidden(false, true)) << "as it was";
    EXPECT_FALSE(isHidden(false, false));
}

TEST_F(WeenieTest, TellsWhoListens) {
    thing.Events().Register(game_event::ObjectLeft, *this);
    thing.Events().Register(game_event::LookChanged, *this);
    thing.Events().Register(game_event::WeenieChanged, *this);
    IObjectOwner& owner = thing;
    owner.OnVisualDescChange();
    owner.OnStyleChange(3);
    thing.OnLeaving(false);
    // Style 3 adds "3;" and leaving with isKept false adds "deleted;". A missing, doubled or
    // misplaced event would change the string.
    EXPECT_EQ(told, "look;3;deleted;");
}

TEST_F(WeenieTest, HasANameInAnyCase) {
    EXPECT_EQ(thing.GetDisplayName().ToString(), u"I have no name!");
    EXPECT_EQ(thing.GetPluralName().ToString(), u"I have no plural name!");
    EXPECT_STREQ(thing.GetDescription().Text(), "No Weenie Desc.");
    StringInfo name;
    name.SetLiteral(u"Guard");
    thing.SetStringInfo(text_property::Name, name);
    EXPECT_EQ(thing.GetDisplayName().ToString(), u"Guard");
}

}  // namespace
