// What the game tells the player: its bytes, its order, and how developers and players read it.

#include "client/data/DataNames.h"
#include "client/data/EnumMapper.h"
#include "client/data/text/StringTableInfo.h"
#include "client/qualities/records/Adaptors.h"
#include "client/qualities/records/CharacterTexts.h"
#include "client/qualities/records/ExaminationProfile.h"
#include "client/qualities/records/InterfaceRecords.h"
#include "client/qualities/records/gmActInfo.h"
#include "client/qualities/records/gmCharGenResult.h"
#include "client/qualities/records/gmQuestInfo.h"
#include "core/ids/Languages.h"
#include "core/ids/Maps.h"
#include "core/ids/StringTables.h"
#include "tests/support/MemoryDatabase.h"
#include "tests/support/Records.h"

namespace {

// Checks records of quests, examinations, stories, character creation and adaptors as bytes, by
// their order and as text. Plain tests fill records, pack them and compare sizes or words. Tests
// that need names or texts use a fixture that stores a string table and a name mapper in a memory
// database, loads the string table information before the test body and unloads it afterwards.
// Lists are judged by their order after adding and updating, reports and dumps character by
// character.
Bytes Words(std::initializer_list<uint32_t> words) {
    Bytes bytes(words.size() * 4);
    std::memcpy(bytes.data(), words.begin(), bytes.size());
    return bytes;
}

// The packed sizes for the kinds from 1 on, each with all members given.
template <class Record>
std::vector<size_t> SizesByKind(uint32_t kinds, const char* name) {
    std::vector<size_t> sizes;
    for (uint32_t kind = 1; kind <= kinds; kind++) {
        auto record = Filled<Record>();
        // The kind is set after filling, so the members hold values and the size depends on which
        // of them this kind packs.
        record.kind = FirstKind + kind;
        ExpectSound(record, name);
        sizes.push_back(Packed(record).size());
    }
    return sizes;
}

TEST(Records, SurviveTheirWayAndRefuseDamage) {
    ExpectSound(Filled<BraskenUserStatus>(), "BraskenUserStatus");
    ExpectSound(Filled<SkillUINode>(), "SkillUINode");
    ExpectSound(Filled<EffectUINode>(), "EffectUINode");
    ExpectSound(Filled<DamageTextBlob>(), "DamageTextBlob");
    ExpectSound(Filled<gmQuestInfo>(), "gmQuestInfo");
    ExpectSound(Filled<gmQuestInfoList>(), "gmQuestInfoList");
    ExpectSound(Filled<gmActInfo>(), "gmActInfo");
    ExpectSound(Filled<gmCharGenResult>(), "gmCharGenResult");
    ExpectSound(Filled<gmRaceSexInfo>(), "gmRaceSexInfo");
    ExpectSound(Filled<ExaminationProfile>(), "ExaminationProfile");

    using Sizes = std::vector<size_t>;
    EXPECT_EQ(SizesByKind<ShortcutInfo>(7, "ShortcutInfo"), (Sizes{8, 12, 16, 8, 4, 8, 4}));
    EXPECT_EQ(SizesByKind<SelectionInfo>(2, "SelectionInfo"), (Sizes{28, 4}));
    EXPECT_EQ(SizesByKind<ExaminationRequest>(14, "ExaminationRequest"),
              (Sizes{12, 20, 12, 12, 12, 12, 12, 8, 8, 8, 12, 8, 28, 8}));
    // A literal text takes 12 bytes and its own, an icon 4 and 12 for each layer.
    EXPECT_EQ(SizesByKind<ExaminationProperty>(13, "ExaminationProperty"),
              (Sizes{16, 16, 16, 40, 12, 8, 12, 20, 24, 20, 8, 16, 8}));

    // No count that the bytes cannot hold is believed.
    gmQuestInfoList log;
    EXPECT_FALSE(Read(log, Words({0xFFFFFFFF, 0, 0, 0})));
    EXPECT_TRUE(log.IsEmpty());
}

TEST(Records, BeginAsTold) {
    // A fresh node has all ones in its tenth and eleventh words, so zeroed memory does not equal a
    // fresh node.
    EXPECT_EQ(Packed(SkillUINode()), Words({0, 0, 0, 0, 0, 0, 0, 0, 0, 0xFFFFFFFF, 0xFFFFFFFF, 0, 0, 0, 0, 0}));
    EXPECT_EQ(Packed(DamageTextBlob()), Words({0, 0, 0xBF800000, 0}));
    EXPECT_EQ(Packed(gmCharGenResult()), Words({0, 0, 0, 0, 0, 0, 0, 0x02000000}));
    EXPECT_EQ(Packed(ExaminationRequest()), Words({0, 0}));
    EXPECT_EQ(Packed(gmQuestInfo()).size(), 64u + 3 * 12);

    BraskenUserStatus status;
    wpstring name = u"old";
    EXPECT_FALSE(status.GetName(name));
    EXPECT_EQ(name, u"old");
    SkillUINode node;
    EXPECT_TRUE(node.AddDependent(4));
    EXPECT_FALSE(node.AddDependent(4));
}

TEST(Records, ExaminationsKeepTheOrderOfTheirSections) {
    ExaminationProfile profile;
    // No section is asked for: the entry for section 0x4 is dropped, but sectionsSeen still notes
    // that it came up.
    profile.request.sectionMask = 0;
    profile.AddInt(5, 1, 0x4);
    EXPECT_EQ(profile.sectionsSeen, 0x4u);
    EXPECT_TRUE(profile.properties.IsEmpty());

    profile.request.sectionMask = 0x80000008;
    uint32_t value = 0;
    // The values 1 to 5 go in with these sections and end up as 5, 3, 2, 4, 1. Sections ascend as
    // unsigned numbers, so 0x80000000 comes last, and the two entries of 0x8 keep their order.
    // Sections 0x2 and 0x1 are taken although the mask does not name them.
    for (const uint32_t section : {0x80000000u, 0x8u, 0x2u, 0x8u, 0x1u})
        profile.AddInt(++value, 1, section);
    std::vector<uint32_t> order;
    for (const ExaminationProperty& each : profile.properties)
        order.push_back(each.GetInt());
    EXPECT_EQ(order, (std::vector<uint32_t>{5, 3, 2, 4, 1}));

    // These five join section 0x1 behind the value 5 and ahead of the other sections, so they are
    // entries 1 to 5 below. The list then has ten entries, enough for the walk over six.
    profile.AddInt64(1, 2, 1, 0x1);
    profile.AddFloat(1.5f, 1, 0x1);
    profile.AddTimer(2.5, 1, 0x1);
    profile.AddSpace(0x1);
    profile.AddIcon({}, 0x1);
    ExaminationProfile read;
    EXPECT_TRUE(Read(read, Packed(profile)));
    read.request.sectionMask = profile.request.sectionMask;  // this kind of request travels without it
    EXPECT_TRUE(read.Equals(profile));
    const ExaminationProperty* entries[6];
    auto* node = read.properties.First();
    for (const ExaminationProperty*& entry : entries) {
        entry = &node->value;
        node = node->next;
    }
    // The first argument of AddInt64 is the low half: 1 and 2 give 2 * 2^32 + 1.
    EXPECT_EQ(entries[1]->GetInt64(), 0x200000001u);
    EXPECT_EQ(entries[2]->GetFloat(), 1.5f);
    // A timer keeps its 2.5 as seconds and answers 0 as a float, while a space answers -1 seconds.
    EXPECT_EQ(entries[3]->GetFloat(), 0);
    EXPECT_EQ(entries[3]->GetSeconds(), 2.5);
    EXPECT_EQ(entries[4]->GetSeconds(), -1);
    EXPECT_EQ(entries[5]->elementId, ExaminationProperty::UsualElement);
    // Changes the last entry, so Equals has to compare the list to its end.
    read.properties.Last()->value.value++;
    EXPECT_FALSE(read.Equals(profile));
}

TEST(Records, QuestsAreLoggedNewestFirst) {
    const auto bestowed = [](uint32_t id, double time) {
        gmQuestInfo quest;
        quest.questId = id;
        quest.bestowalTime = time;
        return quest;
    };
    gmQuestInfoList log;
    // The times 10, 30, 20, 20 come out as quests 2, 3, 4, 1: a later bestowal goes first, and
    // quest 4 stands behind 3, which has the same time and came earlier.
    for (const auto& [id, time] : {std::pair(1u, 10.0), {2, 30}, {3, 20}, {4, 20}})
        EXPECT_TRUE(log.AddOrUpdate(bestowed(id, time)));
    // False means that the quest was known and updated. The time 99 is stored, as Remove shows
    // below, but the entry is not moved, so the log's order follows the times with which quests
    // were first added.
    EXPECT_FALSE(log.AddOrUpdate(bestowed(1, 99)));  // stays at its place
    std::vector<uint32_t> order;
    for (const gmQuestInfo& quest : log)
        order.push_back(quest.questId);
    EXPECT_EQ(order, (std::vector<uint32_t>{2, 3, 4, 1}));

    gmQuestInfo quest = bestowed(9, 0);
    EXPECT_TRUE(log.Find(9, quest));
    EXPECT_FALSE(log.Remove(quest));
    quest.questId = 1;
    // The ID picks the entry, and the removed quest is handed back through the argument: its time
    // becomes the 99 of the update.
    EXPECT_TRUE(log.Remove(quest));
    EXPECT_EQ(quest.bestowalTime, 99);
    EXPECT_EQ(log.Count(), 3u);

    // What does not travel stays, and nothing else.
    quest.maxedOut = 1;
    quest.name.SetVariableInt(1, 1);
    quest.status = gmQuestInfo::Completed;
    quest.secondsUntilRetry = 7.9;
    const Bytes bytes = Packed(quest);
    // Set after packing, so a count of one variable shows that Read replaces the name and does not
    // add to it.
    quest.name.SetVariableInt(2, 2);
    EXPECT_TRUE(Read(quest, bytes));
    EXPECT_EQ(quest.name.VariableCount(), 1u);
    EXPECT_TRUE(quest.IsMaxedOut());
    EXPECT_EQ(quest.GetTimeValue(), 7);
    // NaN cannot be cut to a whole number as 7.9 was cut to 7 above, so the time value is 0.
    quest.secondsUntilRetry = std::numeric_limits<double>::quiet_NaN();
    EXPECT_EQ(quest.GetTimeValue(), 0);
}

// The data that names come from.
class ToldRecords : public testing::Test {
protected:
    static constexpr DataID Texts = 0x25000001, Language = 0x58000001;

