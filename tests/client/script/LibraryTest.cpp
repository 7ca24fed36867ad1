// Libraries: from text to bytes and back, damaged ones, and what is known of their source.

#include <gmock/gmock.h>

#include "client/script/NameIdMap.h"
#include "client/script/NativeCall.h"
#include "client/script/OrnInstruction.h"
#include "client/script/ScriptHost.h"
#include "tests/client/script/Scripts.h"
#include "tests/platform/Sandbox.h"
#include "tools/scriptmaker/ScriptDisassembler.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using Bytes = std::vector<uint8_t>;

// Gives null for bytes that are refused, so tests can treat reading as one step that works or
// fails.
std::shared_ptr<OrnLibraryLoader> Read(const Bytes& bytes) {
    auto library = std::make_shared<OrnLibraryLoader>();
    return library->ReadBytestream(bytes) ? library : nullptr;
}

// All kinds of record, and code that no text has words for.
std::shared_ptr<OrnLibraryLoader> MakeOddLibrary() {
    auto library = Assemble(R"(
        property "$pyx" "13"
        property "key" "with \"quotes\"\n"
        string "\u00e9\ud83d twice"
        string "\u00e9\ud83d twice"
        class First = 3
            field a
            field b:64
            method Go = 7
        class Second : First = 1
        Second.Go(x):
            enter y, z:64
            push.lit 1.5
            push.lit 7 tag 4
            push.lit64 2.5
            push.imm null
            push.global 1
            switch there 1:here 2:there
        here:
            call.this First.Go exact
            call.virt.ref a Second.new
            word 0x12345678
            word 0xcdef00ff
        there:
            ret)");
    // From here on the records are filled by hand, since the text above does not set them.
    library->parts = {{"record", {{"part", {1, 2}, 3}}, {4}}};
    library->wordMap = {5, {{1, 2}, {3, 4}}};
    library->lines = {{"file.w", {{0, 1}, {4, 2}}}};
    // The missing line end must survive the way through text and back, so nothing may add one.
    library->sources = {{"file.w", "no line end"}};
    library->namedRecords = {{"named", {1, 2}, {{{1, 2, 3}, "one", "two"}}}};
    library->classDescriptions[0].secondName = "other";
    // One list is empty, so that its length is written and read even though nothing follows it.
    library->constants.lists = {{1, 2, 3}, {}};
    return library;
}

// As another compiler may leave it.
std::shared_ptr<OrnLibraryLoader> SampleWithSymbols(const SymbolList& symbols) {
    auto library = AssembleSample();
    library->symbols = symbols;
    return library;
}

TEST(Library, TextAndBytesAreTheSame) {
    // Names that fit no class of the sample, and one name at two offsets. They must be kept as
    // they are, in this order.
    const SymbolList strange{{{"operator new", 0}, {"Nobody.Go", 40}, {"Thing.Go", 136}, {"Thing.Go", 176}}};
    // The last library is empty; the others cover no symbols, odd ones and hand-made records.
    for (const auto& library : {AssembleSample(), SampleWithSymbols({}), SampleWithSymbols(strange), MakeOddLibrary(),
                                std::make_shared<OrnLibraryLoader>()}) {
        const Bytes bytes = library->WriteBytestream();
        const auto read = Read(bytes);
        // Must end the test when it fails, as the lines below use the library.
        ASSERT_NE(read, nullptr);
        // Two ways are tested: bytes to library to bytes, and further through the text of the
        // disassembler. Comparing bytes also catches records that change their order.
        EXPECT_EQ(read->WriteBytestream(), bytes);
        EXPECT_EQ(Assemble(Disassemble(*read))->WriteBytestream(), bytes) << Disassemble(*read);
    }
    // Just the magic and version 15. Reading must remember that there were no records, or writing
    // would add empty ones.
    const Bytes empty{0x42, 0x53, 0x01, 0x1A, 15, 0, 0, 0};
    EXPECT_EQ(Read(empty)->WriteBytestream(), empty) << "a library without records gets none";
}

