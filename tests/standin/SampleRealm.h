/*
 * Runs server and client in one program, with time that moves only while a test waits. SampleWorld
 * loads data, things and rules and builds the realm; SampleRealm then connects and brings Anna in.
 * What Ask sends is heard only when Passes or Live next turns the realm, whereas GoTo and Give
 * change the server's world at once. After Begin, every reference to a being of the old realm is
 * void, and Enter must be called before she can do anything.
 */
#pragma once

// The sample's land by the sample's own rules, and Anna in it. Whoever tests some of them does as her client and looks
// at the server's world.

#include <filesystem>
#include <gmock/gmock.h>

#include "client/data/ClientDatabase.h"
#include "client/data/names/DIDNameService.h"
#include "client/data/text/StringTableInfo.h"
#include "client/net/GlueMessages.h"
#include "client/scene/land/RgnData.h"
#include "core/ids/IntProperties.h"
#include "core/ids/Languages.h"
#include "standin/game/Realm.h"
#include "tests/client/net/Stage.h"

// Compiled once for all tests.
inline const standin::RealmRules& SampleRules() {
    // Tests share this one object and must not change it. The path is relative, so they have to be
    // run from the project's folder.
    static const standin::RealmRules rules = standin::ReadRules("sample/scripts/realm.orn");
    return rules;
}

class SampleWorld : public Stage {
protected:
    static constexpr InstanceID Anna{0x20000000'00000001};

    void SetUp() override {
        Stage::SetUp();
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && database.OpenLocalDat(language::English));
        ASSERT_TRUE(LoadStringTableInfo() && names.Read((std::string(SAMPLE_DATA "/") + names.FileName).c_str()));
        ASSERT_TRUE(RgnData::SetCurrentByNumber(standin::Realm::Region));
        // Files with another ending pass the check without being read.
        for (const auto& file : std::filesystem::directory_iterator("sample/scripts/realm"))
            ASSERT_TRUE(file.path().extension() != ".things" || book.ReadFile(file.path()));
        characters->SetWorld(*world, {ServerHost, WorldPort});
        Begin();
    }
    void TearDown() override {
        // Taken down against the order of building: the realm uses the shelf, and both go before
        // the region and the texts are cleared.
        realm.reset();
        shelf.reset();
        RgnData::ClearCurrent();
        UnloadStringTableInfo();
        Stage::TearDown();
    }
    // The server begins anew, with the characters that it has kept.
    void Begin() {
        // The realm goes first because it refers to the shelf, which is replaced below. The new
        // shelf reads the same folder, and so finds what the old one kept.
        realm.reset();
        CharacterSet beginners;
        beginners.entries.resize(1);
        beginners.entries[0].id = Anna;
        beginners.entries[0].name = u"Anna";
        shelf.emplace(beginners, In("characters"));
        realm.emplace(*characters, *world, *shelf, book);
        ASSERT_TRUE(realm->Start(SampleRules()));
    }
    // From the maker's list of sources, which knows rooms, too.
    static DataID IdOfSource(std::string_view name) {
        static std::string sources;
        if (sources.empty()) (void)platform::ReadWholeFile("sample/data/names.txt", sources);
        // The space before and the line end after make sure that a whole name is matched, so
        // "floor" doesn't find "floorboard". The eight hex digits just before that space are the
        // id: "0A00001F floor" gives 0x0A00001F. An unknown name gives 0.
        const size_t end = sources.find(" " + std::string(name) + "\n");
        return end == sources.npos ? 0 : static_cast<DataID>(std::stoul(sources.substr(end - 8, 8), nullptr, 16));
    }

    ClientDatabase database;
    DIDNameService names;
    standin::ThingBook book{IdOfSource};
    std::optional<standin::CharacterShelf> shelf;
    std::optional<standin::Realm> realm;
};

class SampleRealm : public SampleWorld {
protected:
    void SetUp() override {
        SampleWorld::SetUp();
        ASSERT_TRUE(Connect().IsSuccess());
        ASSERT_TRUE(Passes([&] { return isConnected; }));
        Enter();
    }
    // She may have been there already.
    void Enter() {
        client->ResetAfterSwitch();
        ASSERT_TRUE(SendEnterWorld(Anna, "traveller"));
        // When she is still there from before, this holds at once, and the second that follows is
        // what gives the server time to take her in again.
        ASSERT_TRUE(Passes([&] { return realm->Find(Anna); }));
        Live(1);  // until the world's own server speaks to her
        ASSERT_TRUE(SendSceneDrawn());
        Live(2);
    }

    bool Passes(const std::function<bool()>& holds, double seconds = 10) {
        // The realm takes its turn before the condition is asked, so even the first look sees what
        // was sent just before.
        return Until([&] { return realm->Turn(network.now), holds(); }, seconds);
    }
    void Live(double seconds) {
        (void)Passes([] { return false; }, seconds);
    }

    // --- what she does ---
    void Ask(uint32_t what, auto... values) {
        PackBuffer said;
        EXPECT_TRUE((said.Append(values) && ...));
        EXPECT_TRUE(SendToScript(what, said, false));
    }
    // To whatever she is being asked.
    void SayYes() {
        constexpr uint32_t Answer = 0x0101;
        // The test doesn't know the number of the open question, so it says yes to each from 1 to
        // 19. A test that raises more questions than that needs a higher end.
        for (int32_t question = 1; question < 20; question++)
            Ask(Answer, question, int32_t{1});
    }
    void GoTo(const char* name) {
        Position place = realm->Find(PString(name))->GetPlace();
        // She stands one unit beside the being, not inside it. She is put there without walking,
        // so nothing on the way can notice her.
        place.frame.origin.y -= 1;
        realm->Find(Anna)->Put(place);
        EXPECT_TRUE(SendSceneDrawn());
    }

    // --- what she has ---
    standin::Being& Give(const char* thing, int32_t count = 0) {
        standin::Being& made = *realm->Make(thing);
        // A count of 0 leaves the property unset, and Count below takes such a thing as one.
        if (count) made.GetQualities().SetInt(int_property::Count, count);
        made.PutInto(Anna);
        return made;
    }
    static int32_t Number(const standin::Being& being, uint32_t property, int32_t otherwise) {
        // When the being lacks the property, this value stays and is returned.
        int32_t value = otherwise;
        (void)being.GetQualities().InqInt(property, value);
        return value;
    }
    int32_t Count(const char* thing) {
        int32_t count = 0;
        realm->ForEachBeing([&](const standin::Being& each) {
            // Adds up all piles of that name that she holds directly. What lies inside something
            // else she carries is not counted.
            if (each.Container() == Anna && each.name == thing) count += Number(each, int_property::Count, 1);
        });
        return count;
    }
};
