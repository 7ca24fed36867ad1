/*
 * Packs a small document by hand, writes it to files and loads it with LoadDocument. A file that
 * begins with the mark is read by the record formats that the installed service supplies; one
 * without it is read as text. The service is asked for the file's name with the ending .fmt.
 */
#include "core/Services.h"
#include "core/document/PackedDocument.h"
#include "tests/platform/Sandbox.h"

namespace {

// A list of chairs, each with a name and either a price or the word "free".
RecordFormats Chairs() {
    return {
        {{1,
          {.members = {{.kind = PFileKind::PackedConstant, .constant = "chair", .record = 2, .least = 0, .most = 9}}}},
         {2, {.members = {{.kind = PFileKind::String, .record = 3}}}},
         {3,
          {.members = {{.kind = PFileKind::Float},
                       {.kind = PFileKind::PackedConstant, .constant = "free", .record = 3}},
           .isChoice = true}}}};
}

class PackedDocument : public Sandbox {};

TEST_F(PackedDocument, IsReadByItsFormat) {
    std::vector<uint8_t> bytes(100);
    PackCursor cursor = PackCursor::ToPack(bytes);
    const auto put = [&](auto value) { PackRaw(cursor, value); };
    put(PackedDocumentMark);
    put(uint32_t{1});
    put(uint32_t{2});
    PString name = "throne";
    PackString(cursor, name);
    // Index 0 chooses the price. The second chair has index 1 for "free", then index 0 for the 1.5
    // below it.
    put(uint32_t{0});
    put(2.5f);
    PackString(cursor, name);
    put(uint32_t{1});
    put(uint32_t{0});
    put(1.5f);
    const std::string_view packed(reinterpret_cast<const char*>(bytes.data()), static_cast<size_t>(cursor.Position()));
    WriteFile("hall.chairs", packed);
    // One byte less cuts the last float short, and the whole load must fail.
    WriteFile("cut.chairs", packed.substr(0, packed.size() - 1));
    WriteFile("plain.chairs", "chair");
    EXPECT_FALSE(LoadDocument(PString(In("hall.chairs")))) << "nobody knows its format";

    struct : Services {
        std::shared_ptr<const RecordFormats> FindRecordFormats(const PString& wanted) const override {
            EXPECT_TRUE(wanted == "hall.fmt" || wanted == "cut.fmt") << wanted.Text();
            return std::make_shared<const RecordFormats>(Chairs());
        }
    } services;
    Services::Install(&services);
    const auto hall = LoadDocument(PString(In("hall.chairs")));
    EXPECT_FALSE(LoadDocument(PString(In("cut.chairs"))));
    EXPECT_FALSE(LoadDocument(PString(In("missing.chairs"))));
    EXPECT_EQ(LoadDocument(PString(In("plain.chairs")))->GetChildString(0), "chair");
    // The service is a local object, so it is removed before an ASSERT can leave the test.
    Services::Install(nullptr);

    ASSERT_TRUE(hall);
    ASSERT_EQ(hall->ChildCount(), 2u);
    const PFileNode& second = *hall->GetChild(1);
    EXPECT_EQ(second.GetChildString(0), "throne");
    EXPECT_EQ(second.GetChild(0)->GetChildString(0), "free");
    EXPECT_EQ(second.GetChild(0)->GetChild(0)->GetChildString(0), "1.5");
}

}  // namespace
