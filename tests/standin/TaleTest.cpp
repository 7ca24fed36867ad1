// The tale of the Lantern by the sample's own rules, for somebody who is carried from place to place and answers what
// he is asked.

#include "client/qualities/records/ExaminationProfile.h"
#include "client/qualities/records/gmQuestInfo.h"
#include "standin/game/Ground.h"
#include "tests/standin/SampleRealm.h"
#include "tools/scriptmaker/ScriptRunner.h"

namespace {

// Leads one player through the tale and checks what she is told against what the realm holds.
// Passes turns the realm, then HearAll empties her message queue and Hear sorts script calls into
// the fields below, which the tests' conditions read. What she does goes the other way: GoTo moves
// her directly in the realm, while answers, purchases and uses are sent as script calls. Texts
// pile up in heard until GoTo clears it, so a test first goes somewhere and then listens.
class TaleTest : public SampleWorld {
protected:
    // What scripts say to each other (sample/scripts/realm/calls.orn).
    enum : uint32_t {
        // Some numbers appear twice, such as 0x0101 for Answers and Question. The direction tells
        // them apart: one is what she sends, the other what she is told.
        Answers = 0x0101,
        GivesUp = 0x0102,
        Uses = 0x0304,
        Buys = 0x0404,
        Makes = 0x0501,
        Reads = 0x0C21,
        Book = 0x0C21,
        Strikes = 0x0801,
        Examines = 0x0A01,
        Description = 0x0A01,
        Wakes = 0x0802,
        Question = 0x0101,
        Quest = 0x0102,
        Scenes = 0x0104,
        Crossing = 0x0107,
        Hour = 0x01F0,
        Death = 0x0803,
        Speech = 0x0201,
        Catalog = 0x0401,
        Store = 0x0402,
        Practises = 0x0812,
    };

