// Scripts fill records. What the packed bytes say tells at once whether each function wrote the right member, whether
// it told that the member is set, and whether it read its arguments where they lie.

#include "tests/client/glue/Scripts.h"

namespace {

// Lets one list mix whole numbers and floats as they lie in packed bytes. Whole numbers keep their
// low 32 bits, while a fraction is narrowed to float and keeps its bit pattern, so 1.0 becomes
// 0x3F800000 and not 1.
struct Word {
    // Takes values above the range of int. A bare 0xFFFF0000 is unsigned and would fit all three
    // constructors equally badly, so such a word has to be written as int64_t.
    constexpr Word(int64_t whole) : bits(static_cast<uint32_t>(whole)) {}
    constexpr Word(int whole) : bits(static_cast<uint32_t>(whole)) {}
    constexpr Word(double fraction) : bits(std::bit_cast<uint32_t>(static_cast<float>(fraction))) {}
    uint32_t bits;
};

// Packs the object that the last script returned and gives its bytes as words. It reads
// runner.result, so it must be called before another script runs. A result that is no object gives
// an empty list, which then differs from the words wanted.
std::vector<uint32_t> PackedWords(ScriptRunner& runner) {
    const OrnObjectRecord* const record = runner.Machine().Objects().EntryObject(runner.result.Handle());
    if (!record) return {};
    GlueModule& glue = runner.Machine().Glue();
    // A cursor without a buffer only counts, so the first Pack finds the size and the second one
    // fills a buffer of just that size.
    PackCursor measure;
    (void)glue.Pack(record->glueType, record->native, measure);
    std::vector<uint8_t> bytes(static_cast<size_t>(measure.Position()));
    PackCursor cursor = PackCursor::ToPack(bytes);
    EXPECT_TRUE(glue.Pack(record->glueType, record->native, cursor));
    // The division drops a rest of less than four bytes, so such a rest would not show in the
    // comparison.
    std::vector<uint32_t> words(bytes.size() / sizeof(uint32_t));
    std::memcpy(words.data(), bytes.data(), words.size() * sizeof(uint32_t));
    return words;
}

// One row may show more than which member was written. In the PhysicsStory row the same hook is
// added with order key 3, then changed to 1 and added again. The words hold 1 before 3, so AddHook
// copies the hook and keeps the hooks sorted by key.
TEST(RecordNatives, FillRecords) {
    const struct {
        const char* type;
        // Calls need not come in the order of the words: the MovementParameters row sets 5.0, 9.0
        // and 0.5, and they are packed as 0.5, 9.0, 5.0. The variable r is the record under test,
        // and the loop below adds its declaration and the return.
        const char* code;
        // In the MissileParameters rows the first word tells which groups are set, and groups that
        // are not set take no room: SetGroupI alone gives 0x1000 and four more words.
        // LinkRequirements has no such word and packs 0 for what was not set. A 64-bit id takes
        // two words, the low half first, so SetIDB(10) gives 10, 0. In the
        // RandomSelectionTable_Int row the 7 added with 0 is left out, and the entries 1 5 and 9 4
        // are followed by 9 = 5 + 4 and by 4.
        std::vector<Word> words;
    } cases[] = {
        {"BehaviorParams",
         "r.SetField3(5); r.SetField4(2); r.SetField5(6); r.SetField6(8); r.SetIDB(10); r.SetField7(11); "
         "r.SetVector(1.0, 2.0, 3.0); r.SetField10(0); r.SetS8(); r.SetS9(); r.SetS10();",
         {0x325E12, 5, 2, 6, 8, 10, 0, 11, 1.0, 2.0, 3.0, 1, 1, 0, 1}},
        {"BehaviorParams",
         "AAHash t = new AAHash; t.Set(4, 5); r.SetTable(t); r.SetField8(1); r.SetField9(2); r.SetField11(3);",
         {0x810000, 1, 2, 0x02000001, 4, 5, 3}},
        {"FXAndBehaviorInfo",
         "BehaviorParams b = new BehaviorParams; b.SetField1(7); r.SetValue1(1); r.SetValue3(3); "
         "r.SetSecondBehavior(b);",
         {1, 0, 3, 0, 1, 7}},
        {"StoryHookData",
         "r.SetKind3(); r.SetIDA(1); r.SetIDB(2); r.SetValueX(3); r.SetOrderKey(4); r.SetValueP(5); r.SetValueQ(6); "
         "r.SetValueR(7); r.SetValueS(8); r.SetValueT(9);",
         {0x7FA3, 1, 0, 2, 0, 3, 4, 5, 6, 7, 8, 9}},
        {"PhysicsStory",
         "StoryHookData h = new StoryHookData; h.SetOrderKey(3); r.AddHook(h); h.SetOrderKey(1); r.AddHook(h);",
         {0, 2, 0x200, 1, 0x200, 3}},
        {"MissileParameters", "r.SetGroupI(1, 2.5, 3);", {0x1000, 1, 3, 2.5, 1}},
        {"MissileParameters",
         "r.SetGroupC(1, 2); r.SetGroupD(3); r.SetE(4); r.SetF(5); r.SetGroupG(6, 0.5); r.SetGroupJ(7.5);",
         {0x2BC, 1, 1, 2, 3, 1, 4, 5, 6, 0.5, 7.5, 1}},
        {"MissileParameters",
         "r.SetH(1); r.SetGroupK(1.5, 2.5, 3); r.SetModeValue(4); r.SetN(5); r.SetO(6); r.SetP(7); r.SetGroupQ(8, 9);",
         {0x3EC00, 1.5, 2.5, 3, 1, 1, 4, 5, 6, 7, 8, 9}},
        {"MissileTargetingParameters",
         "r.SetTarget1(5, 0.5, 6, new Vector); r.SetValue1(1); r.SetValue2(2); r.SetValue3(3); r.SetValue4(4); "
         "r.SetFlag20(); r.SetFlag400();",
         {0xEA5, 5, 0, 0.5, 6, 0, 0, 0, 1, 2, 3, 4}},
        {"MovementParameters",
         "r.SetFlag8(3); r.SetFlag10(2); r.SetField5(5.0); r.SetField2(9.0); r.SetField1(0.5); r.SetTargetID(7); "
         "Vector v = new Vector; v.Set(0.0, 0.0, 0.5); r.SetVector(v); r.SetWord2(7);",
         {0x16C, 0.5, 9.0, 5.0, 5.0, 7, 0, 0, 0, 0.5, 0, 7}},
        {"DetectionReportType", "r.SetHigh(2); r.SetLow(1);", {1, 2}},
        {"RandomSelectionTable_Int",
         "r.Add(7, 0); r.Add(1, 5); r.AddPending(9, 4); r.FlushPending(); r.AddPending(8, 1);",
         {2, 1, 5, 9, 9, 4, 4, 1, 8, 1, 0}},
        {"RGBAColor", "r.FromARGB(0x80FF0000); r.SetAlpha(1.0);", {int64_t{0xFFFF0000}}},
        {"LinkRequirements", "r.SetWord1(1); r.SetWord3(3); r.SetWord5(r.GetWord3());", {1, 0, 3, 0, 3}},
    };
    ScriptCases scripts;
    for (const auto& each : cases)
        scripts.Add("object", std::string(each.type) + " r = new " + each.type + "; " + each.code + " return r;");
    // A fatal failure inside of Load only leaves Load, so without this check the loop would run
    // scripts that were never loaded.
    ASSERT_NO_FATAL_FAILURE(scripts.Load());
    // Scripts are numbered in the order they were added, so i means the same row in both lists.
    for (size_t i = 0; i < std::size(cases); i++) {
        EXPECT_EQ(scripts.Run(i), OrnResult::Finished) << cases[i].code;
        std::vector<uint32_t> wanted;
        for (const Word& word : cases[i].words)
            wanted.push_back(word.bits);
        // Comparing bits and not values keeps 1 and 1.0 apart, so a setter that stores a float as
        // a whole number is found.
        EXPECT_EQ(PackedWords(scripts.runner), wanted) << cases[i].type << ": " << cases[i].code;
    }
}

// Each script folds what it learns into one number, mostly by giving every answer a factor of its
// own, so that a wrong sum tells which part went wrong. Where a function refuses, the variable
// passed by ref is often added too, which shows that it was left alone: GetInt of an empty
// BaseProperty gives 0 * 10 + 7.
TEST(RecordNatives, AnswerAsTold) {
    // Some sums, worked out: SetIntAt(4, 8) is out of range and reads back as 0, so 9 + 0 = 9. A
    // heading of -90 reads as 270 degrees and as -90 signed, together 180. AtanRatio(3.0, 3.0) is
    // pi / 4, twice that is 1.57, and the cast cuts it to 1. The table of 100 entries gives each
    // of 0 to 99 once before Take answers false, and these add up to 4950.
    ExpectAnswers({
        // Indices out of range
        {"DetectionProfile p = new DetectionProfile; p.SetIntAt(3, 9); p.SetIntAt(4, 8); "
         "return (p.GetIntAt(3) + p.GetIntAt(4)) as int;",
         9},
        {"CollisionProfile p = new CollisionProfile; ObjCollisionProfile o = new ObjCollisionProfile; "
         "return p.GetObjectAt(0, ref o) as int;",
         0},
        {"PropertyCollection c = new PropertyCollection; PropertyGroup g = new PropertyGroup; "
         "return c.GetGroupAt(-1, ref g) as int;",
         0},
        {"MovementParameters m = new MovementParameters; Position p = new Position; return m.PopPath(ref p) as int;",
         0},
        // Modes that have no value
        {"CollisionProfile p = new CollisionProfile; Vector v = new Vector; uint word = 5; "
         "return p.GetPoint(ref v, ref word) as int * 10 + (word as int);",
         5},
        // Values of properties, and of another type than the variable wants
        {"BaseProperty p = new BaseProperty; int value = 7; return p.GetInt(ref value) as int * 10 + value;", 7},
        // Directions
        {"Heading h = new Heading; h.SetDegrees(-90.0); return h.GetDegrees() as int + (h.GetSigned() as int);", 180},
        {"Position a = new Position; Position b = new Position; Vector v = new Vector; v.Set(1.0, 1.0, 2.5); "
         "b.SetOrigin(v); return a.GetQuadrant(3.0, b);",
         49},
        {"Position a = new Position; Position b = new Position; b.SetCellID(5); "
         "return a.SameLandblock(a) as int * 2 + (a.SameLandblock(b) as int);",
         2},
        {"Vector a = new Vector; Vector b = new Vector; b.Set(0.0001, 0.0, 0.0); return a.Equals(b) as int;", 1},
        {"int64 group; return WorldGrid.GetLandblockInstanceID(0, ref group) as int * 2 + "
         "(WorldGrid.GetLandblockInstanceID(5, ref group) as int);",
         1},
        // Numbers, texts and flags
        {"return (ScriptMath.AtanRatio(0.0, 5.0) + ScriptMath.AtanRatio(3.0, 3.0) * 2.0) as int;", 1},
        {"return ScriptMath.AbsInt(-5) + ScriptMath.MinInt(-3, 4);", 2},
        {"return (ScriptMath.MinUInt64(0xFFFFFFFFFFFFFFFF, 7) as int);", 7},
        {"return ScriptRandom.RandomNormalBoundedDev(50.0, 51.0, 3.0, 0.1) as int;", 3},
        {"return ScriptFlags.TestFlagsA(4) as int * 2 + (ScriptFlags.TestFlagsB(1) as int);", 2},
        {"return TextTools.IsLong(\"012\") as int * 4 + TextTools.IsUnsigned(\"12abc\") as int * 2 + "
         "(TextTools.IsDouble(\"\") as int);",
         5},
        {"wpstring p = \"a/b\"; TextTools.MakeDirectoryPath(ref p, true); return p.Equals(\"a\\\\b\\\\\", true) as "
         "int;",
         1},
        {"wpstring p = \"c:\\\\a.b\\\\name\"; TextTools.RemoveFileName(ref p); return p.GetLength();", 8},
        {"return (ValueFormat.JoinInt(\"a\", 5, true) == \"a5\") as int;", 1},
        // Objects and classes
        {"return (ScriptObjects.GetClassName(this) == \"Cases\") as int + (ScriptVM.ClassIndex(\"Nobody\") == -1) as "
         "int;",
         2},
        {"VMData d = new VMData; d.SetValue(3, d); return d.HasKey(3) as int * 2 + (d.GetValue(4) == null) as int;", 3},
        // Draws empty a table.
        {"RandomSelectionTable_Int t = new RandomSelectionTable_Int; for (int i = 0; i < 100; i++) t.Add(i, i % 7 + "
         "1); "
         "int sum = 0; int drawn; while (t.Take(ref drawn)) sum += drawn; return sum;",
         4950},
    });
}

// The script ends, the machine does not, and the log tells the line.
TEST(RecordNatives, RefuseOtherObjects) {
    ScriptCases scripts;
    scripts.Add("int", "MissileInfo info = new MissileInfo; info.SetParameters(null); return 1;");
    scripts.Add("int", "Vector none; return none.Length() as int;");
    scripts.Add("int",
                "object text = \"brass\"; object other = text; CollisionProfile p = new CollisionProfile; "
                "return p.GetBlock(ref other) as int;");
    ASSERT_NO_FATAL_FAILURE(scripts.Load());
    // The return behind the refused call is not reached, or this would be Finished.
    EXPECT_EQ(scripts.Run(0), OrnResult::Stop);
    EXPECT_EQ(scripts.Run(1), OrnResult::Stop);
    // One line for each of the two runs. This must be an ASSERT because the lines below read
    // log[0].
    ASSERT_EQ(scripts.runner.log.size(), 2u);
    EXPECT_NE(scripts.runner.log[0].find("MissileInfo.SetParameters"), std::string::npos) << scripts.runner.log[0];
    EXPECT_NE(scripts.runner.log[0].find("test, line 2"), std::string::npos) << scripts.runner.log[0];
}

}  // namespace
