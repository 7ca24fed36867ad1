/*
 * Checks opening, locking, reading, replacing, mapping and listing files, with real files inside
 * the folder that the Sandbox fixture provides. In turns a name into a path there, WriteFile and
 * Contents go around the File class to set up and inspect, and RunPeer repeats an attempt from a
 * second process. Failures are read from LastError right after the failing call. The current
 * folder belongs to the whole process, so the test that changes it puts it back.
 */
#include <csignal>
#include <cstring>
#include <sys/resource.h>
#include <sys/stat.h>

#include "platform/Error.h"
#include "platform/File.h"
#include "tests/platform/Sandbox.h"

using namespace platform;

namespace {

class FileTest : public Sandbox {};

// Each mode names only what differs from the defaults. Reader and Onlooker thus differ in sharing
// alone.
constexpr FileMode Reader{}, Writer{.access = Access::ReadWrite}, Loner{.sharing = Sharing::None},
    Onlooker{.sharing = Sharing::All};

// Both sides have a say: the holder must tolerate the newcomer, and the newcomer must tolerate
// what the holder already does. That is why a writer keeps out Reader but lets in Onlooker, which
// shares everything.
TEST_F(FileTest, ManyReadersOrOneWriter) {
    WriteFile("world.dat", "land");
    const struct {
        const char* name;
        FileMode holder, other;
        bool isAllowed;
    } cases[] = {
        {"readers", Reader, Reader, true},
        {"reader, writer", Reader, Writer, false},
        {"writer, reader", Writer, Reader, false},
        {"two writers", Writer, Writer, false},
        {"loner, reader", Loner, Reader, false},
        {"reader, loner", Reader, Loner, false},
        {"writer, onlooker", Writer, Onlooker, true},
    };
    for (const auto& [name, holderMode, otherMode, isAllowed] : cases) {
        SCOPED_TRACE(name);
        File holder, other;
        ASSERT_TRUE(holder.Open(In("world.dat"), holderMode));
        EXPECT_EQ(other.Open(In("world.dat"), otherMode), isAllowed);
        EXPECT_TRUE(isAllowed || LastError() == Error::SharingViolation);
        // Closed first, so that only the holder can stand in the way of the peer.
        other.Close();
        // The peer is told just read or write, so modes with another sharing cannot be tried from
        // there. It answers with the number of the Error as its exit code.
        if (otherMode.sharing == Sharing::Readers) {
            const char* access = otherMode.access == Access::Read ? "read" : "write";
            const Error expected = isAllowed ? Error::None : Error::SharingViolation;
            EXPECT_EQ(RunPeer({"open", In("world.dat"), access}), static_cast<int>(expected));
        }
        holder.Close();
        // With the holder gone a writer must get in, which shows that neither a refused nor a
        // closed File left a lock behind.
        EXPECT_TRUE(other.Open(In("world.dat"), Writer));
    }

    File holder, other;
    ASSERT_TRUE(holder.Open(In("world.dat")));
    // CreateAlways empties an existing file, but only once the lock is won. Emptying it first
    // would destroy the data of the holder although the call fails.
    EXPECT_FALSE(other.Open(In("world.dat"), {.access = Access::ReadWrite, .creation = Creation::CreateAlways}));
    EXPECT_EQ(Contents("world.dat"), "land");
}

TEST_F(FileTest, NamesAreFoundInAnySpelling) {
    WriteFile("Data/Textures/Grass.TGA", "grass");
    WriteFile("Data/Textures/sand.tga", "sand");
    // Such twins come from elsewhere: here the second would be the first.
    std::filesystem::copy_file(In("Data/Textures/sand.tga"), In("Data/Textures/SAND.tga"));
    const std::pair<const char*, const char*> cases[] = {
        {"data\\textures\\GRASS.tga", "Data/Textures/Grass.TGA"}, {"data/textures/sand.tga", "Data/Textures/sand.tga"},
        {"DATA/Textures/SAND.tga", "Data/Textures/SAND.tga"},     {"data//textures/", "Data//Textures/"},
        {"data/missing/Grass.tga", "Data/missing/Grass.tga"},
    };
    // An exact spelling wins over its twin, so sand.tga and SAND.tga each find themselves. From
    // the first part that does not exist, the rest stays as written: data/missing/Grass.tga
    // becomes Data/missing/Grass.tga. Doubled and trailing slashes are kept.
    for (const auto& [written, real] : cases)
        EXPECT_EQ(ResolvePath(In(written)), In(real));

    // A new file of the same name in another spelling is the old one.
    File file;
    ASSERT_TRUE(file.Open(In("data/textures/grass.tga"), {Access::ReadWrite, Sharing::None, Creation::OpenAlways}));
    // Five bytes are the old "grass"; a size of 0 would mean that a second file had been made
    // beside it.
    EXPECT_EQ(file.Size(), 5u);
    EXPECT_FALSE(file.Open(In("data/textures/grass.tga"), {Access::ReadWrite, Sharing::None, Creation::CreateNew}));
    EXPECT_EQ(LastError(), Error::AlreadyExists);
    EXPECT_TRUE(RenameFile(In("DATA/TEXTURES/GRASS.TGA"), In("data/meadow.tga")));
    EXPECT_TRUE(DeleteFile(In("data/Meadow.tga")));
    EXPECT_FALSE(FileExists(In("Data/meadow.tga")));
}

TEST_F(FileTest, ReadsAndWritesTellWhatWasMoved) {
    File file;
    char text[8] = {};
    ASSERT_TRUE(file.Open(In("new"), {Access::ReadWrite, Sharing::Readers, Creation::CreateNew}));
    EXPECT_EQ(file.Write("0123456789", 10), 10u);
    // WriteAt leaves the position alone: the file is now 01ab456789 and the position still 10.
    EXPECT_EQ(file.WriteAt(2, "ab", 2), 2u);
    EXPECT_EQ(file.Position(), 10u);
    // Only 789 lies beyond offset 7, so 3 of 8 bytes arrive, and the short read sets HandleEof.
    EXPECT_EQ(file.ReadAt(7, text, 8), 3u);
    EXPECT_EQ(LastError(), Error::HandleEof);
    EXPECT_TRUE(file.Seek(1) && file.Resize(4));
    // Cut to 01ab and read from 1, the file yields 1ab. Both reads moved three bytes, so text[3]
    // is still the zero from the start and ends the string.
    EXPECT_EQ(file.Read(text, 8), 3u);
    EXPECT_STREQ(text, "1ab");
    file.Close();
    EXPECT_EQ(file.Read(text, 1), 0u);
    EXPECT_EQ(LastError(), Error::InvalidHandle);
}

TEST_F(FileTest, WholeFiles) {
    std::string contents = "old";
    // Files of the system itself have no size.
    EXPECT_TRUE(ReadWholeFile("/proc/self/smaps", contents));
    EXPECT_GT(contents.size(), 4096u);
    // A missing file and a missing folder on the way to it are told apart, and a folder in place
    // of a file counts as denied access.
    const std::pair<std::string, Error> failures[] = {
        {In("none"), Error::FileNotFound}, {In("none/none"), Error::PathNotFound}, {In("home"), Error::AccessDenied}};
    for (const auto& [path, error] : failures) {
        // Set anew for each path, to show that a failed read leaves the caller's string as it was.
        contents = "old";
        EXPECT_FALSE(ReadWholeFile(path, contents));
        EXPECT_EQ(LastError(), error) << path;
        EXPECT_EQ(contents, "old");
    }
    EXPECT_FALSE(WriteWholeFile(In("home"), "x"));
    EXPECT_FALSE(WriteWholeFile(In("none/none"), "x"));
}

TEST_F(FileTest, ReplacingKeepsLinksAndPermissions) {
    WriteFile("real/settings", "old");
    std::filesystem::create_symlink("real/settings", In("first"));
    // A chain of two links, the first relative and the second absolute. Writing through it has to
    // reach real/settings and must not put a plain file in place of a link.
    std::filesystem::create_symlink(In("first"), In("second"));
    // Set by chmod because the umask could take bits away when a file is created. For the same
    // reason the replacement cannot rely on its creation mode to get 0666 back.
    ASSERT_EQ(chmod(In("real/settings").c_str(), 0666), 0);
    ASSERT_TRUE(WriteWholeFile(In("second"), "new"));
    struct stat status;
    // lstat does not follow links, so the mode below also proves that the target is still a
    // regular file.
    ASSERT_EQ(lstat(In("real/settings").c_str(), &status), 0);
    EXPECT_EQ(status.st_mode, S_IFREG | 0666u);
    EXPECT_EQ(Contents("real/settings"), "new");
    EXPECT_TRUE(std::filesystem::is_symlink(In("first")) && std::filesystem::is_symlink(In("second")));
}

TEST_F(FileTest, FailedReplacingLeavesTheOldFileAlone) {
    WriteFile("real/settings", "old");
    // The error is fetched inside the callback, before any later step can overwrite it.
    const Error error = OnFullDisk(10, [&] {
        EXPECT_FALSE(WriteWholeFile(In("real/settings"), "much longer than the disk has room for"));
        return LastError();
    });
    EXPECT_EQ(error, Error::DiskFull);
    EXPECT_EQ(Contents("real/settings"), "old");
    std::vector<FolderEntry> entries;
    ASSERT_TRUE(ListFolder(In("real"), entries));
    // A single entry means that the failed attempt left no half-written file next to the old one.
    EXPECT_EQ(entries.size(), 1u);
}

TEST_F(FileTest, Mapping) {
    std::string contents(10000, 'x');
    contents.replace(5001, 4, "here");
    WriteFile("map", contents);
    File file;
    FileMapping mapping;
    ASSERT_TRUE(file.Open(In("map"), Writer));
    // The system maps from page boundaries only, and 5001 is not one. The view must still begin at
    // exactly that byte and run to the end: 10000 - 5001 = 4999.
    ASSERT_TRUE(mapping.Map(file, Access::ReadWrite, 5001));
    ASSERT_EQ(mapping.View().size(), 4999u);
    EXPECT_EQ(std::memcmp(mapping.View().data(), "here", 4), 0);
    std::memcpy(mapping.View().data(), "HERE", 4);
    EXPECT_EQ(Contents("map").substr(5000, 6), "xHEREx");

    // At offset 10000 nothing is left to map. The failure also gives up the earlier view, so
    // pointers into it must not be used afterwards.
    EXPECT_FALSE(mapping.Map(file, Access::Read, 10000));
    EXPECT_EQ(LastError(), Error::FileInvalid);
    EXPECT_TRUE(mapping.View().empty());
}

TEST_F(FileTest, Folders) {
    WriteFile("data/b", "12");
    WriteFile("data/a/inner", "");
    std::filesystem::create_symlink("nowhere", In("data/c"));
    std::vector<FolderEntry> entries;
    ASSERT_TRUE(ListFolder(In("DATA\\"), entries));
    // The link c leads nowhere and is left out. The entries come as a, b although b was made
    // first.
    ASSERT_EQ(entries.size(), 2u);
    EXPECT_TRUE(entries[0].name == "a" && entries[0].isFolder);
    EXPECT_TRUE(entries[1].name == "b" && !entries[1].isFolder && entries[1].size == 2);
    EXPECT_GT(entries[1].modified, 1.7e9);
    EXPECT_FALSE(ListFolder(In("data/none"), entries));
    EXPECT_FALSE(CreateFolder(In("Data")));
    EXPECT_EQ(LastError(), Error::AlreadyExists);

    const std::string before = CurrentFolder();
    ASSERT_TRUE(SetCurrentFolder(In("Data")));
    // The dot vanishes and y is cancelled by the two dots after it, which leaves x/z. At the root
    // there is nothing above, so /.. stays at /, while a trailing slash survives.
    EXPECT_EQ(FullPath("x\\.\\y\\..\\z"), In("data/x/z"));
    EXPECT_EQ(FullPath("/../a//b/"), "/a/b/");
    EXPECT_EQ(FullPath("."), In("data"));
    ASSERT_TRUE(SetCurrentFolder(before));
}

TEST_F(FileTest, UserFolders) {
    EXPECT_EQ(DocumentsFolder(), In("home/Documents"));
    EXPECT_TRUE(IsFolder(In("home/Documents")));
    EXPECT_EQ(ConfigFolder(), In("home/.config/brasken"));
    // The file overrides the built-in Documents name, with $HOME filled in and the comment line
    // skipped. The variables set below override the file in turn.
    WriteFile("home/.config/user-dirs.dirs", "# made by the desktop\nXDG_DOCUMENTS_DIR=\"$HOME/Dokumente\"\n");
    EXPECT_EQ(DocumentsFolder(), In("home/Dokumente"));
    SetVariable("XDG_DOCUMENTS_DIR", In("papers"));
    SetVariable("XDG_CONFIG_HOME", In("settings"));
    EXPECT_EQ(DocumentsFolder(), In("papers"));
    EXPECT_EQ(ConfigFolder(), In("settings/brasken"));
    for (const char* name : {"HOME", "XDG_DOCUMENTS_DIR", "XDG_CONFIG_HOME"})
        SetVariable(name, {});
    // Joined, the two can only be empty if each of them is.
    EXPECT_EQ(DocumentsFolder() + ConfigFolder(), "");
}

}  // namespace