    ToldRecords() {
        StringTable texts;
        StringTableEntry description;
        // Four pieces surround three variables, which joins the texts of DESC, JOURNAL and LEVEL
        // with slashes. With an empty journal and level 12 the quest test gets "light it//12".
        description.pieces = {u"", u"/", u"/", u""};
        for (const char* const name : {"DESC", "JOURNAL", "LEVEL"})
            description.variables.push_back(StringHash(name));
        texts.AddEntry(StringHash("ID_Quest_Description"), description);
        for (const auto& [name, text] :
             {std::pair("ID_Quest_ChallengeLevelAny", u"any"), {"ID_Quest_Failed", u"failed"}}) {
            StringTableEntry entry;
            entry.pieces = {text};
            texts.AddEntry(StringHash(name), entry);
        }
        database.Put(Texts, texts);
        StringTableInfo language;
        language.radix = 10;
        language.digits = u"0123456789abcdef";
        language.negativePattern = u"-%s";
        database.Put(Language, language);
        // Interface and Language are symbolic numbers. These mappings lead from them to the tables
        // stored above and are in place before the load that follows.
        database.Map(string_table::Interface, id_map::StringTables, Texts);
        database.Map(string_table::Language, id_map::StringTables, Language);
        EXPECT_TRUE(LoadStringTableInfo());

        EnumMapper names;
        names.AddValue("Dusk", 7);
        database.Put(0x23000001, names);
        // Both groups share one mapper, so 7 is called Dusk as a scene and also as an act, which
        // the dump of a scene's parent act shows.
        for (const uint32_t group : {0x41000018, 0x41000019})
            database.Map(group, id_map::Enumerations, 0x23000001);
    }
    // Undoes the load of the constructor. The body of a destructor runs before the members are
    // destroyed, so database still exists here.
    ~ToldRecords() override { UnloadStringTableInfo(); }

