// Bodies: what they are made of, what of them changes with a description, where their parts are, and what is left of
// them.

#include "client/anim/AnimSystemTable.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/body/LookAtController.h"
#include "client/scene/body/VisualObjectCache.h"
#include "core/GameClock.h"
#include "core/config/ChoiceOption.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "core/ids/Maps.h"
#include "core/ids/MotionParameters.h"
#include "tests/client/anim/Stage.h"
#include "tests/support/Records.h"

namespace {

constexpr DataID Figure = 0x04000001, Sword = 0x04000002, Jewel = 0x04000003, Hat = 0x04000004;
// Nothing is ever stored under Missing.
constexpr DataID Cube = 0x06000001, OtherCube = 0x06000002, Missing = 0x06000099, Looks = 0x1F000001;
constexpr uint32_t Body = 0x41000001, Held = 0x41000002, Worn = 0x41000003, Set = 0x41000004;  // parts
// A place is a number that a setup looks up among its holding points, each of which leads to a
// bone and an offset from it.
constexpr uint32_t InHand = 1, OnHead = 3;                                                     // places
constexpr uint32_t Hand = 0x40000023, Head = 0x40000003;                                       // bones

// Without rotation and equally large in all directions.
AnimTransform At(const Vector& origin, float scale = 1) {
    return {{origin, {scale, scale, scale}, {}}};
}

// Gives a body its position and writes down each request whose motion status is reported, so a
// test can see what was told and how often.
struct Owner final : IBodyOwner {
    const Position& GetPosition() const override { return position; }
    void ReportMotionStatus(uint32_t request, uint32_t) override { told.push_back(request); }

    Position position{0x10100001, Frame({12, 12, 0}, {})};
    std::vector<uint32_t> told;
};

// Records for a few things are stored once, and a list of parts says how they are put together. A
// test changes the list with Add and Remove and then calls Make for a new body, or hands Look to
// one it already has.
class BodyTest : public AnimationStage {
protected:
    BodyTest() {
        PutCube(Cube);
        PutCube(OtherCube);
        // Its hand is twice as large, a metre to the right; its head stands on the first bone, a metre high.
        PutThing(Figure, {{-1, 1}, {0, Hand}, {0, Head}}, {At({}, 2), At({0.5f, 0, 0}, 2), At({0, 0, 0.5f})},
                 {{InHand, 1, At({0, 1, 0}, 0.5f)}, {OnHead, 2, At({0, 0, 0.25f})}, {9, 7, {}}});
        // The sword can hold something itself, on its only bone and a metre above it. The jewel
        // and the hat have no holding points.
        PutThing(Sword, {{-1, 1}}, {At({})}, {{InHand, 0, At({0, 0, 1})}});
        PutThing(Jewel, {{-1, 1}}, {At({})}, {});
        PutThing(Hat, {{-1, 1}}, {At({})}, {});
        Add(Body, 0, 0, Figure);
        // Each test starts with a figure that has a sword in its hand.
        Add(Held, Body, InHand, Sword);
    }

    // In truth a flat square, from -1 to 1 at z = 0, with one level and one batch. Rays and
    // distances in the tests count on this size.
    void PutCube(DataID id) {
        Mesh cube;
        cube.vertices = CreateVertexBuffer();
        const Vector corners[] = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};
        ASSERT_TRUE(cube.vertices->Init(4, platform::VertexPosition));
        std::memcpy(cube.vertices->LockVertices(0, 4), corners, sizeof corners);
        cube.vertices->UnlockVertices(true);
        cube.data->levels = MakeRef<DegradeLevels>();
        cube.data->levels->SetCount(1);
        ASSERT_TRUE(cube.data->levels->levels[0].Resize(1));
        DynamicBuffer& batch = cube.data->levels->levels[0].entries[0];
        ASSERT_TRUE(batch.CreateIndexed(platform::Primitive::TriangleList, 6, 2, true));
        const uint32_t indices[] = {0, 1, 2, 0, 2, 3};
        for (uint32_t i = 0; i < 6; i++)
            batch.indices->SetIndex(i, indices[i]);
        database.Put(id, cube);
    }
    // There must be at least one bone, and as many places as bones.
    void PutThing(DataID id, std::vector<SetupData::Joint> bones, std::vector<AnimTransform> places,
                  std::vector<SetupData::Location> holds) {
        SetupData thing;
        thing.parts.assign(bones.size(), 0);
        // Only the last part has a mesh. For the figure that is the head, and MiddleOf and the
        // rays meet nothing else of it.
        thing.parts.back() = Cube;
        thing.hierarchy = std::move(bones);
        thing.placements = {{SetupData::PlacementTrack::Rest, std::move(places)}};
        thing.locationsA = std::move(holds);
        database.Put(id, thing);
    }

