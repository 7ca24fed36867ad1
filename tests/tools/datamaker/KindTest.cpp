// The maker from the side of a kind of sources.

#include <gmock/gmock.h>

#include "client/data/EnumMapper.h"
#include "client/data/file/DatFile.h"
#include "tests/platform/Sandbox.h"
#include "tools/datamaker/DataMaker.h"

namespace {

// "grow [ 3 ]" makes a mapper of its own and three parts. Another source's part is looked at in "like [ oak.tree/2 ]".
const SourceKind tree({".tree"}, [](DataMaker& maker, const Source&) {
    // May be null. Then both lookups below are skipped and the last line reports failure.
    const PFileNode* const document = maker.Document();
    EnumMapper own;
    uint32_t count = 0;
    if (const PFileNode* const like = document ? document->FindChild("like") : nullptr) {
        // The other source may come later in the order or need this one, so the fetch has to get
        // it made first. Null means that this was not possible.
        const auto other = FetchReadyData<EnumMapper>(maker.IdOf(like->GetChildString(0).AsView()));
        if (!other) return false;
        // Adding 100 shows where a value came from: Leaves is 2 in oak.tree/2 and 102 in the
        // mapper that copied it.
        other->ForEach([&own](uint32_t value, const PString& name) { own.AddValue(name, value + 100); });
    }
    const PFileNode* const grow = document ? document->FindChild("grow") : nullptr;
    if (grow && !grow->GetChild(0)->GetUInt(count)) return false;
    for (uint32_t i = 1; i <= count; i++) {
        EnumMapper part;
        part.AddValue("Leaves", i);
        // The part's name goes behind the source's, so "grow [ 3 ]" in oak.tree gives oak.tree/1
        // to oak.tree/3.
        if (!maker.StorePart(std::to_string(i), part)) return false;
    }
    // The source's own mapper is stored even when it is empty, so a source with "grow [ 3 ]" makes
    // four objects.
    return document && maker.Store(own);
});

// A record that forgets what it wrote.
struct Forgetful : DataObject {
    static constexpr uint32_t Type = data_type::Cdb;
    uint32_t GetType() const override { return Type; }
    // The word is written once isFull is set, but never read. What is read back therefore differs
    // from what was stored, which the maker has to notice.
    bool Serialize(PackCursor& cursor) override {
        return DataObject::Serialize(cursor) && (cursor.IsUnPacking() || !isFull || PackUInt32(cursor, word));
    }
    bool isFull = false;
    uint32_t word = 0;
};
const DataClass forgetfulClass(Forgetful::Type, NewDataObject<Forgetful>);
// The assignment is also the result: it fills the record and reports success.
const RecordKind<Forgetful> forgetful([](DataMaker&, PFileNode&, Forgetful& record) { return record.isFull = true; });

// Expects a text that stands in the source.
const SourceKind saying({".saying"}, [](DataMaker& maker, const Source& source) {
    const PFileNode* const document = maker.Document();
    for (const RefHandle<PFileNode>& node : document->Children())
        maker.ExpectInAllLanguages(node->GetString().AsView());
    // The object itself does not matter here, only the texts expected above, so one byte is
    // enough.
    const uint8_t byte = 1;
    return maker.StoreBytes(source.id, {&byte, 1});
});

class KindTest : public Sandbox {
protected:
    // Runs the maker inside this program, because only here are the kinds above registered. Each
    // call takes a new maker, so whatever lasts from one run to the next lies in files.
    bool Make() const { return DataMaker().MakeAll(In("sources"), root); }