// The program works on a library that others may share, so linking and running must not write into
// it.
TEST(Library, RunningChangesNoByte) {
    const auto library = AssembleSample();
    const Bytes bytes = library->WriteBytestream();
    ScriptRunner runner;
    ASSERT_TRUE(runner.Load(library));
    EXPECT_EQ(runner.Call("Village.Day"), OrnResult::Finished);
    EXPECT_EQ(library->WriteBytestream(), bytes);
}

TEST(Library, TheFormatIsFixed) {
    const auto library = Assemble("class A\nA.Go():\nenter 2\npush.lit 7\nret\n");
    // Limits the output to these two records and sets their order; the comparison below would
    // otherwise hold more than the text needs.
    library->recordTypes = {OrnLibraryLoader::Code, OrnLibraryLoader::Symbols};
    // The code record counts 20 bytes: 4 for the inner length and 16 for four words, as push.lit
    // takes two. The symbols record counts 10, though 12 follow, so padding is not part of the
    // length.
    EXPECT_EQ(
        library->WriteBytestream(),
        (Bytes{0x42, 0x53, 0x01, 0x1A, 15, 0, 0, 0,                                   // magic, version
               1,    0,    0,    0,    20, 0, 0, 0, 16,  0,   0,   0,                 // code: length, bytes
               9,    0,    2,    0,    2,  2, 0, 0, 7,   0,   0,   0,   10, 0, 0, 0,  // enter, push.lit, ret
               0,    1,    0,    0,    10, 0, 0, 0, 'A', '.', 'G', 'o', 0,  0, 0, 0, 0, 0, 0, 0}));  // symbols, padding
}

TEST(Library, MistakesInATextAreTold) {
    constexpr struct {
        const char* code;
        const char* error;
    } cases[] = {
        {"again:\nagain:", "test:4: this name is taken: again"},
        {"enter a, b, a", "test:3: this name is taken: a"},
        {"enter x", "test:3: this name is taken: x"},
        {"ret\nMain.Run():", "test:4: this name is taken: Main.Run"},
        {"ret\nMian.Go():", "test:4: no such class: Mian"},
        {"push.imm 40000", "test:3: a number that does not fit"},
        {"dropn -1", "test:3: a number that does not fit"},
        {"push.lit 4294967296", "test:3: no number, or none that fits: 4294967296"},
        {"push.lit 1e3", "test:3: no number, or none that fits: 1e3"},
        {"push.lit 1.5.2", "test:3: no number, or none that fits: 1.5.2"},
        {"jmp nowhere", "test:3: no such label: nowhere"},
        {"switch a 1 b 2 c", "test:3: a switch takes a label, and then a value:label for each case"},
        {"switch a 1:", "test:3: a switch takes a label, and then a value:label for each case"},
        {"call.native wpstring.Shout", "test:3: no such native function: wpstring.Shout"},
        {"enter\npush.imm 1\ncall.native wpstring.Clear", "test:5: wpstring.Clear(wpstring): value 1 has the type int"},
        {"enter\npush.imm 0\npush.lit64 2.5\npush.imm null\ncall.native StringFunctions.CopyStringValue",
         "test:7: StringFunctions.CopyStringValue(null, wpstring) wpstring: value 2 has the type double"},
        {"enter\npush.imm null\ncall.native ScriptDebug.PrintInt",
         "test:5: ScriptDebug.PrintInt(null, int): too few values are pushed"},
        {"enter\npush.local x\npush.local x\ncall.native.local x wpstring.Find",
         "test:6: wpstring.Find(wpstring, wpstring) int: a literal must be pushed first, for the result"},
    };
    for (const auto& [code, error] : cases) {
        ScriptAssembler assembler;
        assembler.AddText(std::string("class Main\nMain.Run(x):\n") + code, "test");
        EXPECT_EQ(assembler.Finish(), nullptr) << code;
        EXPECT_THAT(assembler.Errors(), ElementsAre(error));
    }
}