    void SetUp() override {
        SampleWorld::SetUp();
        Enter();
    }
    void Enter() {
        isConnected = false;
        // Question and hour start again from zero, as a positive hour is the sign that the world
        // has spoken to her. What she has heard, her quests and the other flags outlast a new
        // connection; a test that must not see old ones clears them itself.
        question = 0;
        hour = 0;
        ASSERT_TRUE(Connect().IsSuccess());
        ASSERT_TRUE(Passes([&] { return isConnected; }));
        ASSERT_TRUE(SendEnterWorld(Anna, "traveller"));
        ASSERT_TRUE(Passes([&] { return hour > 0; })) << "the world speaks to her";
        ASSERT_TRUE(SendSceneDrawn());
    }
    // --- what she hears ---
    bool Passes(const std::function<bool()>& holds, double seconds = 20) {
        // The order matters: the realm moves, her messages are taken in, and only then is the
        // condition looked at. Wait runs the same way, so whatever is said while waiting is
        // remembered too.
        return Until([&] { return realm->Turn(network.now), HearAll(), holds(); }, seconds);
    }
    void Wait(double seconds) {
        (void)Passes([] { return false; }, seconds);
    }
    void HearAll() {
        constexpr uint32_t OwnScript = 0x10066, Text = 0x100C6, Way = 0x10083;
        while (const RefHandle<NetBlob> message = queues[queue_id::Glue].TakeFirst()) {
            PackCursor cursor = PackCursor::ToUnPack(message->GetData());
            uint32_t opcode = 0, number = 0;
            PackBuffer call;
            StringInfo text;
            // The number is read just to get past it to the contents. A message too short for both
            // is dropped.
            if (!PackFields(cursor, opcode, number)) continue;
            // Stays set until a test clears it, however many other messages follow.
            isLed |= opcode == Way;
            if (opcode == Text && text.Serialize(cursor)) heard.insert(text.GetToken());
            if (opcode == OwnScript && call.Serialize(cursor)) Hear(call);
        }
    }
    void Hear(PackBuffer& call) {
        OrnHandle handle = NullHandle;
        int32_t what = 0;
        int64_t speaker = 0;
        OrnObjectTable& objects = runner.Machine().Objects();
        // A call carries a packed object with the arguments, followed by the number of what is
        // told. The arguments are themselves a buffer, held in the runner's object table, and are
        // taken out one after the other below.
        if (!call.TakeObject(objects, handle) || !call.Take(what)) return;
        PackBuffer& said = *NativeClass<PackBuffer>::From(*objects.EntryObject(handle));
        told.insert(static_cast<uint32_t>(what));
        // The number of the question comes before its text and is kept for Answer. A later
        // question replaces it, so a test that wants to answer an earlier one has to save it. The
        // numbers compared here all differ, so no two branches take arguments from the same call.
        if (what == Question && said.Take(question)) Remember(said);
        if (what == Speech && said.Take(speaker)) Remember(said);
        if (what == Death) (void)said.Take(isDead);
        isReading |= what == Book;
        crossings += what == Crossing;
        if (what == Store) (void)said.Take(isShopOpen);
        if (what == Scenes) (void)said.Take(scenes);
        if (what == Hour) (void)(said.Take(day) && said.Take(hour) && said.Take(pace));
        // Two objects follow the speaker, and both are read into the same handle: the first is
        // merely passed over, the second holds the properties whose texts count as heard.
        if (what == Description && said.Take(speaker) && said.TakeObject(objects, handle) &&
            said.TakeObject(objects, handle)) {
            for (const auto& each : NativeClass<ExaminationProfile>::From(*objects.EntryObject(handle))->properties)
                heard.insert(each.text.GetToken());
        }
        if (what == Quest && said.TakeObject(objects, handle)) {
            const gmQuestInfo& quest = *NativeClass<gmQuestInfo>::From(*objects.EntryObject(handle));
            // A newer state of a quest replaces the older one, so the map shows where each stands
            // now and not how it got there.
            quests[quest.questId] = quest;
        }
    }
    void Remember(PackBuffer& said) {
        OrnHandle handle = NullHandle;
        OrnObjectTable& objects = runner.Machine().Objects();
        ASSERT_TRUE(said.TakeObject(objects, handle));
        heard.insert(NativeClass<StringInfo>::From(*objects.EntryObject(handle))->GetToken());
    }
    // Somebody says it, asks it, or it is told.
    bool Hears(const char* text, double seconds = 20) {
        // Passes at once if the text has been heard since heard was last cleared. To expect
        // silence, clear it first; the full time is then spent waiting.
        return Passes([&] { return heard.contains(StringHash(text)); }, seconds);
    }
    // What her journal tells her to do next.
    bool Notes(const char* text) {
        constexpr uint32_t Light = 1;
        // Looks at the present entry, so a step she has already gone past no longer matches.
        // Asking for a quest she has not been told of creates an empty one, which does no harm
        // here.
        return Passes([&] { return quests[Light].journal.GetToken() == StringHash(text); });
    }

    // --- what she does ---
    standin::Being& At(const char* name) const { return *realm->Find(PString(name)); }
    standin::Being& Self() const { return *realm->Find(Anna); }
    void GoTo(const char* name, float beside = 1) {
        // Cleared before she is moved, so that a greeting on her arrival is kept and one from the
        // last place is not mistaken for it.
        heard.clear();
        Position place = At(name).GetPlace();
        place.frame.origin.y -= beside;
        Self().Put(place);
        EXPECT_TRUE(SendSceneDrawn());
    }
    bool Has(const char* thing) { return IdIn(Anna, thing) != 0; }
    void Give(const char* thing) { realm->Make(thing)->PutInto(Anna); }
    // To a question that somebody asks her.
    bool Says(bool yes, const char* to) { return Hears(to) && Answer(yes); }
    bool Answer(bool yes) {
        PackBuffer answer;
        return answer.Append(question) && answer.Append(int32_t{yes}) && SendToScript(Answers, answer, false);
    }
    static int32_t Number(const standin::Being& being, uint32_t property) {
        int32_t value = 0;
        (void)being.GetQualities().InqInt(property, value);
        return value;
    }
    // Gives 0 when there is no such thing, which is what Has relies on. Of several, the last one
    // visited is taken.
    int64_t IdIn(InstanceID container, const char* thing) {
        int64_t found = 0;
        realm->ForEachBeing([&](const standin::Being& each) {
            if (each.Container() == container && each.name == thing) found = static_cast<int64_t>(each.id);
        });
        return found;
    }
    // For as much as it costs at the miller's.
    bool Buy(const char* ware, int32_t price) {
        PackBuffer wish;
        return wish.Append(IdIn(At("miller").id, ware)) && wish.Append(int32_t{1}) && wish.Append(price) &&
               wish.Append(int32_t{0}) && SendToScript(Buys, wish, false);
    }
    // Of her brass, at the forge.
    bool MakeRing() {
        constexpr int32_t Ring = 201;
        PackBuffer wish;
        return wish.Append(Ring) && wish.Append(int32_t{1}) && wish.Append(IdIn(Anna, "brass")) &&
               SendToScript(Makes, wish, false);
    }
    bool IsNear(float x, float y) const {
        // Within 2 on the ground; height does not count.
        return Self().GetPlace().HorizontalDistance(standin::ground::PlaceAt(x, y, 0)) < 2;
    }

