// The maker from the side of a kind of sources.

#include <gmock/gmock.h>

#include "client/data/EnumMapper.h"
#include "client/data/file/DatFile.h"
#include "tests/platform/Sandbox.h"
#include "tools/datamaker/DataMaker.h"

namespace {

// "grow [ 3 ]" makes a mapper of its own and three parts. Another source's part is looked at in "like [ oak.tree/2 ]".
const SourceKind tree({".tree"}, [](DataMaker& maker, const Source&) {
    const PFileNode* const document = maker.Document();
    EnumMapper own;
    uint32_t count = 0;
    if (const PFileNode* const like = document ? document->FindChild("like") : nullptr) {
        const auto other = FetchReadyData<EnumMapper>(maker.IdOf(like->GetChildString(0).AsView()));
        if (!other) return false;
        other->ForEach([&own](uint32_t value, const PString& name) { own.AddValue(name, value + 100); });
    }
    const PFileNode* const grow = document ? document->FindChild("grow") : nullptr;
    if (grow && !grow->GetChild(0)->GetUInt(count)) return false;
    for (uint32_t i = 1; i <= count; i++) {
        EnumMapper part;
        part.AddValue("Leaves", i);
        if (!maker.StorePart(std::to_string(i), part)) return false;
    }
    return document && maker.Store(own);
});

// A record that forgets what it wrote.
struct Forgetful : DataObject {
    static constexpr uint32_t Type = data_type::Cdb;
    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override {
        return DataObject::Serialize(cursor) && (cursor.IsUnPacking() || !isFull || PackUInt32(cursor, word));
    }
    bool isFull = false;
    uint32_t word = 0;
};
const DataClass forgetfulClass(Forgetful::Type, NewDataObject<Forgetful>);
const RecordKind<Forgetful> forgetful([](DataMaker&, PFileNode&, Forgetful& record) { return record.isFull = true; });

// Expects a text that stands in the source.
const SourceKind saying({".saying"}, [](DataMaker& maker, const Source& source) {
    const PFileNode* const document = maker.Document();
    for (const RefHandle<PFileNode>& node : document->Children())
        maker.ExpectInAllLanguages(node->GetString().AsView());
    const uint8_t byte = 1;
    return maker.StoreBytes(source.id, {&byte, 1});
});

class KindTest : public Sandbox {
protected:
    bool Make() const { return DataMaker().MakeAll(In("sources"), root); }
};

TEST_F(KindTest, OneSourceMayMakeManyObjectsThatOthersName) {
    WriteFile("sources/main/datafile.txt", "type [ 1 ]");
    WriteFile("sources/main/23000050-birch.tree", "like [ oak.tree/2 ]");  // comes first, and needs the oak
    WriteFile("sources/main/23000100-oak.tree", "grow [ 3 ]");
    ASSERT_TRUE(Make());
    DatFile file;
    DatFileOpenDesc desc;
    desc.name = In("main.dat").c_str();
    desc.flags = DatReadOnly;
    ASSERT_TRUE(file.Open(desc));
    EXPECT_THAT(file.GetFileIds(),
                testing::ElementsAre(0x23000050, 0x23000100, 0x23000101, 0x23000102, 0x23000103, DatFile::HistoryId));
    DatFileBuffer bytes;
    EnumMapper birch;
    ASSERT_TRUE(file.ReadFile(0x23000050, bytes) && birch.UnPack(bytes.Bytes()));
    EXPECT_EQ(birch.FindValue("Leaves"), 102u);

    // Two that need each other, and parts that meet another source.
    WriteFile("sources/main/23000100-oak.tree", "like [ birch.tree/1 ]");
    EXPECT_FALSE(Make());
    WriteFile("sources/main/23000100-oak.tree", "grow [ 3 ]");
    WriteFile("sources/main/23000102-elm.tree", "grow [ 0 ]");
    EXPECT_FALSE(Make());
}

TEST_F(KindTest, RecordsAreReadBack) {
    WriteFile("sources/main/52000001-a.cdb", "");
    EXPECT_FALSE(Make());
}

TEST_F(KindTest, TextsThatALanguageLacksAreTold) {
    for (const auto& [folder, texts] : {std::pair("english", "Yes No"), {"german", "Yes"}}) {
        WriteFile(std::string("sources/") + folder + "/datafile.txt", "type [ 3 ]");
        WriteFile(std::string("sources/") + folder + "/25000001-words.saying", texts);
    }
    testing::internal::CaptureStderr();
    EXPECT_TRUE(Make());
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              In("sources/german") + ": words.saying lacks \"No\", which another language has\n");
}

}  // namespace