    // In place of an earlier part of that id.
    void Add(uint32_t id, uint32_t parent, uint32_t place, DataID setupId, DataID map = 0) {
        // Keeps the ids unique, so a second call changes a part instead of adding another.
        Remove(id);
        AppearanceSet& part = parts.emplace_back();
        part.id = id;
        part.parentId = parent;
        part.place = place;
        part.setup = setupId;
        part.animMap = map;
    }
    void Remove(uint32_t id) {
        std::erase_if(parts, [id](const AppearanceSet& each) { return each.id == id; });
    }
    // As one that was loaded, with its parts tied together.
    VisualDesc Look() const {
        VisualDesc::Parts table(16);
        for (const AppearanceSet& each : parts)
            table.Insert(each.id, each);
        std::vector<uint8_t> bytes(4);
        // The record begins with a word that says which fields follow; here it is the table of
        // parts alone.
        const uint32_t present = 0x200;
        std::memcpy(bytes.data(), &present, 4);
        const std::vector<uint8_t> packed = Packed(table);
        bytes.insert(bytes.end(), packed.begin(), packed.end());
        VisualDesc look;
        EXPECT_TRUE(look.UnPack(bytes));
        // Set after reading, as the bytes above do not have it.
        look.behaviorTable = behaviorTable;
        return look;
    }
    // Each call makes a new body from the list as it is now, or none if the list makes no sense.
    RefHandle<VisualObject> Make() { return bodies.CreateVisualObject(&owner, Look()); }
    // JointPlaces is called first, and its result dropped, so that the place is read after the
    // joints were asked for.
    static Vector MiddleOf(const VisualObjectHolder& holder) {
        (void)holder.JointPlaces();
        return holder.GetParts().back()->Place().origin;
    }

    std::vector<AppearanceSet> parts;
    DataID behaviorTable = 0;
    // It keeps its bodies apart from those of other tests, as each test has a cache of its own.
    VisualObjectCache bodies;
    Owner owner;
};

TEST_F(BodyTest, AreSharedByEqualThings) {
    // The last argument asks for a body that may be shared. With false each call makes another
    // one, which the cache does not count.
    RefHandle<VisualObject> tree = bodies.GetVisualObject(&owner, Figure, true);
    ASSERT_TRUE(tree);
    EXPECT_EQ(tree, bodies.GetVisualObject(nullptr, Figure, true));
    EXPECT_NE(tree, bodies.GetVisualObject(&owner, Figure, false));
    EXPECT_EQ(tree->GetOwner(), nullptr) << "who is shared belongs to nobody";
    // A change would show in all who share it, so it is refused.
    EXPECT_FALSE(tree->UpdateFromDescription(Look(), true));
    EXPECT_EQ(bodies.SharedCount(), 1u);
    tree.Release();
    // The cache does not keep a body alive by itself: with the last handle the entry is gone.
    EXPECT_EQ(bodies.SharedCount(), 0u);

    VisualDesc look = Look();
    // A stored description can be asked for by its id just like a setup, and brings its held parts
    // along.
    database.Put(Looks, look);
    EXPECT_EQ(bodies.GetVisualObject(nullptr, Looks, false)->Root().GetChildren().size(), 1u);
    // No id, the id of a mesh, and an id without a record. None of them may leave an entry in the
    // cache.
    for (const DataID none : {DataID{0}, Cube, Figure + 50})
        EXPECT_FALSE(bodies.GetVisualObject(nullptr, none, true)) << none;
    EXPECT_EQ(bodies.SharedCount(), 0u);
}