    MemoryDatabase database;
};

TEST_F(ToldRecords, QuestsTellTheirStatus) {
    gmQuestInfo quest;
    StringInfo status;
    EXPECT_FALSE(quest.GetStatusText(status));
    quest.status = gmQuestInfo::InProgress;
    quest.description.SetLiteral(u"light it");
    quest.challengeLevel = 12;
    EXPECT_TRUE(quest.GetStatusText(status));
    EXPECT_EQ(status.ToString(), u"light it//12");  // there is no journal yet
    // AnyLevel, which is -999 in the dump below, is replaced by a text from the table instead of
    // being printed as a number.
    quest.challengeLevel = gmQuestInfo::AnyLevel;
    EXPECT_TRUE(quest.GetStatusText(status));
    EXPECT_EQ(status.ToString(), u"light it//any");
    quest.status = gmQuestInfo::Failed;
    EXPECT_TRUE(quest.GetStatusText(status));
    EXPECT_EQ(status.ToString(), u"failed");

    quest.questId = 0x2A;
    quest.maxedOut = 1;
    gmQuestInfoList log;
    log.AddOrUpdate(quest);
    // The log stores copies, so one object can serve for three entries. Their bestowal times are
    // equal, which keeps them in the order of adding.
    quest.questId++;
    // maxedOut is still 1, yet the dump mentions it, the finish and the retry time just for the
    // failed quest; the two quests in progress are listed without them.
    quest.status = gmQuestInfo::InProgress;
    log.AddOrUpdate(quest);
    quest.questId++;
    quest.hasTimeLimit = quest.canBeCancelled = 1;
    log.AddOrUpdate(quest);
    EXPECT_EQ(log.Dump().ToNarrow(), R"(-- gmQuestInfoList elements: --
  Element 1) 
-- gmQuestInfo contains: --
  QuestID: 0x0000002A.
  Quest Status: 0x20000000.
  Current Phase: 0.
  Challenge Level: -999.
  Bestowal Timestamp: -1.000000.
  Finished Timestamp: -1.000000.
  Seconds until retry: 0.000000.
  Quest is maxed out.
-----------------------

  Element 2) 
-- gmQuestInfo contains: --
  QuestID: 0x0000002B.
  Quest Status: 0x10000000.
  Current Phase: 0.
  Challenge Level: -999.
  Bestowal Timestamp: -1.000000.
-----------------------

