/*
 * Checks how paths are normalised and split, and what creating, reading, copying and deleting
 * through them does on a real disk. Most paths are relative, so they land in the fresh folder that
 * the fixture has made current. Changes on disk are mostly looked up through platform functions
 * and the fixture's helpers, so that FilePath does not vouch for itself. The last test needs no
 * files and joins the parts of a patch entry.
 */
#include "online/FilePath.h"
#include "online/PatchFileEntry.h"
#include "tests/online/Folder.h"

using namespace online;

namespace {

using FilePathTest = Folder;

// HRESULTs made from Win32 error codes: the low words 2 and 0x50 (80) mean a missing and an
// already existing file.
constexpr Result FileNotFound = 0x80070002, FileExists = 0x80070050;

// Takes a non-const reference, so a temporary cannot be passed and the wrapped bytes outlive the
// buffer in the calls below.
SmartBuffer BufferOf(std::string& bytes) {
    return SmartBuffer::WrapExternal(bytes.data(), static_cast<uint32_t>(bytes.size()));
}

TEST_F(FilePathTest, PathsAreKeptInOneForm) {
    const struct {
        const char16_t *text, *path, *file, *folder;
    } cases[] = {
        {u"data/maps/", u"data\\maps", u"maps", u"data"},
        {u"C:\\game\\\\", u"C:\\game", u"game", u"C:"},
        {u"/", u"\\", u"", u"\\"},
        {u"/opt", u"\\opt", u"opt", u"\\"},
        {u"file", u"file", u"file", u""},
        {u"C:\\", u"C:", u"", u""},
        {u"C:file", u"C:file", u"file", u"C:"},
        {u"data\\C:", u"data\\C:", u"C:", u"data"},
    };
    // A colon splits only as the second character: "C:file" gives "C:" and "file", while "data\C:"
    // splits at the backslash and keeps "C:" as the file name. Separators at the end go, except
    // where the path is nothing else.
    for (const auto& [text, path, file, folder] : cases) {
        const FilePath each{text};
        EXPECT_EQ(each.Path(), path);
        EXPECT_EQ(each.FileName(), file);
        EXPECT_EQ(each.Directory(), folder);
    }
    EXPECT_EQ(FilePath(u"").Joined(u"a").Path(), u".\\a");
    // A separator at the start of the joined piece is not doubled, and an empty piece adds
    // nothing.
    EXPECT_EQ(FilePath(u"/").Joined(u"a").Joined(u"\\b").Joined(u"").Path(), u"\\a\\b");
    // Neither a nor b exists here, so resolving must not depend on them. The comparison holds
    // because the fixture's root has its symbolic links resolved.
    EXPECT_EQ(FilePath(u"a/../b/.").FullPath(), FilePath(ToWide(root, 65001)).Joined(u"b").Path());
    EXPECT_TRUE(FilePath(u"").FullPath().IsEmpty());
}

TEST_F(FilePathTest, FoldersAreMadeFromTheOutside) {
    FilePath deep(u"a\\b\\c");
    EXPECT_EQ(deep.CreateDirectories(), Ok);
    // Folders that are already there count as success.
    EXPECT_EQ(deep.CreateDirectories(), Ok);
    EXPECT_TRUE(platform::IsFolder("a/b/c"));
    WriteFile("a/file", "");
    EXPECT_TRUE(Failed(FilePath(u"a/file/d").CreateDirectories()));

    // ":" is a letter of names like others.
    FilePath odd(u"D:\\at 10:30\\c:\\:");
    EXPECT_EQ(odd.CreateDirectories(), Ok);
    EXPECT_TRUE(platform::IsFolder("D:/at 10:30/c:/:"));
    // Deleting the innermost folder takes its emptied parents along, up to the current folder.
    EXPECT_EQ(odd.DeleteUpTo(FilePath(u".")), Ok);
    EXPECT_FALSE(platform::FileExists("D:"));

    EXPECT_TRUE(MakeDirectories(u"x\\y/z"));
    EXPECT_TRUE(platform::IsFolder("x/y/z"));
    EXPECT_FALSE(MakeDirectories(u"a/file/d"));
}

TEST_F(FilePathTest, FilesAreWrittenReadAndCopied) {
    // The literal ends at its first zero byte, leaving 8 bytes; the next line adds 6 more, counted
    // explicitly, which makes 14.
    std::string bytes = "one\r\ntwo\0three";
    bytes += std::string("\0three", 6);
    FilePath file(u"file");
    EXPECT_EQ(file.WriteAll(BufferOf(bytes)), Ok);
    SmartBuffer read;
    ASSERT_EQ(file.ReadAll(read), Ok);
    // Reads two bytes past Size() on purpose: the buffer has to end in two zeros that its size
    // does not count, enough to terminate text of either width.
    EXPECT_EQ(std::string(reinterpret_cast<const char*>(read.Data()), read.Size() + 2), bytes + std::string(2, '\0'));
    PSString text;
    // As text, the same 14 bytes stop at the zero, and CR LF becomes LF.
    EXPECT_EQ(file.ReadText(text), Ok);
    EXPECT_EQ(text, "one\ntwo");
    EXPECT_EQ(file.Size(), bytes.size());
    EXPECT_GT(file.LastWriteTime(), 130'000'000'000'000'000u);

    // Into a folder that is there, into one that is not, and over a file.
    EXPECT_EQ(FilePath(u"folder").CreateDirectories(), Ok);
    // An existing folder as target means a file of the same name inside it. With true, a second
    // copy is refused; with false, as further down, the old contents are replaced.
    EXPECT_EQ(file.CopyTo(FilePath(u"folder"), true), Ok);
    EXPECT_EQ(Contents("folder/file"), bytes);
    EXPECT_EQ(file.CopyTo(FilePath(u"folder"), true), FileExists);
    EXPECT_EQ(file.CopyTo(FilePath(u"new/place/copy"), true), Ok);
    EXPECT_EQ(Contents("new/place/copy"), bytes);
    WriteFile("new/place/copy", "old");
    EXPECT_EQ(file.CopyTo(FilePath(u"new/place/copy"), false), Ok);
    EXPECT_EQ(Contents("new/place/copy"), bytes);

    EXPECT_EQ(FilePath(u"missing").CopyTo(FilePath(u"copy"), false), FileNotFound);
    EXPECT_EQ(FilePath(u"missing").ReadAll(read), FileNotFound);
    // The failed read must also drop the 14 bytes left from the earlier one.
    EXPECT_EQ(read.Size(), 0u);
    // Unlike CopyTo, WriteAll does not make missing folders.
    EXPECT_TRUE(Failed(FilePath(u"missing/file").WriteAll(BufferOf(bytes))));
}

TEST_F(FilePathTest, AttributesComeFromTheFile) {
    WriteFile("file", "12345");
    FilePath file(u"file");
    // The size is remembered, not looked up: it stays Unknown until GetAttributes has asked the
    // disk.
    EXPECT_EQ(file.Size(), FilePath::Unknown);
    EXPECT_EQ(file.GetAttributes(), 0x80u);
    EXPECT_EQ(file.Size(), 5u);
    EXPECT_EQ(file.SetAttributes(0x1), Ok);
    EXPECT_EQ(file.GetAttributes(), 0x1u);
    EXPECT_EQ(file.SetAttributes(0x80), Ok);
    EXPECT_EQ(FilePath().GetAttributes(), 0x10u);
    EXPECT_EQ(FilePath(u"missing").GetAttributes(), FilePath::UnknownAttributes);
}

TEST_F(FilePathTest, DeletingGoesUpToTheRoot) {
    const auto exists = [](const char* path) { return platform::FileExists(path); };
    ASSERT_TRUE(MakeDirectories(u"root/a/b/c"));
    WriteFile("root/a/b/c/file", "");
    WriteFile("root/a/kept", "");
    // The file goes, then c and b as they become empty; a still holds "kept", which ends the
    // climb.
    EXPECT_EQ(FilePath(u"root/a/b/c/file").DeleteUpTo(FilePath(u"root")), Ok);
    EXPECT_FALSE(exists("root/a/b"));
    EXPECT_TRUE(exists("root/a/kept"));
    EXPECT_EQ(FilePath(u"root/a/kept").DeleteUpTo(FilePath(u"root")), Ok);
    EXPECT_FALSE(exists("root/a"));
    EXPECT_TRUE(exists("root"));

    // Neither a folder whose name only begins alike nor an empty path is a root.
    for (const char16_t* other : {u"ro", u"elsewhere", u""}) {
        ASSERT_TRUE(MakeDirectories(u"root/a"));
        WriteFile("root/a/file", "");
        // Without a root above it only the file itself is deleted, although its folder is then
        // empty.
        EXPECT_EQ(FilePath(u"root/a/file").DeleteUpTo(FilePath(other)), Ok);
        EXPECT_TRUE(exists("root/a"));
    }
    EXPECT_EQ(FilePath(u"missing").Delete(), FileNotFound);
    EXPECT_TRUE(Failed(FilePath(u"/proc/self/status").DeleteUpTo(FilePath(u"/proc")))) << "nobody may delete it";
}

TEST(PatchFileEntryTest, ThePathGoesFromPartTwoToPartZero) {
    PatchFileEntry entry;
    entry.parts[0] = u"land.dat";
    entry.parts[1] = u"data\\maps";
    entry.parts[2] = u"client";
    // Parts are stored innermost first, and backslashes inside a part come out as slashes.
    EXPECT_EQ(entry.GetRelativePath(), u"client/data/maps/land.dat");
    EXPECT_TRUE(entry.IsPart3Empty());
    entry.textA = u"a";
    EXPECT_TRUE(entry.HasTextAOnly());
    entry.textB = "b";
    // Asks a copy, so textB has to survive copying; without it the answer would be true.
    EXPECT_FALSE(PatchFileEntry(entry).HasTextAOnly());
}

}  // namespace