TEST_F(BodyTest, LeaveNothingBehind) {
    // These handles keep both records loaded, so their counts can be compared before and after.
    const auto figure = FetchData<SetupData>(Figure);
    const auto cube = FetchData<Mesh>(Cube);
    const int32_t figures = figure->References(), cubes = cube->References();
    {
        std::vector<RefHandle<VisualObject>> crowd;
        for (int i = 0; i < 1000; i++) {
            // Half of them are bodies of their own and the other half is one shared body.
            crowd.push_back(i % 2 ? Make() : bodies.GetVisualObject(nullptr, Figure, true));
            ASSERT_TRUE(crowd.back());
        }
        // 500 own bodies and the shared one make at least 501 references more.
        EXPECT_GT(figure->References(), figures + 500);
    }
    EXPECT_EQ(figure->References(), figures);
    EXPECT_EQ(cube->References(), cubes);
    EXPECT_EQ(bodies.SharedCount(), 0u);

    auto outlasts = std::make_unique<VisualObjectCache>();
    const auto last = outlasts->GetVisualObject(nullptr, Figure, true);
    // The body goes on living without its cache, and when it ends later it must not look for that
    // cache.
    outlasts.reset();
    EXPECT_TRUE(last->Setup());
}

TEST_F(BodyTest, CarryScaledPartsOnScaledBones) {
    // The jewel hangs on the sword and the sword on the figure, so places have to be carried
    // through two steps.
    Add(Set, Held, InHand, Jewel);
    const auto body = Make();
    ASSERT_TRUE(body);
    const VisualObjectHolder& root = body->Root();
    // The hand is 2 x 0.5 to the right. What it holds stands a metre in front of it, half as large, and its own place
    // half a metre above that.
    EXPECT_TRUE(root.JointPlaces()[1].origin.IsEqual({1, 0, 0}));
    // Scales multiply along the bones: 2 for the root times 2 for the hand.
    EXPECT_TRUE(root.JointPlaces()[1].scale.IsEqual({4, 4, 4}));
    const VisualObjectHolder& sword = *root.GetChildren()[0];
    EXPECT_TRUE(MiddleOf(sword).IsEqual({1, 1, 0}));
    // Only the scale of the holding point counts for what is held. The 4 of the hand is not handed
    // on.
    EXPECT_TRUE(sword.GetParts()[0]->Place().scale.IsEqual({0.5f, 0.5f, 0.5f}));
    // The sword holds it a metre up, and that metre is halved with the sword.
    EXPECT_TRUE(MiddleOf(*sword.GetChildren()[0]).IsEqual({1, 1, 0.5f}));

    Frame place, relative;
    // The head is at 0.5 * 2 = 1, and the offset of 0.25 is added without the scale of the bone.
    EXPECT_TRUE(body->FindHoldingPoint(OnHead, place) && place.origin.IsEqual({0, 0, 1.25f}));
    EXPECT_FALSE(body->HasHoldingPoint(77));
    uint32_t nearest = 9;
    EXPECT_TRUE(root.FindNearestPart(Frame({0.9f, 0, 0}, {}), nearest, relative));
    // The hand, at x = 1, is closer to 0.9 than the root or the head.
    EXPECT_EQ(nearest, 1u);
    EXPECT_TRUE(relative.origin.IsEqual({}));

    // With a movement, all that hangs on a bone follows.
    const auto turned = FetchData<AnimData>(Put(Standing(3)));
    const PlayedAnimation playing[] = {{*turned}};
    body->PlayPose(playing);
    // The hand goes from x = 1 to 6. The jewel comes along and keeps its metre in front and its
    // half metre above.
    EXPECT_TRUE(root.JointPlaces()[1].origin.IsEqual({6, 0, 0}));
    EXPECT_TRUE(MiddleOf(*sword.GetChildren()[0]).IsEqual({6, 1, 0.5f}));
}