TEST(Library, ANativeFunctionHasItsOwnNumberAndName) {
    constexpr NativeFunction nothing = Native<[](StaticReceiver) {}>;
    // Declares one more method for the string type and then builds a table, which gathers the
    // known types and dies on a clash. The type lives until the end of the call, so it is still
    // there when the table is built.
    const auto add = [&](uint16_t number, const char* name) {
        const NativeMethod methods[] = {{number, name, nothing}};
        const NativeType type(GlueTypeId::String, "wpstring", methods);
        NativeTable();
    };
    // EXPECT_DEATH runs this in a child process, so the extra type does not disturb the other
    // tests.
    EXPECT_DEATH(add(4, "Shout"), "the number 0x00760004 of the native function wpstring.* is taken");
    // The number 99 is free here, so it is the name alone that clashes.
    EXPECT_DEATH(add(99, "Clear"), "two native functions are called wpstring.Clear");
}

// A damaged loop may have lost its end, which is no crash.
bool HasLoop(const OrnLibraryLoader& library) {
    // The code is kept as bytes; it is copied into words because a byte buffer promises no
    // alignment for them. A rest of fewer than four bytes is left out.
    std::vector<uint32_t> code(library.code.size() / 4);
    std::memcpy(code.data(), library.code.data(), code.size() * 4);
    for (std::span<const uint32_t> rest = code; !rest.empty();) {
        // At least one word, so that the walk goes forward even when damaged code gives a length
        // of 0.
        const size_t length = std::max<size_t>(OrnInstruction::InstructionLength(rest), 1);
        const OrnOperands operands = OrnInstruction::Of(rest[0]).operands;
        // A branch with a negative distance goes back, which is what a loop needs.
        if (operands == OrnOperands::Branch && OrnInstruction::Small(rest[0]) < 0) return true;
        for (size_t i = 1; i < length && operands == OrnOperands::Switch; i++) {
            // Every word behind the first except word 2 is tested, whether it is a distance or
            // not. A negative one may thus count as a loop where there is none, which merely
            // leaves that library out.
            if (i != 2 && static_cast<int32_t>(rest[i]) < 0) return true;
        }
        rest = rest.subspan(length);
    }
    return false;
}

TEST(Library, DamageNeverCrashes) {
    // Try makes a Tool and calls two functions of it through a local, so that damage can hit
    // fields, strings, locals and virtual calls while they are in use.
    ScriptAssembler assembler;
    assembler.AddFile("tests/client/script/village/things.orna");
    assembler.AddText(R"(
        Tool.Try():
            enter saw
            new.script Tool
            push.imm saw
            store.drop 1
            push.imm 5
            push.global "A saw"
            call.virt.local saw Thing.Become
            dropn 3
            push.imm null
            call.virt.local saw Thing.Describe
            dropn 2
            ret)",
                      "try");
    const Bytes bytes = assembler.Finish()->WriteBytestream();
    for (size_t length = 0; length < bytes.size(); length++) {
        const auto library = Read(Bytes(bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(length)));
        // A shortened file may still be read when the cut falls between two records, but then at
        // least one kind of record must be missing.
        EXPECT_TRUE(!library || library->recordTypes.size() < std::size(OrnLibraryLoader::RecordTypes)) << length;
    }

    int ran = 0;
    for (size_t at = 0; at < bytes.size(); at++) {
        Bytes flipped = bytes;
        // One bit for each byte, and another one from byte to byte: bit 0 in byte 0, bit 1 in byte
        // 9, and so on.
        flipped[at] ^= static_cast<uint8_t>(1 << at % 8);
        const auto library = Read(flipped);
        ScriptRunner runner;
        // Leaves out what is refused at reading or linking, and code with a loop, which might run
        // without end.
        if (!library || !runner.Load(library) || HasLoop(*library)) continue;
        // The result does not matter; getting here and back without a crash is the test.
        runner.Call("Tool.Try");
        ran++;
    }
    // Makes sure that the conditions above did not leave out nearly everything, which would let
    // the test pass without running code.
    EXPECT_GT(ran, 500);
}