  Element 3) 
-- gmQuestInfo contains: --
  QuestID: 0x0000002C.
  Quest Status: 0x10000000.
  Current Phase: 0.
  Challenge Level: -999.
  Bestowal Timestamp: -1.000000.
    Seconds remaining: 0.000000.
    Can Be Cancelled: 1.
-----------------------

-- End gmQuestInfoList elements --
)");
}

TEST_F(ToldRecords, ExaminationsFindTheirTexts) {
    ExaminationProfile profile;
    // A table can be named by its symbolic number or by its data ID; both lead to the same text.
    for (const uint32_t table : {string_table::Interface, Texts})
        profile.AddTextFromTable(StringHash("ID_Quest_Failed"), table, 1, 0x1);
    EXPECT_EQ(profile.properties.Count(), 2u);
    for (const ExaminationProperty& each : profile.properties)
        EXPECT_EQ(each.text.ToString(), u"failed");
}

TEST_F(ToldRecords, StoriesTellWhatTheyLack) {
    wpstring report;
    // Verify goes on after the first problem, so one call reports the scene, the data and the
    // duration. The first message carries no scene part.
    EXPECT_FALSE(gmKeyframe().Verify(report));
    EXPECT_EQ(report.ToNarrow(),
              "gmKeyframe::Verify[k:0]> SceneID is invalid\n"
              "gmKeyframe::Verify[s:0x0, k:0]> Keyframe has no data\n"
              "gmKeyframe::Verify[s:0x0, k:0]> Duration is invalid\n");
    report.Clear();

    gmSceneInfo scene;
    EXPECT_FALSE(scene.SetIdFromName(u"Dawn"));
    EXPECT_TRUE(scene.SetIdFromName(u"Dusk"));
    scene.name.SetLiteral(u"Dusk");
    scene.actId = 7;
    gmKeyframe keyframe;
    // AddKeyframe overwrites both numbers: the messages and the dump show scene 0x7 and the
    // keyframes 1 and 2, not 99.
    keyframe.sceneId = keyframe.number = 99;
    keyframe.duration = 2.5;
    keyframe.SetAudioTrack(0x24000001);
    StringInfo subtitle;
    subtitle.SetLiteral(u"Night falls");
    keyframe.SetSubtitle(subtitle);
    scene.AddKeyframe(keyframe);
    EXPECT_TRUE(scene.Verify(report));
    QualifiedDataIDSet needed;
    scene.ReportDataIds(StringTable::RequestWithoutRedirects, needed);
    EXPECT_EQ(needed.Count(), 0u);
    scene.ReportDataIds(request_kind::Ordinary, needed);
    EXPECT_EQ(needed.Count(), 1u);
    // A track set to nothing counts as defined and is then reported for having no data. The first
    // keyframe passed because its video and movie tracks were not set at all.
    keyframe.SetVideoTrack(0);
    keyframe.SetMovieTrack({});
    keyframe.SetSubtitle({});
    scene.AddKeyframe(keyframe);
    EXPECT_FALSE(scene.Verify(report));
    EXPECT_EQ(report.ToNarrow(),
              "gmKeyframe::Verify[s:0x7, k:2]> No data for defined video track\n"
              "gmKeyframe::Verify[s:0x7, k:2]> No data for defined subtitle \n"
              "gmKeyframe::Verify[s:0x7, k:2]> No data for defined movie track\n"
              "gmSceneInfo::Verify> keyframe #2 failed verification.\n");

    gmSceneInfoList scenes;
    for (const uint32_t number : {3, 1, 2}) {
        gmSceneInfo other;
        other.number = number;
        scenes.Append(other);
    }
    gmActInfo act;
    act.SetAll(1, {}, 1, 0, 0, scenes, false);
    // The list passed in is the act's own, so SetAll must not go on walking over entries that it
    // is adding. With false the scenes join those present, sorted by number, hence each number
    // twice.
    act.SetAll(1, {}, 1, 0, 0, act.scenes, false);
    std::vector<uint32_t> order;
    for (const gmSceneInfo& each : act.scenes)
        order.push_back(each.number);
    EXPECT_EQ(order, (std::vector<uint32_t>{1, 1, 2, 2, 3, 3}));

    // The final true drops the scenes held so far, as the 0 items in the dump show.
    act.SetAll(7, subtitle, 1, 1, 0, {}, true);
    EXPECT_EQ(act.Dump().ToNarrow(), R"(
-- gmActInfo contains: --
  Act ID: 0x00000007.
  Act Name: Night falls.
  Act Number: 1.
  Act is visible.
  Act is not playable.
  Scene list contains 0 items:
    < This Act has no scenes > 

-----------------------
)");
    scene.keyframes.Remove(scene.keyframes.Last());
    // The heading "Scene 1" counts places in the list, while the scene's own number is 0. The
    // keyframe that failed was taken out before, which leaves one to print.
    act.AddScene(scene);
    EXPECT_EQ(act.Dump().ToNarrow(), R"(
-- gmActInfo contains: --
  Act ID: 0x00000007.
  Act Name: Night falls.
  Act Number: 1.
  Act is visible.
  Act is not playable.
  Scene list contains 1 items:
    ----------------
    -- Scene 1 --
    ----------------
-- gmSceneInfo contains: --
  SceneID: 0x00000007.
  Scene Name: Dusk.
  Parent Act ID: 0x00000007 (Dusk).
  Scene Number: 0.
  Scene is not hidden (locked).
  Scene is not playable.

    Keyframe: 1
     --Duration: 2.500000e+00 secs
     --Audio Track: 0x24000001.
     --Text Track: Night falls.
    --------
-----------------------


-----------------------
)");
}