TEST_F(BodyTest, ChangeOnlyWhatDiffers) {
    Add(Worn, Body, OnHead, Hat);
    const auto body = Make();
    ASSERT_TRUE(body);
    VisualObjectHolder& root = body->Root();
    // Addresses are remembered, not values: they show whether a part was kept or made anew.
    const VisualPart* const own = root.GetParts().back().get();
    const VisualObjectHolder* const hat = root.FindById(Worn);
    const VisualPart* const ofHat = hat->GetParts().back().get();

    EXPECT_TRUE(body->UpdateFromDescription(Look(), true)) << "nothing has changed";
    // Changes the sword to a jewel together with an addition that cannot be made, so the whole
    // description is refused.
    Add(Held, Body, InHand, Jewel);
    Add(Set, Worn, 0, Jewel);
    EXPECT_FALSE(body->UpdateFromDescription(Look(), true)) << "a hat holds nothing";
    Remove(Set);
    EXPECT_TRUE(body->UpdateFromDescription(Look(), true));
    // Neither the refused description nor the accepted one may have replaced what stayed the same.
    EXPECT_EQ(root.GetParts().back().get(), own);
    EXPECT_EQ(root.FindById(Worn), hat);
    EXPECT_EQ(hat->GetParts().back().get(), ofHat);
    // The same id with another setup is another thing.
    EXPECT_EQ(root.FindById(Held)->Setup()->GetID(), Jewel);

    // The same id and setup at another place: the hat is moved, not made again.
    Add(Worn, Body, InHand, Hat);  // he takes it off
    Remove(Held);
    EXPECT_TRUE(body->UpdateFromDescription(Look(), false));
    EXPECT_EQ(root.GetChildren().size(), 1u);
    EXPECT_EQ(hat->GetParts().back().get(), ofHat);
    // Where the sword was: the hand at (1, 0, 0) and the metre in front of it.
    EXPECT_TRUE(MiddleOf(*hat).IsEqual({1, 1, 0}));
}

TEST_F(BodyTest, AreNoLargerByWhatIsLentToThem) {
    const auto body = Make();
    ASSERT_TRUE(body);
    const float height = body->GetHeight();
    // HoldThing answers with the number of what it attached, and 0 if it could not.
    ASSERT_NE(body->HoldThing(Hat, OnHead), 0u);
    // The description does not know of the hat. The height is compared after this update, with the
    // loan already made.
    ASSERT_TRUE(body->UpdateFromDescription(Look(), false));
    EXPECT_EQ(body->GetHeight(), height);
}