    // By name, as the maker keeps them.
    std::map<std::string, uint32_t> Ids() const {
        std::map<std::string, uint32_t> ids;
        std::istringstream lines(Contents("sources/names.txt"));
        for (std::string line; std::getline(lines, line);) {
            // A line is eight hex digits, a space and the name, as in "23000100 oak.tree". The
            // name therefore starts at 9, and stoul stops at the space. Lines that are neither
            // comments nor of this form are not expected.
            if (!line.starts_with('#')) ids[line.substr(9)] = static_cast<uint32_t>(std::stoul(line, nullptr, 16));
        }
        return ids;
    }
    RefHandle<EnumMapper> Mapper(uint32_t id) const {
        DatFile file;
        DatFileOpenDesc desc;
        desc.name = In("main.dat").c_str();
        desc.flags = DatReadOnly;
        DatFileBuffer bytes;
        auto mapper = MakeRef<EnumMapper>();
        // Reads the file directly, without a client database. If a step fails, the test is marked
        // as failed but the mapper is still returned, so callers never get null.
        EXPECT_TRUE(file.Open(desc) && file.ReadFile(id, bytes) && mapper->UnPack(bytes.Bytes()));
        return mapper;
    }
};

TEST_F(KindTest, OneSourceMayMakeManyObjectsThatOthersName) {
    WriteFile("sources/main/datafile.txt", "type [ 1 ]");
    WriteFile("sources/main/birch.tree", "like [ oak.tree/2 ]");  // comes first, and needs the oak
    WriteFile("sources/main/23000100-oak.tree", "grow [ 3 ]");
    ASSERT_TRUE(Make());
    const auto ids = Ids();
    // The oak, its three parts and the birch.
    EXPECT_EQ(ids.size(), 5u);
    EXPECT_EQ(ids.at("oak.tree"), 0x23000100u);
    EXPECT_EQ(Mapper(ids.at("oak.tree/2"))->FindValue("Leaves"), 2u);
    EXPECT_EQ(Mapper(ids.at("birch.tree"))->FindValue("Leaves"), 102u);

    // Two that need each other.
    WriteFile("sources/main/23000100-oak.tree", "like [ birch.tree/1 ]");
    // The birch still wants oak.tree/2 while the oak now wants birch.tree/1, so neither can be
    // made first.
    EXPECT_FALSE(Make());
}

// What somebody has been given leads to the same object for ever.
TEST_F(KindTest, NamesKeepTheirIds) {
    WriteFile("sources/main/datafile.txt", "type [ 1 ]");
    WriteFile("sources/main/23000100-oak.tree", "grow [ 2 ]");
    WriteFile("sources/main/elm.tree", "grow [ 2 ]");
    ASSERT_TRUE(Make());
    const auto ids = Ids();
    // The file loses its number and changes to capitals. The name in names.txt has to lead to the
    // old id all the same.
    std::filesystem::rename(In("sources/main/23000100-oak.tree"), In("sources/main/OAK.tree"));
    std::filesystem::remove(In("sources/main/elm.tree"));
    WriteFile("sources/main/ash.tree", "grow [ 2 ]");
    ASSERT_TRUE(Make());
    auto later = Ids();
    // Six names from the first run and three for the ash. Those of the removed elm stay, so that
    // their ids are not given to others.
    EXPECT_EQ(later.size(), 9u);
    // insert leaves keys that exist alone, so the size grows only if an old name has gone or is
    // spelled otherwise.
    later.insert(ids.begin(), ids.end());
    EXPECT_EQ(later.size(), 9u);
    for (const auto& [name, id] : ids)
        EXPECT_EQ(later.at(name), id) << name;

    // Another copy of the sources that has only some of the names gives them the same ids.
    ASSERT_TRUE(platform::DeleteFile(In("sources/names.txt")));
    ASSERT_TRUE(Make());
    // The ash now gets its ids without the elm's lines in names.txt. They must follow from the
    // name, not from the order in which names came.
    EXPECT_EQ(Ids().at("ash.tree/1"), later.at("ash.tree/1"));
}

TEST_F(KindTest, NoTwoNamesHaveOneId) {
    const std::string source = "sources/main/a.tree";
    WriteFile("sources/main/datafile.txt", "type [ 1 ]");
    WriteFile(source, "grow [ 0 ]");
    // In turn: one id for two names, two ids for one name, a mark left by a merge, the id 0, and
    // an id without a name.
    for (const char* names : {"23000001 a.tree\n23000001 b.tree\n", "23000001 a.tree\n23000002 a.tree\n",
                              "<<<<<<< ours\n", "00000000 a.tree\n", "23000001\n"}) {
        WriteFile("sources/names.txt", names);
        EXPECT_FALSE(Make()) << names;
        // A file that cannot be understood is left as it was, for someone to put right.
        EXPECT_EQ(Contents("sources/names.txt"), names);
    }
    // The same line twice is no contradiction, and empty lines and comments are allowed.
    WriteFile("sources/names.txt", "23000001 b.tree\n\n# twice\n23000001 b.tree\n");
    EXPECT_TRUE(Make());
    const std::string withReturns = "23000001 b.tree\r\n\r\n23000002 a.tree\r\n";
    WriteFile("sources/names.txt", withReturns);
    EXPECT_TRUE(Make());
    // Both names have their ids already, so the file keeps even its line ends.
    EXPECT_EQ(Contents("sources/names.txt"), withReturns);
    // The number in this file's name belongs to b.tree in names.txt. It stays taken although there
    // is no source b.tree.
    WriteFile("sources/main/23000001-c.tree", "grow [ 0 ]");
    EXPECT_FALSE(Make());
}

// "word [ Sloe ]" makes a mapper with that word, "also [ b.bush ]" adds those of another source. Whoever is made leaves
// a file.
const SourceKind bush(
    {".bush"},
    [](DataMaker& maker, const Source& source) {
        const PFileNode* const document = maker.Document();
        EnumMapper own;
        if (const PFileNode* const also = document ? document->FindChild("also") : nullptr) {
            const auto other = FetchReadyData<EnumMapper>(maker.IdOf(also->GetChildString(0).AsView()));
            if (!other) return false;
            // Each step from one source to the next adds 1, so a word that is 1 in b.bush is 2 in
            // a.bush.
            other->ForEach([&own](uint32_t value, const PString& name) { own.AddValue(name, value + 1); });
        }
        const PFileNode* const word = document ? document->FindChild("word") : nullptr;
        if (word) own.AddValue(word->GetChildString(0), 1);
        // Turns the path .../sources/main/b.bush into .../made/b. Only the first letter counts, so
        // sources in one test need different ones.
        const std::string made = source.path.substr(0, source.path.rfind("sources/")) + "made/" + source.name[0];
        // The mark is written before the object is stored, so it tells that this code ran and not
        // that it succeeded.
        return document && platform::WriteWholeFile(made, "") && maker.Store(own);
    },
    SourceKind::Results::Kept);

class KeptTest : public KindTest {
protected:
    // The sources that were made.
    std::string Remake(uint64_t codeVersion = 1) const {
        // Marks from an earlier run would look like sources made in this one.
        std::filesystem::remove_all(In("made"));
        std::filesystem::create_directory(In("made"));
        CodeVersions versions;
        versions.Set("datamaker", codeVersion);
        DataMaker maker;
        // The folder outlives the maker, so the next one can take results from it as long as the
        // version of the code is the same.
        maker.KeepResults(In("kept"), versions);
        std::string made = maker.MakeAll(In("sources"), root) ? "" : "failed: ";
        for (const char* name : {"a", "b", "c"})
            made += std::filesystem::exists(In("made/") + name) ? name : "";
        return made;
    }
    uint32_t ValueIn(const char* source, const char* word) const { return Mapper(Ids().at(source))->FindValue(word); }
};

TEST_F(KeptTest, OnlyWhatComesOutOtherwiseIsMade) {
    WriteFile("sources/main/datafile.txt", "type [ 1 ]");
    WriteFile("sources/main/a.bush", "also [ b.bush ]");  // comes first, and needs the other
    WriteFile("sources/main/b.bush", "word [ Sloe ]");
    WriteFile("sources/main/c.bush", "word [ Hip ]");
    EXPECT_EQ(Remake(), "abc");
    const std::string file = Contents("main.dat");
    // Nothing runs, and yet main.dat is complete, because the kept results go into it.
    EXPECT_EQ(Remake(), "");
    EXPECT_EQ(Contents("main.dat"), file);

    WriteFile("sources/main/b.bush", "word [ Haw ]");
    // a.bush has not changed, but it read b.bush and so has to follow it. c.bush read neither.
    EXPECT_EQ(Remake(), "ab");
    EXPECT_EQ(ValueIn("a.bush", "Haw"), 2u);
    WriteFile("sources/main/b.bush", "# They are red.\nword [ Haw ]");
    // The text is new, so b.bush is made again. Its object comes out the same, so a.bush can be
    // kept.
    EXPECT_EQ(Remake(), "b");
    EXPECT_EQ(ValueIn("a.bush", "Haw"), 2u);
    EXPECT_EQ(ValueIn("c.bush", "Hip"), 1u);

    EXPECT_EQ(Remake(2), "abc");
    // Cuts the last byte off every kept file. Damaged results must be made anew and must not fail
    // the run.
    for (const auto& entry : std::filesystem::directory_iterator(In("kept")))
        std::filesystem::resize_file(entry, std::filesystem::file_size(entry) - 1);
    EXPECT_EQ(Remake(2), "abc");

    // Whoever fails is made again until all is well, and rings are told each time.
    WriteFile("sources/main/b.bush", "also [ a.bush ]");
    // The second round shows that a failure is not kept as if it were a result.
    for (int i = 0; i < 2; i++)
        EXPECT_THAT(Remake(2), testing::StartsWith("failed"));
    WriteFile("sources/main/b.bush", "word [ Sloe ]");
    // The result for c.bush from before the failures is still good.
    EXPECT_EQ(Remake(2), "ab");
    EXPECT_EQ(ValueIn("a.bush", "Sloe"), 2u);
}

TEST_F(KindTest, RecordsAreReadBack) {
    WriteFile("sources/main/a.cdb", "");
    // The record's word is written but not read, and the maker has to refuse such an object.
    EXPECT_FALSE(Make());
}

TEST_F(KindTest, TextsThatALanguageLacksAreTold) {
    // Both folders hold a source with the same name and id, as two languages of one set of texts.
    // The German one lacks No.
    for (const auto& [folder, texts] : {std::pair("english", "Yes No"), {"german", "Yes"}}) {
        WriteFile(std::string("sources/") + folder + "/datafile.txt", "type [ 3 ]");
        WriteFile(std::string("sources/") + folder + "/25000001-words.saying", texts);
    }
    testing::internal::CaptureStderr();
    // A missing text is only told and does not fail the run.
    EXPECT_TRUE(Make());
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              In("sources/german") + ": words.saying lacks \"No\", which another language has\n");
}

}  // namespace