    ScriptRunner runner;  // reads what scripts say

    // The latest word on each, except crossings, which counts every one she is told of.
    int32_t question = 0, day = 0, scenes = 0, isDead = 0, isShopOpen = 0, crossings = 0;
    double hour = 0, pace = 0;
    bool isLed = false, isReading = false;
    std::set<uint32_t> heard;  // texts
    std::set<uint32_t> told;   // what her script has been told
    std::map<uint32_t, gmQuestInfo> quests;
};

TEST_F(TaleTest, LeadsFromTheGuardToTheLight) {
    GoTo("guard", 3);
    ASSERT_TRUE(Says(true, "GuardAsks"));
    EXPECT_TRUE(Notes("NextOil"));
    EXPECT_EQ(scenes, 1);
    GoTo("miller");
    ASSERT_TRUE(Says(true, "MillerAsks"));
    EXPECT_TRUE(Passes([&] { return isShopOpen; }));
    ASSERT_TRUE(Buy("oil", 3));
    EXPECT_TRUE(Passes([&] { return Has("oil"); }));
    EXPECT_TRUE(Notes("NextIsland"));

    GoTo("ferryman");
    ASSERT_TRUE(Says(true, "FerryAsksIsland"));
    EXPECT_TRUE(Passes([&] { return IsNear(1186, 1711); })) << "the ferryman rows her to the island";
    GoTo("hermit");
    EXPECT_TRUE(Hears("HermitConfesses"));
    EXPECT_TRUE(Notes("NextMine"));
    EXPECT_EQ(scenes, 2);
    GoTo("ferryman_island");
    ASSERT_TRUE(Says(true, "FerryAsksMine"));
    EXPECT_TRUE(Passes([&] { return IsNear(1108.5f, 1815); })) << "and on to the mine";
    EXPECT_FALSE(Hears("FerryAsksBack", 4)) << "she has only just come";

    GoTo("brass_heap");
    ASSERT_TRUE(Says(true, "BrassAsks"));
    EXPECT_TRUE(Passes([&] { return Has("brass"); }));
    EXPECT_TRUE(Notes("NextForge"));
    // She walks off in 16 steps of 1.1, about 17.6 in 6.4 seconds, so that the pale thing has to
    // follow. One leap would not show whether it keeps its distance.
    for (int step = 0; step < 16; step++) {
        Position place = Self().GetPlace();
        place.frame.origin.y -= 1.1f;
        Self().Put(place);
        Wait(0.4);
    }
    const float behind = At("pale").GetPlace().Distance(Self().GetPlace());
    EXPECT_TRUE(behind > 4 && behind < 14) << "the pale thing is " << behind << " m behind her";
    // Leaves room for the wounds of the hunt, which goes on until she has struck back and it lets
    // go.
    Self().GetQualities().SetInt(int_property::Health, 1000);
    const auto harm = [this] { return Number(Self(), int_property::Harm); };
    EXPECT_EQ(harm(), 0);
    EXPECT_TRUE(Hears("PaleHunts", 60)) << "she has stayed for too long";
    EXPECT_TRUE(Passes([&] { return harm() > 0; }));
    PackBuffer foe;
    ASSERT_TRUE(foe.Append(static_cast<int64_t>(At("pale").id)) && SendToScript(Strikes, foe, false));
    EXPECT_TRUE(Hears("PaleLetsGo", 60));
    // Taken after it has let go, so that healing is seen against a value that no longer grows.
    const int32_t hurt = harm();
    EXPECT_TRUE(Passes([&] { return harm() < hurt; })) << "wounds heal";

    GoTo("smith");
    ASSERT_TRUE(Says(true, "SmithAsks"));
    ASSERT_TRUE(MakeRing());
    EXPECT_TRUE(Hears("SmithMends"));
    EXPECT_TRUE(Has("ring"));
    EXPECT_FALSE(Has("brass"));
    EXPECT_TRUE(Notes("NextTower"));
    ASSERT_TRUE(SendTarget(At("smith").id));
    EXPECT_TRUE(Hears("SmithKnows"));

    EXPECT_LT(pace, 0.01) << "the evening waits";
    // Measured while the lamp is still dark, to be compared with where the woman stands once
    // people have come.
    const float before = At("woman").GetPlace().Distance(At("guard").GetPlace());
    GoTo("great_lamp");
    ASSERT_TRUE(Says(true, "LampAsks"));
    EXPECT_TRUE(Notes("LightDone"));
    EXPECT_FALSE(Has("oil") || Has("ring"));
    EXPECT_TRUE(Hears("LandAnswers", 40));
    EXPECT_GT(pace, 10) << "it becomes dusk";
    constexpr uint32_t Burning = 0x100A;
    for (const char* const each : {"great_lamp", "door_lantern"})
        EXPECT_TRUE(Passes([&] { return At(each).Describe().physics.effects.Find(Burning); })) << each;
    EXPECT_TRUE(Passes([&] { return At("woman").GetPlace().Distance(At("guard").GetPlace()) < before - 10; }, 60))
        << "people come to the green";
    // Time passes through three paces: it all but stands still until the lamp is lit, hurries
    // through dusk at more than 10, and runs at 1 once night has come.
    EXPECT_TRUE(Passes([&] { return hour > 0.9 && pace == 1; }, 90)) << "and the night goes on";
    GoTo("guard", 3);
    EXPECT_TRUE(Hears("GuardSees"));

    // Somebody new comes while it burns.
    Self().AsVisitor()->character.kept.Clear();
    GoTo("miller");
    EXPECT_TRUE(Hears("MillerSees"));
    Give("oil");
    GoTo("guard", 3);
    ASSERT_TRUE(Says(true, "GuardAsksForMore"));
    EXPECT_TRUE(Notes("NextIsland"));
    Give("ring");
    EXPECT_TRUE(Notes("NextTower"));
    GoTo("great_lamp");
    ASSERT_TRUE(Says(true, "LampAsksAnew"));
    EXPECT_TRUE(Notes("LightDone"));
    // The order is the point: the lantern burns already, so it must first be seen to go out and
    // then to burn again.
    for (const bool burns : {false, true})
        EXPECT_TRUE(Passes(
            [&] { return (At("door_lantern").Describe().physics.effects.Find(Burning) != nullptr) == burns; }, 40))
            << burns;
    EXPECT_TRUE(Hears("LandAnswers", 40));
    EXPECT_EQ(pace, 1) << "nobody's night is shorter for it";
}

TEST_F(TaleTest, ASecondClickLeadsToWhateverIsFar) {
    // From 9 away, the target is the first click and the wish the second. She must be shown the
    // way and not be told that it is too far. The flag is cleared each round, or the first success
    // would count for the others.
    for (const auto& [name, wish] : {std::pair("guard", Uses), {"chest", Uses}, {"keepers_book", Reads}}) {
        GoTo(name, 9);
        isLed = false;
        PackBuffer wanted;
        ASSERT_TRUE(SendTarget(At(name).id) && wanted.Append(static_cast<int64_t>(At(name).id)));
        ASSERT_TRUE(SendToScript(wish, wanted, false));
        EXPECT_TRUE(Passes([&] { return isLed; })) << name;
        EXPECT_FALSE(Hears("TooFar", 2)) << name;
    }
    EXPECT_FALSE(isReading);
    // The wish sent from afar is still open, so coming near is enough to start her reading.
    GoTo("keepers_book");
    EXPECT_TRUE(Passes([&] { return isReading; })) << "without another click";
    // People answer whoever comes to them so, however long it takes.
    GoTo("hunter", 100);
    PackBuffer wanted;
    ASSERT_TRUE(wanted.Append(static_cast<int64_t>(At("hunter").id)) && SendToScript(Uses, wanted, false));
    EXPECT_FALSE(Hears("HunterTells", 30));
    GoTo("hunter", 7);
    EXPECT_TRUE(Hears("HunterTells", 2));
    // Here she sends the target alone, with no wish after it, and so she does hear that it is too
    // far.
    GoTo("guard", 9);
    ASSERT_TRUE(SendTarget(At("guard").id));
    EXPECT_TRUE(Hears("TooFar"));
}

TEST_F(TaleTest, PeopleAnswerWhoeverHasBeenLedToThem) {
    GoTo("guard", 3);
    // Once refused, the guard no longer asks of his own accord. A question heard below can then
    // only come from her wish.
    ASSERT_TRUE(Says(false, "GuardAsks"));
    for (const auto& [name, answer] : {std::pair("guard", Question), {"miller", Catalog}}) {
        GoTo(name, 9);
        // GoTo clears the texts but not told, so a catalog or question from before has to be
        // removed here.
        told.clear();
        PackBuffer wanted;
        ASSERT_TRUE(wanted.Append(static_cast<int64_t>(At(name).id)) && SendToScript(Uses, wanted, false));
        Wait(1);
        EXPECT_FALSE(told.contains(answer)) << name;
        GoTo(name, 3);
        EXPECT_TRUE(Passes([&] { return told.contains(answer); })) << name;
    }
}

// What has no part of its own would look, and sound, like all of its class.
TEST_F(TaleTest, EverythingLooksAsItsTextSays) {
    for (const auto& [name, text] : book.All()) {
        VisualDesc whole;
        const VisualDesc& own = text.body.visual;
        // A text may have no looks of its own. If it has some, merging them into an empty
        // description must yield a root part.
        EXPECT_TRUE(own.IsEmpty() || (own.Merge(whole) && whole.RootPart())) << name.Text();
    }
}

TEST_F(TaleTest, BearsWithWhoDoesEverythingWrong) {
    GoTo("great_lamp");
    EXPECT_TRUE(Hears("LampDark"));
    GoTo("guard", 3);
    ASSERT_TRUE(Says(false, "GuardAsks"));
    GoTo("smith");
    EXPECT_TRUE(Hears("SmithTells"));
    GoTo("guard", 3);
    EXPECT_TRUE(Hears("GuardKnows"));
    EXPECT_FALSE(Hears("GuardAsks", 4)) << "he has been told no";
    // His silence after a no holds for her coming by; a click makes him ask again.
    ASSERT_TRUE(SendTarget(At("guard").id));
    ASSERT_TRUE(Says(true, "GuardAsks"));
    ASSERT_TRUE(Notes("NextOil"));

    // She walks away from the ferryman, and answers him there.
    GoTo("ferryman");
    ASSERT_TRUE(Hears("FerryAsksIsland"));
    // The question is heard but left open, so that the answer is sent from beside the sheep, too
    // far from the ferryman.
    GoTo("sheep", 3);
    ASSERT_TRUE(Answer(true));
    EXPECT_TRUE(Hears("AnswerIsFar"));

    Self().GetQualities().SetInt(int_property::Money, 2);
    GoTo("miller");
    ASSERT_TRUE(Says(true, "MillerAsks"));
    EXPECT_TRUE(Passes([&] { return isShopOpen; }));
    // The wish itself goes out, hence the assertion; it is the 3 coins against her 2 that keep the
    // oil from her.
    ASSERT_TRUE(Buy("oil", 3));
    EXPECT_FALSE(Passes([&] { return Has("oil"); }, 3)) << "she has two coins";
    GoTo("smith");
    EXPECT_TRUE(Hears("SmithWants"));
    Give("ring");
    GoTo("great_lamp");
    EXPECT_TRUE(Hears("LampLacksOil"));
    // The ring alone does not send her to the tower: the journal asks for whatever is still
    // lacking.
    EXPECT_TRUE(Notes("NextOil"));
    Give("oil");
    EXPECT_TRUE(Notes("NextTower")) << "from whomever she has it";

    // She falls in the mine, and the plug is pulled: everything is as it was.
    GoTo("crawler");
    EXPECT_TRUE(Passes([&] { return isDead; }, 90)) << "it bites";
    PackBuffer nothing;
    EXPECT_TRUE(SendToScript(Wakes, nothing, false));
    EXPECT_TRUE(Passes([&] { return IsNear(1108.5f, 1815); })) << "the ferryman has found her";
    // Otherwise the old entries would satisfy the check after she returns, even if the realm had
    // sent her nothing.
    quests.clear();
    BeginClient();
    Enter();
    EXPECT_TRUE(Notes("NextTower"));
    EXPECT_TRUE(Has("ring") && Has("oil"));
    GoTo("great_lamp");
    ASSERT_TRUE(Says(true, "LampAsks"));
    EXPECT_TRUE(Notes("LightDone"));

    Wait(3);  // until it is kept
    // This restarts the realm as well, where the time before only her client was new. What she did
    // has to come back from what was kept.
    Begin();  // anew, and the hill is dark again
    BeginClient();
    Enter();
    GoTo("guard", 3);
    EXPECT_TRUE(Hears("GuardMisses"));
    ASSERT_TRUE(SendTarget(At("guard").id));
    ASSERT_TRUE(Says(true, "GuardAsksAgain"));
    EXPECT_TRUE(Notes("NextMineAgain")) << "it is another ring";
}

TEST_F(TaleTest, WhatIsGivenUpIsGoneWithAllItsParts) {
    constexpr int32_t Light = 1, Oil = 2, Brass = 3, Cancelled = static_cast<int32_t>(0x80000000);
    GoTo("guard", 3);
    ASSERT_TRUE(Says(true, "GuardAsks"));
    ASSERT_TRUE(Notes("NextOil"));
    // Only the whole can be given up by hand, not the part for the oil. Cancelling Light must then
    // reach both Oil and Brass.
    EXPECT_TRUE(quests[Light].canBeCancelled && !quests[Oil].canBeCancelled);
    PackBuffer wish;
    ASSERT_TRUE(wish.Append(Light) && SendToScript(GivesUp, wish, false));
    // The states are compared once, without waiting for them, so the news must have arrived by
    // now.
    Wait(3);
    for (const int32_t quest : {Light, Oil, Brass})
        EXPECT_EQ(static_cast<int32_t>(quests[quest].status), Cancelled) << quest;
}

TEST_F(TaleTest, WhoeverLooksCloselyReadsWhatIsToldOfIt) {
    for (const auto& [name, text] :
         {std::pair("guard", "AboutGuard"), {"bell", "AboutLantern"}, {"great_lamp", "LampBroken"}}) {
        GoTo(name);
        PackBuffer wish;
        ASSERT_TRUE(wish.Append(static_cast<int64_t>(At(name).id)) && wish.Append(int32_t{-1}));
        ASSERT_TRUE(SendToScript(Examines, wish, false));
        // The text comes as a property within the description, which Hear puts among the heard
        // texts like speech.
        EXPECT_TRUE(Hears(text)) << name;
    }
}

TEST_F(TaleTest, TheHallsDoorIsHeardWhenItFallsShut) {
    constexpr uint32_t Closing = 0x1009;
    // Refers to the door's own description, so each turn of the realm shows in it without asking
    // again.
    const PhysicsDesc& door = At("hall_door").Describe().physics;
    GoTo("hall_door");
    EXPECT_TRUE(Passes([&] { return !door.motions.empty(); }));
    GoTo("guard");
    // When she has left, the sound is there and the movement that held the door open is gone. Then
    // the sound has to go as well, or it would still be in the description for the next one to
    // arrive.
    EXPECT_TRUE(Passes([&] { return door.effects.Find(Closing); }) && door.motions.empty());
    EXPECT_TRUE(Passes([&] { return !door.effects.Find(Closing); })) << "nor again by whoever comes later";
}

// She reads one question after the other, and may be asked the next one before she has answered.
TEST_F(TaleTest, EachQuestionHasItsOwnAnswer) {
    GoTo("guard", 3);
    ASSERT_TRUE(Says(true, "GuardAsks"));
    ASSERT_TRUE(Notes("NextOil"));
    // With brass on her the smith has something to ask, and his question comes while the one about
    // the iron is open.
    Give("brass");
    GoTo("iron_heap");
    ASSERT_TRUE(Hears("IronAsks"));
    const int32_t first = question;
    GoTo("smith");
    ASSERT_TRUE(Hears("SmithAsks"));
    // Puts the earlier number back, so that her yes goes to the iron although the smith asked
    // last.
    question = first;
    ASSERT_TRUE(Answer(true));
    EXPECT_TRUE(Passes([&] { return Has("iron"); }));
}

TEST_F(TaleTest, TheFerrymanWaitsForHerAnswer) {
    GoTo("ferryman_island");
    ASSERT_TRUE(Hears("FerryAsksMine"));
    // Clears what was heard and arrives anew. The question about the mine is still open, so the
    // one about the way back must not follow yet.
    GoTo("ferryman_island");  // she has walked off a little, and comes back
    EXPECT_FALSE(Hears("FerryAsksBack", 4));
    GoTo("ferryman_island", 30);
    ASSERT_TRUE(Answer(true));
    EXPECT_TRUE(Hears("AnswerIsFar"));
    EXPECT_FALSE(Hears("FerryAsksBack", 2)) << "nobody is rowed from there";

    GoTo("ferryman_island");
    // Only after a no to the mine does the same ferryman offer the way back.
    ASSERT_TRUE(Says(false, "FerryAsksMine"));
    ASSERT_TRUE(Hears("FerryAsksBack"));
    GoTo("ferryman_mine");
    ASSERT_TRUE(Says(true, "FerryAsksBack")) << "here it is another question";
    EXPECT_TRUE(Passes([&] { return IsNear(1518, 1443); }));
}

// Its pictures end with the journey. Without one she would see them for ever.
TEST_F(TaleTest, EachCrossingIsAJourney) {
    // Being at the landing is not proof of a journey, as she might have got there otherwise. One
    // puts the time from which she sees the world more than 100 ahead.
    const auto hasTravelled = [this] { return Self().AsVisitor()->seesWorldFrom > network.now + 100; };
    GoTo("ferryman");
    ASSERT_TRUE(Hears("FerryAsksIsland"));
    Wait(3);
    ASSERT_TRUE(Answer(true));
    Wait(0.5);
    // The question was heard before she said yes. Without clearing, the check for its repetition
    // would find that one.
    heard.clear();
    PackBuffer wish;
    ASSERT_TRUE(wish.Append(static_cast<int64_t>(At("ferryman").id)) && SendToScript(Uses, wish, false));
    EXPECT_FALSE(Hears("FerryAsksIsland", 3)) << "she is in a hurry, and he has heard her";
    EXPECT_TRUE(Passes([&] { return IsNear(1186, 1711) && hasTravelled(); }));
    EXPECT_EQ(crossings, 1);

    GoTo("ferryman_island");
    ASSERT_TRUE(Says(true, "FerryAsksMine"));
    Wait(1);
    // Still over 90 from the landing, so it is the ferry that brings her there, and it must count
    // as a journey although she has left the place where she said yes.
    Self().Put(standin::ground::PlaceAt(1166, 1742, 0));  // she runs on, towards the mine
    EXPECT_TRUE(Passes([&] { return IsNear(1108.5f, 1815); }));
    EXPECT_TRUE(hasTravelled());

    GoTo("ferryman_mine");
    ASSERT_TRUE(Says(true, "FerryAsksBack"));
    // Set after the yes and before the boat leaves. The crossings to the island and to the mine
    // make 2, and a third must not be told.
    Self().GetQualities().SetInt(int_property::Harm, 100);
    Wait(7);
    EXPECT_EQ(crossings, 2) << "nobody steps into a boat who has fallen";
}

// The dog comes by again and again, and each question would wait at her client.
TEST_F(TaleTest, WhoeverIsAwayIsAskedOnce) {
    Give("bread");
    GoTo("dog");
    ASSERT_TRUE(Hears("DogAsks"));
    const int32_t first = question;
    const Position before = At("dog").GetPlace();
    // Takes the dog far away and back to the same spot, with time at both ends for it to be
    // noticed.
    const auto comesBack = [&] {
        At("dog").Put(standin::ground::PlaceAt(1700, 1300, 0));
        Wait(2);
        At("dog").Put(before);
        Wait(2);
    };
    Wait(70);
    comesBack();
    // Each new question has a number of its own, so an unchanged number means she was not asked
    // again, even after 70 seconds. Once she has moved a little, the dog may ask anew.
    EXPECT_EQ(question, first);
    GoTo("dog", 2);
    comesBack();
    EXPECT_NE(question, first) << "she has walked on";
}

TEST_F(TaleTest, AYesThatComesTooLateIsAnsweredToo) {
    Give("bread");
    GoTo("dog");
    ASSERT_TRUE(Hears("DogAsks"));
    // The bread leaves her after the question and before the answer, so her yes finds nothing to
    // give.
    realm->Find(InstanceID{static_cast<uint64_t>(IdIn(Anna, "bread"))})->PutInto(At("chest").id);
    ASSERT_TRUE(Answer(true));
    EXPECT_TRUE(Hears("DogBegs"));
    Give("bread");
    GoTo("dog");
    ASSERT_TRUE(Hears("DogAsks"));
    At("dog").isGone = true;  // with somebody else, who has left
    Wait(3);
    ASSERT_TRUE(Answer(true));
    EXPECT_TRUE(Hears("NobodyWaits"));

    GoTo("guard", 3);
    ASSERT_TRUE(Hears("GuardAsks"));
    // This question stays open while she lights the lamp. It is put back below, as others have
    // been asked since, and a yes to it must no longer start the tale.
    const int32_t first = question;
    Give("oil");
    Give("ring");
    GoTo("great_lamp");
    ASSERT_TRUE(Says(true, "LampAsks") && Hears("LampBurns"));
    GoTo("guard", 3);
    ASSERT_TRUE(Hears("GuardSees"));
    question = first;
    ASSERT_TRUE(Answer(true));
    EXPECT_FALSE(Hears("GuardThanks", 3)) << "it burns already";
}

// A lantern of one's own wants brass, too.
TEST_F(TaleTest, BrassIsForWhoeverCanUseIt) {
    constexpr int32_t Smith = 101;
    GoTo("brass_heap");
    EXPECT_TRUE(Hears("BrassLies"));
    PackBuffer craft;
    // With no use for brass she is merely told that it lies there. The craft gives her one, and
    // the no to the guard below makes sure that it is not the tale that does.
    ASSERT_TRUE(craft.Append(Smith) && SendToScript(Practises, craft, false));
    GoTo("guard", 3);
    ASSERT_TRUE(Says(false, "GuardAsks"));
    GoTo("brass_heap");
    ASSERT_TRUE(Says(true, "BrassAsks"));
    EXPECT_TRUE(Passes([&] { return Has("brass"); }));
}

TEST_F(TaleTest, WhoeverLightsTheLampStandsBy) {
    Give("oil");
    Give("ring");
    GoTo("great_lamp");
    ASSERT_TRUE(Hears("LampAsks"));
    // The question was asked near the lamp, but the answer comes from 10 away. It is refused
    // before anything is used up, so the ring stays hers.
    GoTo("great_lamp", 10);
    ASSERT_TRUE(Answer(true));
    EXPECT_TRUE(Hears("AnswerIsFar"));
    EXPECT_TRUE(Has("ring"));
}

TEST_F(TaleTest, ALanternThatIsGivenAwayHasNotBurnedDown) {
    standin::Being& lantern = *realm->Find(InstanceID{static_cast<uint64_t>(IdIn(Anna, "lantern"))});
    // The same call lights the lantern and puts it away, so the two rounds leave it 5 seconds in
    // her hand and then unlit.
    for (const double seconds : {5.0, 0.2}) {  // she takes it into her hand, and puts it away
        PackBuffer wish;
        ASSERT_TRUE(wish.Append(static_cast<int64_t>(lantern.id)) && SendToScript(Uses, wish, false));
        EXPECT_FALSE(Hears("LanternEmpty", seconds));
    }
    lantern.PutInto(At("chest").id);
    // Leaving her packs must not be taken for burning down, neither at once nor a while later.
    EXPECT_FALSE(Hears("LanternEmpty", 5));
}

}  // namespace