// Whoever hears that an effect changes the look asks for another one, while that effect is still beginning.
TEST_F(BodyTest, MayGetAnotherLookFromTheirEffects) {
    constexpr uint32_t Ghost = 8, Clothes = 0x22000001, Shroud = 0x22000002;
    // Calls back into the body from within its own report. It keeps the tables it was told of, so
    // that what is put on and taken off can be compared at the end.
    struct Wearer final : IBodyOwner {
        const Position& GetPosition() const override { return position; }
        void AddAppliedLayer(uint32_t table, const AppliedAppearanceKey&) override {
            worn.insert(table);
            // Cleared before the call, not after it: the update may report layers again, and these
            // must not ask once more.
            if (std::exchange(isAsking, false)) {
                EXPECT_TRUE(body->UpdateFromDescription(look, true));
            }
        }
        void RemoveAppliedLayer(uint32_t table, const AppliedAppearanceKey&) override { worn.erase(table); }

        Position position;
        VisualDesc look;
        std::set<uint32_t> worn;
        bool isAsking = true;
        // Declared last, so it is released first, while the other members that it may still report
        // to exist.
        RefHandle<VisualObject> body;
    } wearer;
    FxEntryArray entries;
    // Two entries, so that the look changes at the first while the second has yet to begin.
    for (const uint32_t table : {Clothes, Shroud}) {
        FxEntry entry;
        entry.description.lookTable = table;
        entry.description.lookKey = 1;
        (void)entries.Add(entry);
    }
    wearer.look = Look();
    // The description that is asked for later has the effect as well, so the update gives no
    // reason to end it.
    wearer.look.FindPart(VisualDesc::BuiltInPart)->effects.Insert(Ghost, entries);
    wearer.body = bodies.CreateVisualObject(&wearer, wearer.look);
    ASSERT_TRUE(wearer.body);
    wearer.body->ApplyEffect(Ghost, 1);
    // Shows that the report came and the update was really made in between.
    EXPECT_FALSE(wearer.isAsking);
    EXPECT_TRUE(wearer.body->GetEffects()->IsPlaying(Ghost));
    EXPECT_EQ(wearer.worn, (std::set{Clothes, Shroud}));
    wearer.body->RemoveEffect(Ghost);
    // Each layer that was put on is also taken off, in spite of the update between.
    EXPECT_TRUE(wearer.worn.empty());
    // One more step, to see that nothing which is gone is still being moved.
    wearer.body->Animate(0.1f, true);
}

TEST_F(BodyTest, ComeToLifeWithALaterDescription) {
    const auto body = bodies.GetVisualObject(&owner, Figure, false);
    // A body made from a setup alone has no sequencer; the description brings it, together with
    // the sword.
    ASSERT_TRUE(body && !body->GetSequencer());
    ASSERT_TRUE(body->UpdateFromDescription(Look(), true));
    EXPECT_TRUE(body->GetSequencer());
    EXPECT_EQ(body->Root().GetChildren().size(), 1u);
}

TEST_F(BodyTest, AskAgainForAControllerThatWasMissing) {
    int asked = 0;
    // Counts the questions and never has an answer.
    bodies.surroundings.makeController = [&](DataID, VisualObject&) { return asked++, nullptr; };
    const auto body = Make();
    for (int i = 0; i < 2; i++)
        EXPECT_FALSE(body->SetMotionSystem(0x32000009));
    // A failure is not remembered, so a controller that turns up later can still be found.
    EXPECT_EQ(asked, 2);
}

TEST_F(BodyTest, AreNotMadeOfWhatIsMissing) {
    struct {
        uint32_t parent, place;
        DataID setup;
        const char* why;
    } const cases[] = {{Body, InHand, Figure + 50, "there is no such thing"},
                       {Body, 55, Hat, "there is no such place"},
                       {Body, 9, Hat, "the place is on no bone"},
                       {Held, OnHead, Hat, "a sword has no head"}};
    for (const auto& each : cases) {
        // Takes the place of the one before, so each case has a single fault.
        Add(Worn, each.parent, each.place, each.setup);
        EXPECT_FALSE(Make()) << each.why;
    }
    // Here the setup can be read, but the mesh that it names is missing.
    SetupData broken;
    broken.parts = {Missing};
    database.Put(Jewel, broken);
    EXPECT_FALSE(bodies.GetVisualObject(nullptr, Jewel, false));
    EXPECT_FALSE(bodies.CreateVisualObject(nullptr, {}));
}