TEST(Library, WhatIsNoLibraryIsRefused) {
    const Bytes bytes = Assemble("property \"$pyx\" \"13\"\n")->WriteBytestream();
    // Reads the library with one byte replaced. Byte 0 belongs to the magic, byte 4 to the version
    // and byte 8 to the kind of the first record.
    const auto messages = [&](size_t at, uint8_t value) {
        Bytes changed = bytes;
        changed[at] = value;
        OrnLibraryLoader library;
        const bool isRead = library.ReadBytestream(changed);
        return std::pair(isRead, library.messages);
    };
    // Puts in the value that is there already, which shows that the unchanged library is read
    // without a message.
    EXPECT_EQ(messages(0, 0x42), std::pair(true, std::vector<PString>{}));
    EXPECT_FALSE(messages(0, 0x43).first);
    EXPECT_FALSE(messages(8, 8).first) << "a record that nobody knows";
    const auto [isRead, warnings] = messages(4, 14);
    EXPECT_TRUE(isRead) << "another version is tried";
    EXPECT_THAT(warnings, ElementsAre(testing::Truly([](const PString& text) {
                    return text.Find("The bytestream is too old for this version of the interpreter.") > 0;
                })));

    OrnLibraryLoader other;
    // A wrong value of this property refuses the whole library; the next check gives the same
    // value to another property and is accepted. It uses the same loader, so a refusal does not
    // spoil it for the next reading.
    EXPECT_FALSE(other.ReadBytestream(Assemble("property \"$pyx\" \"12\"\n")->WriteBytestream()));
    EXPECT_TRUE(other.ReadBytestream(Assemble("property \"$pyy\" \"12\"\n")->WriteBytestream()));
}

TEST(Library, NamesAreFoundBothWays) {
    NameIdMap map(2);
    // The second number is ten times the first, so a lookup shows that both were kept together.
    const auto insert = [&](const char16_t* name, uint32_t first) {
        NameIdPair pair;
        pair.first = first;
        pair.second = first * 10;
        map.Insert(name, pair);
    };
    insert(u"one", 1);
    insert(u"three", 3);
    // The name is there already, with 1. Both entries stay, so three are counted and 5 leads to
    // the name as well.
    insert(u"one", 5);
    // Pack fills what it is given, so the room must have the size that the map asks for.
    Bytes bytes(map.GetPackSize());
    map.Pack(bytes);

    NameIdMap read(2);
    ASSERT_TRUE(read.UnPack(bytes));
    EXPECT_EQ(read.Count(), 3u);
    EXPECT_EQ(read.FindName(u"three")->pair.second, 30u);
    EXPECT_EQ(read.FindFirst(5)->name, u"one");
    EXPECT_EQ(read.FindName(u"two"), nullptr);
    Bytes again(read.GetPackSize());
    read.Pack(again);
    EXPECT_EQ(again, bytes);
    // Every shortened form must be refused, down to no bytes at all.
    for (size_t length = 0; length < bytes.size(); length++)
        EXPECT_FALSE(NameIdMap().UnPack(std::span(bytes).first(length))) << length;
    EXPECT_EQ(NameIdMap().GetPackSize(), 4u);
}

class Source : public Sandbox {};