TEST(Records, CharactersAreRuledByScripts) {
    // Gives fixed answers in place of scripts. In each return but that of Validate, the comma
    // operator first stores the result and then yields 1.
    struct Rules : CharacterGen {
        uint32_t CurrentSelection(uint32_t& selection) override { return selection = 6, 1; }
        uint32_t FirstSelection(uint32_t& selection) override { return selection = 5, 1; }
        uint32_t FillDefaults(gmCharGenResult& choices) override { return choices.features.Set(3, 0.5f), 1; }
        uint32_t ListPositions(uint32_t, uint32_t third, std::vector<uint32_t>& keys) override {
            return keys = {third, 1}, 1;
        }
        uint32_t GetPosition(uint32_t key, Position& position) override { return position.cellId = key, 1; }
        uint32_t CheckText(const wpstring&, wpstring& better) override { return better = u"Eva", 1; }
        uint32_t Validate(const gmCharGenResult&) override { return 17; }
    } rules;
    // Building the choices asks the rules for the first selection, 5, and for the defaults, which
    // set feature 3. The current selection is 6, so the comparison below fails.
    gmCharGenResult choices(rules, 2, 0x1000);
    EXPECT_EQ(choices.selection, 5u);
    EXPECT_FALSE(choices.IsSelectionCurrent(rules));
    EXPECT_EQ(choices.GetFloat(3), 0.5f);
    EXPECT_EQ(choices.GetFloat(4), -1);
    // Without a name the choices are Incomplete whatever the rules say; with one, their 17 comes
    // through.
    EXPECT_EQ(choices.Validate(rules), gmCharGenResult::Incomplete);
    choices.name = u"eva";
    EXPECT_EQ(choices.Validate(rules), 17u);
    choices.CheckText(rules);
    EXPECT_EQ(choices.name, u"Eva");
    // This selector reaches ListPositions as third and comes back as the first key, so 8 becomes
    // the cell. A positionKey, 7 below, takes precedence over that list.
    choices.selectors[0] = 8;
    choices.ComputePosition(rules, choices.position.value);
    EXPECT_EQ(choices.position.value.cellId, 8u);
    choices.positionKey = 7;
    choices.ComputePosition(rules, choices.position.value);
    EXPECT_EQ(choices.position.value.cellId, 7u);

    // Copies have no place yet, and where one is assigned, the place stays.
    choices.scratch.value = 3;
    gmCharGenResult copy(choices);
    EXPECT_EQ(copy.position.value.cellId, 0u);
    EXPECT_EQ(copy.GetFloat(3), 0.5f);
    copy.scratch.value = 4;
    copy = choices;
    EXPECT_EQ(copy.scratch.value, 4u);

    // Nobody runs scripts.
    CharacterGen none;
    EXPECT_EQ(choices.CheckText(none), 0u);
    EXPECT_EQ(choices.name, u"Eva");

    gmRaceSexInfo info;
    info.dataId1 = info.dataId2 = info.dataId3 = 1;
    EXPECT_TRUE(info.IsComplete());
    // One entry of 0 in dataIds is enough to make the record incomplete, although the three single
    // IDs are still set.
    info.dataIds.Set(1, 0);
    EXPECT_FALSE(info.IsComplete());
}