TEST_F(BodyTest, AreMetByRays) {
    const auto body = Make();
    ASSERT_TRUE(body);
    float distance;
    DataID mesh;
    // The sword's square reaches half a metre from (1, 1, 0); the head's two metres, at the height of 1.
    EXPECT_TRUE(body->Root().PickNearest(Ray::Between({1.4f, 1.4f, 0.5f}, {1.4f, 1.4f, -3}), distance, mesh));
    EXPECT_NEAR(distance, 0.5f, 0.01f);
    EXPECT_EQ(mesh, Cube);
    // This one passes through both: the head after 3 - 1 = 2 and the sword after 3. The nearer one
    // counts.
    EXPECT_TRUE(body->Root().PickNearest(Ray::Between({0.7f, 0.7f, 3}, {0.7f, 0.7f, -3}), distance, mesh));
    EXPECT_NEAR(distance, 2, 0.01f) << "the head is in front";
    EXPECT_FALSE(body->Root().PickNearest(Ray::Between({9, 9, 3}, {9, 9, -3}), distance, mesh));
    // After a miss the distance is 1 and there is no mesh, so the answer has to be looked at
    // before the distance.
    EXPECT_EQ(distance, 1);
    EXPECT_EQ(mesh, 0u);
}

TEST_F(BodyTest, KeepOnlyAnimationsThatPlay) {
    enum : uint32_t { Move = 0x40000001, Wave = 12 };
    constexpr DataID Table = 0x44000001, Words = 0x2F000001, Map = 0x22000001;
    AnimSystemTable words;
    words.motions.Insert(Move, {});
    // A one-shot motion ends by itself, while the base motion goes on.
    words.motions.Insert(Wave, {MotionKind::OneShot, 0});
    words.defaultElement = words.defaultMode = 1;
    database.Put(Words, words);
    database.Map(0x40000001, id_map::Motions, Words);
    BehaviorTable table;
    table.states.Insert({1, 1}, 0);
    // Move leads to animation 1 and Wave to animation 2. The map below turns these numbers into
    // Standing(1) and Standing(2), so the x of the root tells which one plays.
    table.motionAnimations.Insert({{1, 1}, Move}, {1, 0});
    table.motionAnimations.Insert({{1, 1}, Wave}, {2, 1});
    table.layerChannels = {0, 0};
    table.layerModes = {0, 0, 1};  // the last of them for no layer
    table.baseMotions = {Move};
    table.defaultMode = 1;
    database.Put(Table, table);
    AnimMap map;
    map.animations.Insert(1, Put(Standing(1)));
    map.animations.Insert(2, Put(Standing(2)));
    database.Put(Map, map);

    // Without the sword, the figure is the only thing that moves.
    Remove(Held);
    Add(Body, 0, 0, Figure, Map);
    // Before Make, because Look copies it into the description.
    behaviorTable = Table;
    const auto body = Make();
    ASSERT_TRUE(body && body->GetSequencer()->Table());
    body->Animate(0.1f, true);
    // Only the base motion has been needed so far, so the wave is not loaded yet.
    EXPECT_EQ(body->Root().CachedAnimations(), 1u);
    EXPECT_TRUE(body->Root().JointPlaces()[0].origin.IsEqual({1, 0, 0}));

    BehaviorParams wave(Wave);
    // The number by which the owner hears of this motion again.
    wave.requestId = 5;
    EXPECT_TRUE(body->PlayMotion(wave));
    body->Animate(0.4f, true);
    EXPECT_EQ(body->Root().CachedAnimations(), 2u);
    // On the way from 1 to 2, and more than half of it is done.
    EXPECT_GT(body->Root().JointPlaces()[0].origin.x, 1.5f);
    // Two more seconds, enough for the wave to end and its animation to be let go.
    for (int i = 0; i < 20; i++)
        body->Animate(0.1f, true);
    EXPECT_EQ(body->Root().CachedAnimations(), 1u) << "he has waved";
    // Told once, and only of the motion that had a request.
    EXPECT_EQ(owner.told, std::vector<uint32_t>{5});
}