TEST_F(Source, IsKnownByLineAndName) {
    OrnDebugInfo info;
    // Numbers begin at 1, and a name that comes again gets the number it had.
    EXPECT_EQ(info.InternFileName("a"), 1u);
    EXPECT_EQ(info.InternFileName("b"), 2u);
    EXPECT_EQ(info.InternFileName("a"), 1u);
    EXPECT_TRUE(info.AddSource(1, "abc"));
    // The first text of a file stays; a later one is refused.
    EXPECT_FALSE(info.AddSource(1, "later"));
    EXPECT_TRUE(info.AddSource(2, ""));
    // A text without a line end gets one, but an empty text stays empty.
    EXPECT_EQ(*info.FindSource(1), "abc\n");
    EXPECT_EQ(*info.FindSource(2), "");
    // Lines and symbols are added out of order here: offset 40 comes before offset 8.
    info.AddLine(40, 1, 3);
    info.AddLine(8, 2, 1);
    info.AddSymbol(8, "first");
    info.AddSymbol(40, "second");
    info.AddSymbol(40, "second again");

    // Each line is a hexadecimal number and a name. Empty lines are skipped, the first name of a
    // number wins, and reading ends at the line without a number, so 30 is not reached.
    WriteFile("weenie/orn/READONLY_wlink.map", "1f one\n\n20 two\n20 again\nno map\n30 three\n");
    info.Finish();
    EXPECT_EQ(info.FindId(0x1f), nullptr) << "nobody says where the map is";
    SetVariable("PROJECT_DAT", root);
    // Finish may be called again; this time the variable leads it to the map.
    info.Finish();
    EXPECT_EQ(*info.FindId(0x1f), "one");
    EXPECT_EQ(*info.FindId(0x20), "two");
    EXPECT_EQ(info.FindId(0x30), nullptr) << "behind a line that is none";

    PString file;
    uint32_t line = 0;
    // Offset 4 lies before the first entry, at 8, and belongs to no line. Offset 12 lies behind it
    // and takes its file and line.
    EXPECT_FALSE(info.FindLine(4, file, line));
    EXPECT_TRUE(info.FindLine(12, file, line));
    EXPECT_TRUE(file == "b" && line == 1);
    EXPECT_EQ(info.FindSymbol(4), nullptr);
    // The nearest symbol at or before 44 is at 40, where the one added first is found.
    EXPECT_EQ(*info.FindSymbol(44), "second");
}

TEST_F(Source, IncludesEachFileOnce) {
    WriteFile("main.orn", "include \"part.orn\"\ninclude \"part.orn\"\n");
    // Includes its includer under another spelling of the path. Unless both spellings count as one
    // file, the two would include each other without end, and Part would be declared twice.
    WriteFile("part.orn", "include \"./main.orn\"\nclass Part\n");
    ScriptAssembler assembler;
    assembler.AddFile(In("main.orn"));
    EXPECT_NE(assembler.Finish(), nullptr);
}

// The host finds its library where the command line, the data files or the environment say.
class Host : public Sandbox {
protected:
    // Number 0 means that no library has the name, so the host falls back to number 1. The class
    // in each library has its own name, by which a test sees which one was read.
    struct Services : ScriptServices {
        uint32_t FindLibrary(const PString& name) override { return name == "other" ? 2 : 0; }
        uint32_t DefaultLibrary() override { return 1; }
        std::shared_ptr<const OrnLibraryLoader> ReadLibrary(uint32_t dataId) override {
            return Assemble(dataId == 2 ? "class Other\n" : "class Usual\n");
        }
        // Keeps the last line alone.
        void Log(const PString& line) override { log = line; }
        PString log;
    };
    struct Commands : ScriptCommands {
        void Reset() override {}
    };
    struct TestHost : ScriptHost {
        using ScriptHost::ScriptHost;
        std::unique_ptr<ScriptedGameObject> CreateScriptObject(const GameObjectDescription&) override {
            return std::make_unique<ScriptedGameObject>();
        }
        std::unique_ptr<NativeResolver> CreateNativeResolver() override { return std::make_unique<NativeTable>(); }
        std::unique_ptr<GlueModule> CreateGlueModule() override { return std::make_unique<GlueTable>(); }
        std::unique_ptr<PackObj> CreateRecord() override { return nullptr; }
        std::unique_ptr<PackObj> CreateRecordFrom(const PackObj&) override { return nullptr; }
    };