TEST(Records, NamesHaveTheLettersOfTheirLanguage) {
    constexpr uint32_t Chinese = 0x41000001, Unknown = 0x99;
    // The languages of a case must follow the order of the loop below, since vectors compare in
    // order. Korean is tried at both ends of the syllables U+AC00 to U+D7A3 and one step outside
    // them.
    const struct {
        char16_t letter;
        std::vector<uint32_t> languages;
    } cases[] = {{u'a', {language::English, language::French, language::German, language::Korean, Chinese, Unknown}},
                 {u'Z', {language::English, language::French, language::German, language::Korean, Chinese, Unknown}},
                 {u'\'', {language::English, language::French, language::German, language::Korean, Chinese, Unknown}},
                 {u'7', {}},
                 {u'@', {}},
                 {u'[', {}},
                 {u'\u00E9', {language::French}},
                 {u'\u00DC', {language::German}},
                 {u'\uABFF', {}},
                 {u'\uAC00', {language::Korean}},
                 {u'\uD7A3', {language::Korean}},
                 {u'\uD7A4', {}},
                 {u'\u3400', {Chinese}},
                 {u'\u9FB1', {}}};
    for (const auto& each : cases) {
        std::vector<uint32_t> languages;
        for (const uint32_t language :
             {language::English, language::French, language::German, language::Korean, Chinese, Unknown}) {
            if (NameCharacters(language).IsAllowed(each.letter)) languages.push_back(language);
        }
        // The plus turns char16_t into an integer, so a failure prints the letter's code in hex.
        EXPECT_EQ(languages, each.languages) << std::hex << +each.letter;
    }
    EXPECT_TRUE(IsNameJamoAllowed(u'\u3131', language::Korean));
    EXPECT_FALSE(IsNameJamoAllowed(u'\u3131', language::English));

    EXPECT_EQ(RaceAndSexStringId(8, 0x1000).GetToken(), StringHash("ID_RaceAndSex_SkarnMale"));
    EXPECT_EQ(RaceAndSexStringId(8, 0x2000).GetToken(), StringHash("ID_RaceAndSex_SkarnFemale"));
    // With a sex or a race that has no name here, the result is a literal and not a reference into
    // a table.
    EXPECT_TRUE(RaceAndSexStringId(8, 0).IsLiteral());
    EXPECT_TRUE(RaceAndSexStringId(3, 0x1000).IsLiteral());
}