TEST_F(BodyTest, FadeAsTheirParametersSay) {
    const auto body = Make();
    ASSERT_TRUE(body);
    EXPECT_EQ(body->GetOpacity(), 1);
    // The last argument is the time in seconds that the change takes.
    EXPECT_TRUE(body->SetMotionParameter(0, motion_parameter::Opacity, 0, 1));
    EXPECT_EQ(body->GetOpacity(), 1) << "it takes its time";
    body->Animate(0.25f, true);
    // A quarter of the second has passed, so a quarter of the way from 1 to 0 is done.
    EXPECT_NEAR(body->GetOpacity(), 0.75f, 0.001f);
    EXPECT_TRUE(body->SetMotionParameter(0, motion_parameter::Opacity, 1.5f, 0));
    // With no time it changes at once, and opacity ends at 1 although 1.5 was asked for. The red
    // part below has no such limit.
    EXPECT_EQ(body->GetOpacity(), 1);
    EXPECT_TRUE(body->SetMotionParameter(0, motion_parameter::RedPart, 1.5f, 0));
    EXPECT_EQ(body->GetColor().r, 1.5f) << "it glows";

    // Lights that hang on it: for ever, fading in and out, without time to do so.
    constexpr struct {
        float elapsed, duration, fade, left;
    } lights[] = {{1000, 0, 1, 1},     {0.5f, 10, 1, 0.5f}, {5, 10, 1, 1},
                  {9.5f, 10, 1, 0.5f}, {0.1f, 10, 5, 1},    {11, 10, 1, 0}};
    for (const auto& each : lights)
        EXPECT_NEAR(BodyAttachments::IntensityAt(each.elapsed, each.duration, each.fade), each.left, 0.001f);

    // Small things end at 20 metres; others as their setup says, and farther away when they are larger.
    EXPECT_EQ(body->GetDrawDistance({.scale = {0.01f, 0.01f, 0.01f}}), 20);
    // Twice as large is seen from about twice as far; 1.9 leaves a little room.
    EXPECT_GT(body->GetDrawDistance({.scale = {2, 2, 2}}), body->GetDrawDistance({}) * 1.9f);
}

TEST_F(BodyTest, ShowTheLevelsOfTheChosenDetail) {
    Preferences::Create();
    const auto body = Make();
    ASSERT_TRUE(body);
    PartArray& mesh = body->Root().GetParts().back()->Mesh();
    mesh.data->levels->SetCount(2);
    for (uint32_t i = 0; i < 2; i++) {
        DynamicBufferArray& level = mesh.data->levels->levels[i];
        ASSERT_TRUE(level.Resize(1));
        // The batch takes the material with its own level's number, so the instance that was used
        // shows which level was drawn.
        level.entries[0].id = i;
        // The bits are the lists: 4 is list 2 alone, and 7 is the lists 0 to 2.
        level.lists = i == 0 ? 4 : 7;  // the finer one for the best detail alone
    }
    mesh.data->levels->RebuildLists();
    constexpr struct {
        uint32_t chosen;
        ThingReach reach;
        // Expected to be the finer level only for the best choice, and not even then when the
        // thing is there just for its shadow.
        bool isFine;
    } Pictures[] = {{0, ThingReach::Own, false},
                    {1, ThingReach::Own, false},
                    {2, ThingReach::Own, true},
                    {2, ThingReach::Shadows, false}};
    for (const auto& [chosen, reach, isFine] : Pictures) {
        ChoiceOption(OptionNamed("ModelDetail")).Select(chosen);
        // New instances for each picture, since one that was drawn before would still have
        // something in Drawn.
        mesh.materials->entries = std::vector<PartMaterial>(2);
        for (PartMaterial& each : mesh.materials->entries) {
            each.instance = MakeRef<MaterialInstance>();
            each.instance->SetMaterial(MakeRef<Material>());
        }
        RenderFrame frame;
        frame.thingReach = reach;
        body->Draw(frame, {.position = owner.position});
        const auto isDrawn = [&mesh](size_t level) {
            return mesh.materials->entries[level].instance->Drawn() != nullptr;
        };
        EXPECT_EQ(isDrawn(0), isFine) << chosen;
        EXPECT_EQ(isDrawn(1), !isFine) << chosen;
    }
    Preferences::Destroy();
}