    // The name of the one class of the library that was loaded.
    PString Start(const std::function<void(ScriptHost&)>& prepare) {
        // Install refuses a second host, so the one from an earlier start has to go first.
        ScriptHost::Destroy();
        EXPECT_TRUE(ScriptHost::Install(std::make_unique<TestHost>(true, services, std::make_unique<Commands>())));
        // Name and path are set between installing and starting, since starting is what looks for
        // the library.
        prepare(*ScriptHost::Global());
        if (!ScriptHost::StartGlobal()) return "(failed)";
        return ScriptHost::Global()->Interpreter()->Program().ClassName(0);
    }
    void TearDown() override {
        // The host is global and uses the services of this fixture, so it must be gone before they
        // are.
        ScriptHost::Destroy();
        Sandbox::TearDown();
    }

    Services services;
};

TEST_F(Host, FindsItsLibrary) {
    SetVariable("WLIBPATH", {});
    const Bytes bytes = Assemble("class Disk\n")->WriteBytestream();
    // The length is given because the bytes contain zeros, at which a plain string would end.
    WriteFile("disk.wlib", {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    std::string path;

    EXPECT_FALSE(ScriptHost::StartGlobal()) << "there is no host yet";
    EXPECT_EQ(Start([](ScriptHost&) {}), "Usual");
    EXPECT_FALSE(ScriptHost::Install(nullptr)) << "one at most";
    EXPECT_NE(ScriptHost::CreateObject({}), nullptr);
    EXPECT_TRUE(platform::ReadEnvironment("WLIBPATH", path));
    // Starting without a path writes the usual one into the variable. No such file is in the
    // sandbox, yet the start succeeds with the default library.
    EXPECT_EQ(path, "weenie/orn/client.wlib");
    EXPECT_EQ(Start([](ScriptHost& host) { host.SetLibraryName("other"); }), "Other");
    // The name is not found, which leads to the default library and not to a failure.
    EXPECT_EQ(Start([](ScriptHost& host) { host.SetLibraryName("unknown"); }), "Usual");
    EXPECT_EQ(Start([&](ScriptHost& host) { host.SetDiskLibraryPath(In("disk.wlib").c_str()); }), "Disk");
    EXPECT_TRUE(platform::ReadEnvironment("WLIBPATH", path));
    EXPECT_EQ(path, In("disk.wlib"));
    // Depends on the start before it: an empty path leaves the variable alone, which still names
    // the file on disk.
    EXPECT_EQ(Start([](ScriptHost& host) { host.SetDiskLibraryPath(""); }), "Disk") << "the variable's value stays";
    // A path that was asked for must work: the host fails here although the default library could
    // be read.
    EXPECT_EQ(Start([](ScriptHost& host) { host.SetDiskLibraryPath("nowhere.wlib"); }), "(failed)");
    EXPECT_EQ(services.log, "Cannot read the script library \"nowhere.wlib\".");
}

TEST_F(Host, DevelopersMayCheckVersions) {
    struct Glue : GlueTable {
        bool VersionCheck(const PString& module, const PString& stamp, PString& message) override {
            seen += std::string(module.Text()) + "=" + stamp.Text() + " ";
            message = "another stamp";
            // Rejects every stamp. Adopt must succeed all the same, so the check warns and does
            // not prevent loading.
            return false;
        }
        std::string seen;
    };
    // With 0 nobody is asked; with 1 each property of the library is passed on, in the order of
    // the text.
    for (const char* const wanted : {"0", "1"}) {
        SetVariable("InterpVersionCheck", wanted);
        OrnProgram program;
        NativeTable natives;
        Glue glue;
        // Declared last, so it is destroyed before the program, the natives and the glue that it
        // was given.
        OrnInterpreter machine(program, natives, glue, services);
        EXPECT_TRUE(program.Adopt(machine, Assemble("property \"a\" \"1\"\nproperty \"b\" \"2\"\n")));
        EXPECT_EQ(glue.seen, *wanted == '0' ? "" : "a=1 b=2 ");
    }
    EXPECT_EQ(services.log, "another stamp");
}

}  // namespace
