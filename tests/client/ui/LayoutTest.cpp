// Layouts as they are stored, and where their elements stand on screens of other sizes.

#include <gmock/gmock.h>

#include "tests/client/ui/Interface.h"

using platform::PixelRect;
using testing::ElementsAre;

namespace {

// The buffer is sized by GetPackSize before Pack fills it, so the tests below also rely on the two
// agreeing.
std::vector<uint8_t> Packed(const UILayout& layout) {
    std::vector<uint8_t> bytes(layout.GetPackSize());
    layout.Pack(bytes);
    return bytes;
}

// One of everything.
void Fill(UILayout& layout) {
    using Kind = UIPropertyRecord::Kind;
    layout.SetID(0x22000001);
    layout.dependencies = {0x41000005};
    layout.stringTable = 0x25000001;
    layout.designWidth = 800;
    layout.designHeight = 600;
    UIElementDesc& element = layout.elements.emplace_back();
    element.id = 1;
    element.type = 2;
    UIStateDesc& state = element.states.emplace_back();
    state.id = 3;
    // The number of a property stands in its value and a text in its string, so each record leaves
    // one of the two unused.
    state.properties = {{1, Kind::Int, 5, {}}, {2, Kind::Text, 0, "odd"}, {3, Kind::DataId, 0x41000007, {}}};
    state.media = {UIMediaAnimation{1, 2, {}, {0x41000008, 0x41000009}},
                   UIMediaPause{},
                   UIMediaImage{.image = 0x4100000A},
                   UIMediaSecondImage{.image = 0x4100000B},
                   UIMediaSound{0x2A000001},
                   UIMediaJump{},
                   UIMediaMessage{},
                   UIMediaState{},
                   UIMediaMovie{1, -2, "intro.avi"},
                   UIMediaCursor{.image = 0x4100000C}};
    state.transitions.resize(3);
    state.transitions[1].kind = UITransition::Kind::Rotation;
    state.transitions[2].kind = UITransition::Kind{1};
    // The element goes into its own state as a copy, made while the list of children is still
    // empty. This gives two levels, where the child has the same properties, media and transitions
    // but no child of its own.
    state.children.emplace_back(element);
}

TEST(UILayoutTest, IsReadAsItWasWritten) {
    UILayout layout, read;
    Fill(layout);
    const std::vector<uint8_t> bytes = Packed(layout);
    // The header, the list, ten bytes, and two up to the next word; 28 bytes of an element, and 16 of its state.
    EXPECT_EQ(bytes[4 + 8 + 10 + 2], 1);
    // The offsets add up to 52, where the state's id of 3 is expected. This fixes the stored form
    // itself, which reading back alone would not do, since a mistake made both ways would cancel
    // out.
    EXPECT_EQ(bytes[4 + 8 + 12 + 28], 3);
    ASSERT_TRUE(read.UnPack(bytes));
    // Packing what was read and comparing the bytes covers all that is stored, without naming each
    // field.
    EXPECT_EQ(Packed(read), bytes);
    QualifiedDataIDSet needed;
    read.CollectDependencies(request_kind::Ordinary, needed);
    // Fill names nine different data ids, and the child repeats those of its parent. Eight is the
    // number that an ordinary request has to collect from them.
    EXPECT_EQ(needed.Count(), 8u);

    UILayout empty;
    // With no dependency the list shrinks from eight bytes to the four of its count, which makes
    // 20 bytes in all.
    EXPECT_EQ(Packed(empty).size(), 4u + 4 + 10 + 2);
}

TEST(UILayoutTest, DamageIsRefusedOrHarmless) {
    UILayout layout;
    Fill(layout);
    const std::vector<uint8_t> bytes = Packed(layout);
    // Each shorter length, from nothing up to one byte less than the whole, must be refused, so no
    // part at the end may be optional.
    for (size_t length = 0; length < bytes.size(); length++) {
        UILayout part;
        EXPECT_FALSE(part.UnPack(std::span(bytes).first(length))) << length;
    }
    // Flips one bit at a time. A changed number may still make a valid layout, so being accepted
    // is no failure, but what was accepted must bear being packed again.
    for (size_t bit = 0; bit < bytes.size() * 8; bit++) {
        std::vector<uint8_t> damaged = bytes;
        damaged[bit / 8] ^= static_cast<uint8_t>(1 << bit % 8);
        UILayout read;
        if (read.UnPack(damaged)) Packed(read);
    }

    UIElementDesc deep;
    // Each round wraps the tower so far in a new outer element, which leaves 100 levels around the
    // innermost one. Moving instead of copying keeps a round from duplicating all that lies below.
    for (int i = 0; i < 100; i++) {
        UIElementDesc outer;
        outer.states.emplace_back().children.push_back(std::move(deep));
        deep = std::move(outer);
    }
    UILayout tower, read;
    tower.elements.push_back(std::move(deep));
    EXPECT_FALSE(read.UnPack(Packed(tower))) << "nobody needs a hundred levels";
}

TEST_F(InterfaceTest, ReferencesStandForOthersAndRingsForNothing) {
    // A reference is an element of its own, 50 by 20 here, whose Referent property names the
    // element it stands for. The second one reaches the template through the alias, so references
    // have to be followed more than once.
    const auto refer = [&](const char* id, const char* to) {
        Set(Add(id, "reference", {0, 0, 50, 20}), ui_property::Referent, Kind::Id, UIName(to));
    };
    UIElementDesc& button = Add("template", "button", {0, 0, 100, 20});
    UIElementDesc& middle = AddChild(button, "middle", "field", {5, 5, 95, 15});
    middle.right = UIAnchor::SameEdge;
    refer("alias", "template");
    refer("second", "alias");
    refer("bare", "template");
    Set(layout.elements.back(), ui_property::NoSurfaceObject, Kind::Bool);
    refer("ring", "gnir");
    refer("gnir", "ring");
    Store();
    // The ring is asked for through the screen directly, because Show insists on getting an
    // element. References that lead back to themselves must end in null instead of being followed
    // for ever.
    EXPECT_EQ(screen->CreateLayoutElement(LayoutId, UIName("ring")), nullptr);
    UIElement* const made = screen->CreateLayoutElement(LayoutId, UIName("second"));
    ASSERT_NE(made, nullptr);
    EXPECT_EQ(made->GetTypeId(), UIName("button"));
    // The template is 100 wide and the reference 50. The middle is tied to both sides, so its
    // right edge moves from 95 to 45, while the height of 20 is the same in both and changes
    // nothing.
    EXPECT_EQ(Find("middle").Area(), (PixelRect{5, 5, 45, 15})) << "it grows with the reference's own place";
    UIElement* const bare = screen->CreateLayoutElement(LayoutId, UIName("bare"));
    ASSERT_NE(bare, nullptr);
    EXPECT_EQ(bare->GetRootLayer()->Picture(), nullptr) << "what the reference says counts, too";
}

TEST_F(InterfaceTest, ElementsStandRightOnEveryScreen) {
    using enum UIAnchor;
    struct Case {
        const char* name;
        UIAnchor first, last;
        PixelRect design, wide;  // within 800 x 600, and within 1024 x 768
    };
    // The screen has grown by 224 and 168.
    const Case cases[] = {
        {"upper left", SameEdge, OtherEdge, {10, 20, 110, 60}, {10, 20, 110, 60}},
        {"lower right", OtherEdge, SameEdge, {690, 540, 790, 580}, {914, 708, 1014, 748}},
        {"both", SameEdge, SameEdge, {10, 20, 790, 580}, {10, 20, 1014, 748}},
        {"middle", Middle, Middle, {350, 280, 450, 320}, {462, 364, 562, 404}},
        {"free", None, None, {10, 20, 110, 60}, {10, 20, 110, 60}},
    };
    for (const Case& each : cases) {
        UIElementDesc& element = Add(each.name, "field", each.design);
        element.left = element.top = each.first;
        element.right = element.bottom = each.last;
    }
    // All elements have to be made and checked at the design size first, since the second loop is
    // about how living elements move. Half of the growth, 112 and 84, goes to the middle one: 350
    // becomes 462 and 280 becomes 364.
    for (const Case& each : cases)
        EXPECT_EQ(Show(each.name).GetVisibleScreenRect(), each.design) << each.name;
    Listen("both", {"location_changed"});
    WindowSettings window{.width = 1024, .height = 768};
    DeviceSettings settings;
    // No update follows before the places are read, so they must be right as soon as the device
    // has been made anew.
    ASSERT_TRUE(RenderDevice::Recreate(window, settings));
    for (const Case& each : cases)
        EXPECT_EQ(Find(each.name).GetVisibleScreenRect(), each.wide) << each.name;
}

TEST_F(InterfaceTest, PlacesAreKeptForScreensOfOtherSizes) {
    UIElementDesc& window = Add("window", "field", {200, 150, 400, 300});
    window.left = window.top = window.right = window.bottom = UIAnchor::None;
    Set(window, ui_property::SaveLoc, Kind::Bool);
    Set(window, ui_property::AllowResize, Kind::Bool);
    UIElement& shown = Show("window");
    FourFloatRecord record;
    ASSERT_TRUE(shown.SaveLocation(record));
    // Place, size and visibility are all changed, so that restoring has to bring back each of them
    // and cannot pass by leaving things alone.
    shown.MoveTo(0, 0);
    shown.SetSize(100, 100);
    shown.SetVisible(false);
    ASSERT_TRUE(shown.RestoreLocation(record));
    EXPECT_EQ(shown.GetVisibleScreenRect(), (PixelRect{200, 150, 400, 300}));
    EXPECT_TRUE(shown.IsVisible());
    // Converting NaN, infinity or 1e30 to an integer is undefined in C++, so such edges have to be
    // dealt with before they become pixels. The record is still accepted and the window must keep
    // some area.
    record.edges = {NAN, 1e30f, -1e30f, INFINITY};
    EXPECT_TRUE(shown.RestoreLocation(record));
    EXPECT_FALSE(shown.GetVisibleScreenRect().IsEmpty());
}

// The children are read from front to back. The z of 2 puts d first. Among equals of 5 the later b
// comes before a, but with 0xFFFF the order of adding is kept and c comes before e.
TEST_F(InterfaceTest, TheLowestZLiesInFront) {
    UIElementDesc& window = Add("window", "field", {0, 0, 100, 100});
    const std::pair<const char*, uint16_t> children[] = {{"a", 5}, {"b", 5}, {"c", 0xFFFF}, {"d", 2}, {"e", 0xFFFF}};
    for (const auto& [name, z] : children)
        AddChild(window, name, "field", {0, 0, 10, 10}).rect.z = z;
    const UIElement& shown = Show("window");
    std::string order;
    for (const UIElement* each : shown.GetChildren())
        order += names[each->GetId()];
    EXPECT_EQ(order, "dbace");
}

}  // namespace