TEST(Records, AdaptorsCopyTheirOwnWay) {
    AllegianceProfileAdaptor allegiance;
    AllegianceDataAdaptor found;
    EXPECT_FALSE(allegiance.GetFirstSetEntry(found));
    allegiance.entries[2].object = InstanceID{5};
    allegiance.entries[2].field5.value = 8;
    allegiance.entryFlags.value[2] = 1;
    allegiance.size = 4;
    EXPECT_TRUE(allegiance.GetFirstSetEntry(found));
    EXPECT_EQ(found.object, InstanceID{5});
    // The value of field5 does not go along: the entry has 8, the copy in found has 0. The same
    // holds for entryFlags below, while the plain size of 4 is copied.
    EXPECT_EQ(found.field5.value, 0u);
    allegiance.list.Append({});
    AllegianceProfileAdaptor copy(allegiance);
    EXPECT_EQ(copy.entryFlags.value[2], 0u);
    EXPECT_EQ(copy.size, 4u);
    // Its entries are kept and take new values; those of its list are others each time.
    copy.entries[2].field5.value = copy.list.First()->value.field5.value = 9;
    // Appending must not rebuild the entry that is already there, which would lose its 9.
    copy.list.Append({});
    EXPECT_EQ(copy.list.First()->value.field5.value, 9u);
    copy = allegiance;
    EXPECT_EQ(copy.entries[2].field5.value, 9u);
    EXPECT_EQ(copy.list.Count(), 1u);
    EXPECT_EQ(copy.list.First()->value.field5.value, 0u);

    FellowshipAdaptor fellowship;
    EXPECT_TRUE(fellowship.AddFellow(InstanceID{1}, {}));
    EXPECT_FALSE(fellowship.AddFellow(InstanceID{1}, {}));
    // Unlike field5 above, the fellows do go along in a copy; the count is one because the second
    // adding of the same ID was refused.
    EXPECT_EQ(FellowshipAdaptor(fellowship).fellows.Count(), 1u);

    UIShop shop;
    UIShopSale sale;
    sale.key = 3;
    shop.sales.Append(sale);
    EXPECT_TRUE(shop.FindSale(3, sale));
    EXPECT_FALSE(shop.FindSale(4, sale));
}

}  // namespace