TEST_F(BodyTest, LookAtWhatTheyHeed) {
    const auto body = Make();
    ASSERT_TRUE(body);
    using motion_parameter::LookHeading, motion_parameter::LookPitch;
    LookAtController gaze;
    // A place that far from the owner, in his own cell, with the height of who stands there.
    const auto target = [this](const Vector& way) {
        return LookAtController::Target{Position(owner.position.cellId, Frame(owner.position.frame.origin + way, {})),
                                        2};
    };
    const auto look = [&](float seconds, const Vector& way, bool isPlayer = false) {
        return gaze.Update(seconds, *body,
                           {.position = owner.position, .height = 1, .isPlayer = isPlayer, .target = target(way)});
    };
    // The turn takes half a second. The eight steps below make 0.8, so the head has arrived by the
    // end.
    gaze.SetTarget(static_cast<InstanceID>(7), 0.5f, *body);
    float before = 0;
    for (int i = 0; i < 8; i++) {
        EXPECT_TRUE(look(0.1f, {-3, 3, 3}));
        const float heading = body->GetMotionParameter(LookHeading);
        EXPECT_GE(heading, before);
        // An even turn would take 0.7854 / 5, about 0.16, in each step; 0.3 leaves room for one
        // that is quicker in the middle.
        EXPECT_LT(heading - before, 0.3f) << "his head does not jerk";
        before = heading;
    }
    // Forward is +y, so three to the left and three ahead is an eighth of a full turn; left counts
    // as positive.
    EXPECT_NEAR(before, 0.7854f, 0.01f) << "to the left";
    // Three up over the way along the ground, the root of 3 * 3 + 3 * 3: about 0.707.
    EXPECT_NEAR(body->GetMotionParameter(LookPitch), 3 / std::sqrt(18.0f), 0.01f);
    gaze.Clear(0.5f);
    for (int i = 0; i < 8; i++) {
        EXPECT_TRUE(gaze.Update(0.1f, *body, {.position = owner.position}));
        // The body's own parameters have to move on as well for the head to come back to 0.
        body->UpdateParameters(0.1f);
    }
    EXPECT_EQ(body->GetMotionParameter(LookHeading), 0) << "nobody is there any more";
    // Clear has dropped the target, so the next part needs it again.
    gaze.SetTarget(static_cast<InstanceID>(7), 0.5f, *body);

    // The player loses sight of what is behind him; others go on trying.
    for (int i = 0; i < 30; i++)
        EXPECT_TRUE(look(0.1f, {1, -3, 0}));
    // The same place as in the 30 steps before; only being the player makes the difference, and
    // the target is dropped with it.
    EXPECT_FALSE(look(0.1f, {1, -3, 0}, true));
    EXPECT_EQ(gaze.GetTarget(), InstanceID::Null);

    // With no target, the way the camera looks turns the player's head. Two seconds are enough for
    // it to come to rest.
    const auto follow = [&](const Vector& way) {
        for (int i = 0; i < 20; i++) {
            (void)gaze.Update(0.1f, *body, {.position = owner.position, .isPlayer = true, .cameraWay = way});
            body->UpdateParameters(0.1f);
        }
        return body->GetMotionParameter(LookHeading);
    };
    gaze.Clear(0.5f);
    EXPECT_NEAR(follow({0, 1, 0}), 0, 0.01f) << "a camera behind him looks where he does";
    // The camera looks ahead and to the right, and so does he.
    EXPECT_NEAR(follow(Vector{1, 1, 0}.Normalized()), -0.7854f, 0.01f);
    // This camera looks back and to the right, so it stands before him on his left, and that is
    // where he turns.
    EXPECT_NEAR(follow(Vector{1, -1, 0}.Normalized()), 0.7854f, 0.01f) << "into a camera before him";
    gaze.SetGaze({.wanders = false});
    // The same direction turned his head before; without wandering he looks straight ahead.
    EXPECT_NEAR(follow({1, 1, 0}), 0, 0.01f);
}

}  // namespace
