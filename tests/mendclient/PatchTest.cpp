// A game's folder, brought up to date from our own patch server.

#include <csignal>
#include <gmock/gmock.h>
#include <sys/resource.h>

#include "platform/FileAttributes.h"
#include "tests/mendclient/PatchService.h"
#include "tests/support/SharedSeconds.h"

using namespace online;
using namespace patch_result;

namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;

using Files = std::map<std::string, std::string>;  // of files, by their names

// A test fills the shelf and the game folder first and calls Update() or Service() afterwards.
// What it changes on the shelf later is seen only after Service().Load().
class PatchTest : public Folder {
protected:
    // The base must run first, since the folders are made by relative names in the place it
    // prepares. The empty patch.ini stands for a shelf without special marks.
    void SetUp() override {
        Folder::SetUp();
        for (const char* folder : {"shelf/files", "shelf/iterations", "game"})
            fs::create_directories(folder);
        WriteFile("shelf/patch.ini", "");
    }

    // Adds and overwrites, but removes nothing, so files from an earlier round stay unless the
    // test deletes them.
    static void Put(const std::string& folder, const Files& files) {
        for (const auto& [name, contents] : files) {
            fs::create_directories(fs::path(folder + "/" + name).parent_path());
            WriteFile(folder + "/" + name, contents);
        }
    }
    // The player's files, without what the patch client keeps beside them.
    Files Game() const {
        Files files;
        // The iterator does not enter links to folders, so what lies behind one is not taken for
        // the player's files.
        for (const auto& each : fs::recursive_directory_iterator("game")) {
            const std::string name = each.path().lexically_relative("game");
            // Compares only the beginning of the name, which covers everything below these
            // folders, such as "Backup/locked.txt".
            const bool isOwn = name.starts_with("Backup") || name.starts_with("Patches") ||
                               name.starts_with("Forward") || name == "patchcache.bin";
            if (each.is_regular_file() && !isOwn) files[name] = Contents(each.path());
        }
        return files;
    }
    // For whose shelf is complete.
    PatchService& Service() {
        if (!service) service = std::make_unique<PatchService>(root + "/shelf");
        return *service;
    }
    Result Update(PatchHost& host, Protocol protocol = Protocol::Stateless) {
        return host.Update(Service().Port(protocol));
    }
    // Uses a new client each time, so whatever it knows of earlier sessions must come from the
    // disk.
    Result Update() {
        PatchHost host("game");
        return Update(host);
    }

    std::unique_ptr<PatchService> service;
};

class ProtocolTest : public PatchTest, public testing::WithParamInterface<Protocol> {};

TEST_P(ProtocolTest, BringsEveryKindOfFileUpToDate) {
    const std::string large(300'000, 'x');
    Put("shelf/files", {{"same.txt", "same"},
                        {"changed.txt", "new"},
                        {"deep/down/new file 100%#?.txt", large},
                        {"secret.txt", "the weir holds"},
                        {"empty.txt", ""},
                        {"later.txt", "not yet"},
                        {"own.dat", "as delivered"},
                        {"excluded.txt", "of no use"}});
    // Marks one file for each rule: sealed, not due yet, delivered only when missing, deleted, and
    // deleted though it was never there. his.txt carries two marks and must survive because the
    // player has it.
    WriteFile("shelf/patch.ini",
              "[secret.txt]\nsealed=yes\n[later.txt]\nearly=yes\n[own.dat]\nonlywhenmissing=yes\n"
              "[old/gone.txt]\ndeleted=yes\n[never/was.txt]\ndeleted=yes\n"
              "[his.txt]\nonlywhenmissing=yes\ndeleted=yes\n");
    // Lies beside the game folder. The entry differs from the shelf's name in its capitals and
    // must still match.
    WriteFile("exclusionlist.txt", "something\r\nEXCLUDED.txt\r\n");
    // Changed.txt is written with a capital here and in small letters on the shelf; the player's
    // spelling has to remain.
    Put("game", {{"same.txt", "same"},
                 {"Changed.txt", "old"},
                 {"old/gone.txt", "x"},
                 {"own.dat", "changed by him"},
                 {"his.txt", "made by him"}});

    PatchHost host("game", GetParam());
    ASSERT_EQ(Update(host, GetParam()), Ok);
    const Files expected{{"same.txt", "same"},
                         {"Changed.txt", "new"},
                         {"deep/down/new file 100%#?.txt", large},
                         {"secret.txt", "the weir holds"},
                         {"empty.txt", ""},
                         {"own.dat", "changed by him"},
                         {"his.txt", "made by him"}};
    EXPECT_EQ(Game(), expected);
    EXPECT_EQ(host.files, 5);
    EXPECT_EQ(host.applied, 5);
    // "the weir holds" has 14 bytes and grows to 16; changed.txt adds 3 and the large file
    // 300,000.
    EXPECT_EQ(host.bytes, 300'000 + 3 + 16) << "what is enciphered comes in whole blocks";
    EXPECT_EQ(host.progress, static_cast<uint64_t>(host.bytes));
    EXPECT_EQ(Contents("game/Backup/Changed.txt"), "old");
    // The folder old held nothing but the deleted file and has to vanish with it.
    EXPECT_FALSE(fs::exists("game/old") || fs::exists("game/Patches"));

    // Empties the log, so that the check below sees the requests of the second run only.
    Service().TakeRequests();
    PatchHost second("game", GetParam());
    second.onNote = [](const std::string& note) { EXPECT_EQ(note, "begun") << "nothing is read again"; };
    EXPECT_EQ(Update(second, GetParam()), NothingDone);
    EXPECT_THAT(Service().TakeRequests(), IsEmpty());
    EXPECT_EQ(Game(), expected);
}

INSTANTIATE_TEST_SUITE_P(Protocols, ProtocolTest, testing::Values(Protocol::Stateless, Protocol::Clinet));

TEST_F(PatchTest, WhatCameBeforeItsDayIsOpenedWithoutADownload) {
    Put("shelf/files", {{"feast.txt", std::string(70'000, 'f')}});
    WriteFile("shelf/patch.ini", "[feast.txt]\nearly=yes\n");
    PatchHost early("game");
    // Fetches the file although it is not due, but the game folder must stay empty until it is.
    early.ahead = true;
    EXPECT_EQ(Update(early), Ok);
    EXPECT_THAT(Game(), IsEmpty());
    EXPECT_THAT(Service().TakeRequests(), ElementsAre("feast.txt"));
    // The day has come: the same file is now listed as sealed and no longer as early. The next
    // client must open the stored copy, hence no request at the end.
    WriteFile("shelf/patch.ini", "[feast.txt]\nsealed=yes\n");
    Service().Load();
    EXPECT_EQ(Update(), Ok);
    EXPECT_EQ(Game(), Files({{"feast.txt", std::string(70'000, 'f')}}));
    EXPECT_THAT(Service().TakeRequests(), IsEmpty());
}

// Whenever the player stops it, the folder is as it was, and what had come by then does not come again.
TEST_F(PatchTest, AnAbortUndoesWhatWasApplied) {
    Put("shelf/files", {{"a.txt", "new a"}, {"b.txt", "new b"}, {"c/d.txt", "new d"}, {"e.txt", "new e"}});
    // b.txt has to be opened and bye.txt deleted, so the abort is also tried right after these
    // kinds of step.
    WriteFile("shelf/patch.ini", "[b.txt]\nsealed=yes\n[bye.txt]\ndeleted=yes\n");
    const Files before{{"a.txt", "old a"}, {"bye.txt", "bye"}, {"e.txt", "old e"}};
    // Files that lie ready and are whole.
    const auto ready = [](const std::string& name) {
        return Contents("game/Patches/" + name) == Contents("shelf/files/" + name);
    };
    // Each entry is a note of PatchHost at which the update is stopped, from the first look at a
    // file to the last file's start.
    for (const std::string when :
         {"reading a.txt", "started a.txt", "done a.txt", "done b.txt", "done bye.txt", "started e.txt"}) {
        Put("game", before);
        std::set<std::string> had;
        // Collects before the run what earlier rounds left complete. None of these names may be
        // asked for again.
        for (const char* name : {"a.txt", "b.txt", "c/d.txt", "e.txt"})
            if (ready(name)) had.insert(name);
        PatchHost host("game");
        host.onNote = [&](const std::string& note) {
            // Called from within one of the client's own callbacks, so the abort must work in the
            // middle of a step.
            if (note == when) host.client->AbortPatch();
        };
        EXPECT_EQ(Update(host), Aborted) << when;
        EXPECT_EQ(Game(), before) << when;
        // The abort has already put everything back, so nothing may be left to finish or to
        // restore.
        EXPECT_FALSE(host.client->HasPendingFiles());
        EXPECT_EQ(host.client->RestoreAppliedFiles(), NothingDone);
        for (const std::string& name : Service().TakeRequests())
            EXPECT_FALSE(had.contains(name)) << name << " comes again, " << when;
    }
    EXPECT_EQ(Update(), Ok);
    EXPECT_EQ(Game(), Files({{"a.txt", "new a"}, {"b.txt", "new b"}, {"c/d.txt", "new d"}, {"e.txt", "new e"}}));
}

TEST_F(PatchTest, RestoresTheLastSession) {
    Put("shelf/files", {{"a.txt", "new a"}, {"b.txt", "new b"}});
    Put("game", {{"a.txt", "old a"}});
    PatchHost host("game");
    ASSERT_EQ(Update(host), Ok);
    // a.txt comes back from the backup, and b.txt, which did not exist before the session, is
    // removed.
    EXPECT_EQ(host.client->RestoreAppliedFiles(), Ok);
    EXPECT_EQ(Game(), Files({{"a.txt", "old a"}}));
}

TEST_F(PatchTest, AFailureEndsTheSessionAndLeavesWhatFollows) {
    Put("shelf/files", {{"a.txt", "new a"}, {"b.txt", "new b"}, {"c.txt", "new c"}});
    Put("game", {{"b.txt", "old b"}, {"c.txt", "old c"}});
    using Reply = standin::HttpReply;
    // The first body has the right length, so only the hash can reveal it; the second is too long.
    // In the third the status 404 returns in the result, as 0x194 at its end. The last is a
    // connection cut in the middle.
    const struct {
        Result result;
        std::function<void(Reply& reply)> spoil;
        const char* status;
    } cases[] = {
        {HashMismatch, [](Reply& reply) { reply.body = "nEw b"; }, "b.txt 8004F003"},
        {HashMismatch, [](Reply& reply) { reply.body += "and more"; }, "b.txt 8004F003"},
        {0x80044194, [](Reply& reply) { reply.status = 404; }, "b.txt 80044194"},
        {HttpClient::Lost, [](Reply& reply) { reply.isCut = true; }, "b.txt 80072EFE"},
    };
    for (const auto& each : cases) {
        Service().Spoil([spoil = each.spoil](const std::string& name, Reply reply) {
            // Only b.txt is touched. a.txt comes before it and must stay applied, while c.txt
            // comes after it and must keep its old contents.
            if (name == "b.txt") spoil(reply);
            return reply;
        });
        PatchHost host("game");
        EXPECT_EQ(Update(host), each.result);
        EXPECT_EQ(Game(), Files({{"a.txt", "new a"}, {"b.txt", "old b"}, {"c.txt", "old c"}}));
        EXPECT_THAT(host.statuses, ElementsAre(each.status)) << "told once";
        // A failed download must not lie ready for the next session, which would take it for a
        // good one.
        EXPECT_FALSE(fs::exists("game/Patches/b.txt"));
    }
    Service().Spoil(nullptr);
    EXPECT_EQ(Update(), Ok);
}

TEST_F(PatchTest, ASilentServerIsAskedFourTimes) {
    // Sets the pause between two attempts to 0, so the test does not wait for it.
    WriteFile("launcher.ini", "[mendclient]\nFileServerTimeoutRetryDelaySeconds=0\n");
    Put("shelf/files", {{"a.txt", "new a"}});
    for (const int answered : {4, 5}) {
        // The counter lives in the function object and so lasts over all requests of one round.
        Service().Spoil([answered, asked = 0](const std::string&, standin::HttpReply reply) mutable {
            // With 4, three requests stay silent and the fourth is answered. With 5, all four
            // attempts stay silent and the update fails.
            reply.isSilent = ++asked < answered;
            return reply;
        });
        PatchHost host("game");
        host.client->SetSilencePatience(50);
        EXPECT_EQ(Update(host), answered == 4 ? Ok : HttpClient::TimedOut);
        EXPECT_EQ(host.statuses.size(), answered == 4 ? 0u : 1u) << "only the last silence is told";
        EXPECT_EQ(Service().TakeRequests().size(), 4u);
        // Has to go so that the next round needs the download again.
        fs::remove("game/a.txt");
    }
}

TEST_F(PatchTest, AListThatNeverComesIsNotWaitedFor) {
    // The log-in still works; only the request for the list gets no answer.
    Service().Mute();
    PatchHost host("game");
    host.client->SetSilencePatience(50);
    EXPECT_EQ(Update(host), HttpClient::TimedOut);
    PatchHost aborted("game");
    // Here the patience is not shortened, so the end must come from the abort, right after the
    // list was asked for.
    aborted.onAsked = [&] { aborted.client->AbortPatch(); };
    EXPECT_EQ(Update(aborted), Aborted);
}

// What counts is for how long next to nothing has come.
TEST_F(PatchTest, ALongListMayComeSlowlyButNotDrip) {
    // Sixty names of more than 200 characters make the list so long that it takes several pieces
    // of 3000 bytes.
    for (int i = 0; i < 60; i++)
        Put("shelf/files", {{std::string(200, 'a') + std::to_string(i), "new"}});
    for (const size_t atOnce : {3000, 1}) {
        // The test moves this clock by hand, so long waits cost no real time.
        SharedSeconds time;
        PatchHost host("game");
        std::atomic<bool> isAsked = true;
        Service().listSpoiler = [&](const standin::HttpReply& whole) {
            standin::HttpReply reply = whole;
            reply.size = whole.body.size();
            reply.body.clear();
            reply.goesOn = [&, rest = whole.body, come = host.client->CountReceived()]() mutable {
                // Waits until the client has taken the piece before, and only then moves the
                // clock. Otherwise the time could pass before the client had noticed any progress.
                while (isAsked && host.client->CountReceived() != come)
                    platform::YieldThread();
                // Each piece costs 20 seconds. With 3000 bytes in that time the list counts as
                // coming, with 1 byte it does not.
                time.passed += 20;
                const std::string piece = rest.substr(0, atOnce);
                rest.erase(0, piece.size());
                come += static_cast<uint32_t>(piece.size());
                return piece;
            };
            return reply;
        };
        EXPECT_EQ(Update(host), atOnce == 1 ? HttpClient::TimedOut : Ok);
        EXPECT_GE(time.passed, 40u);
        // The client may have given up while the server still waits for it in the loop above; this
        // lets that loop end.
        isAsked = false;
        // Stops the server's threads while the variables used by the function above still exist.
        // The next round gets a new service.
        service.reset();
    }
}

// Each in one run, and back again when it is undone.
TEST_F(PatchTest, NamesMayChangeTheirKind) {
    // A file becomes a folder, first with the old file marked as deleted and then without the
    // mark. In the third case a folder becomes a file although something of the player's own still
    // lies in it, which has to come back with the restore.
    const struct {
        Files before, after;
        const char* gone;
    } cases[] = {
        {{{"x", "old"}}, {{"x/deep/a.txt", "new"}}, "[x]\ndeleted=yes\n"},
        {{{"x", "old"}}, {{"x/deep/a.txt", "new"}}, ""},
        {{{"x/a.txt", "old"}, {"x/deep/b.txt", "his own"}}, {{"x", "new"}}, "[x/a.txt]\ndeleted=yes\n"},
    };
    for (const auto& each : cases) {
        // Removing the whole game folder also removes the backup and the stored hashes, so no case
        // profits from the one before.
        for (const char* folder : {"game", "shelf/files"})
            fs::remove_all(folder);
        Put("game", each.before);
        Put("shelf/files", each.after);
        WriteFile("shelf/patch.ini", each.gone);
        Service().Load();
        PatchHost host("game");
        EXPECT_EQ(Update(host), Ok);
        EXPECT_EQ(Game(), each.after);
        EXPECT_EQ(Update(), NothingDone) << "all is as listed";
        // The first client restores its session although another client has run since, which found
        // nothing to do.
        EXPECT_EQ(host.client->RestoreAppliedFiles(), Ok);
        EXPECT_EQ(Game(), each.before);
        EXPECT_EQ(Update(), Ok);
        EXPECT_EQ(Game(), each.after);
    }
}

// The player's pictures lie elsewhere, and stay there.
TEST_F(PatchTest, ALinkGivesWayAsOneThing) {
    Put("shelf/files", {{"pictures", "new"}});
    Put("outside", {{"a.jpg", "his own"}});
    fs::create_directories("game");
    // The list has a file where the player has a link to a folder. The link itself must be moved
    // away, and nothing behind it may be touched.
    fs::create_directory_symlink(root + "/outside", "game/pictures");
    PatchHost host("game");
    EXPECT_EQ(Update(host), Ok);
    EXPECT_EQ(Game(), Files({{"pictures", "new"}}));
    EXPECT_EQ(host.client->RestoreAppliedFiles(), Ok);
    // Reads through the link, so it shows both that the link is back and that its target is
    // unharmed.
    EXPECT_EQ(Contents("game/pictures/a.jpg"), "his own");
}

TEST_F(PatchTest, LinksInItsOwnFoldersLeadNowhere) {
    Put("shelf/files", {{"a.txt", "new"}, {"d/b.txt", "new"}});
    Put("outside", {{"a.txt", "his own"}, {"d/b.txt", "his own"}});
    // An empty folder would be the first thing to go if clearing game/Patches followed the link to
    // it.
    fs::create_directories("outside/empty");
    fs::create_directories("game/Patches");
    // A download written through this link would overwrite the file outside. The link to a folder
    // two lines below does the same for a file one level deeper.
    fs::create_symlink(root + "/outside/a.txt", "game/Patches/a.txt");
    fs::create_directory_symlink(root + "/outside", "game/Patches/link");
    fs::create_directory_symlink(root + "/outside/d", "game/Patches/d");
    EXPECT_EQ(Update(), Ok);
    EXPECT_EQ(Game(), Files({{"a.txt", "new"}, {"d/b.txt", "new"}}));
    EXPECT_EQ(Contents("outside/a.txt") + Contents("outside/d/b.txt"), "his ownhis own");
    EXPECT_TRUE(fs::exists("outside/empty"));
}

TEST_F(PatchTest, NamesThatLeadOutOfTheFolderRefuseTheList) {
    Put("shelf/files", {{"a.txt", "new a"}});
    // The second name leads out only if backslashes separate folders too: one step in, two steps
    // out. Of all these, "a/" alone is acceptable.
    for (const char* name : {"../out.txt", "deep\\..\\..\\out.txt", "..", "quoted\"", ".", "a/", "/"}) {
        const bool isFine = std::string_view(name) == "a/";
        WriteFile("shelf/patch.ini", "[" + std::string(name) + "]\ndeleted=yes\n");
        // Lies beside the game folder, exactly where the first two names point, and would be
        // deleted if they were followed.
        WriteFile("out.txt", "mine");
        Service().Load();
        PatchHost host("game");
        EXPECT_EQ(Update(host), isFine ? Ok : InvalidArgument) << name;
        // A single bad name refuses the whole list, which is told as -1, and a.txt does not come
        // either. The good case counts only a.txt, as there is no "a/" to delete.
        EXPECT_EQ(host.files, isFine ? 1 : -1) << name;
        EXPECT_EQ(Contents("out.txt"), "mine");
        EXPECT_EQ(Game().size(), isFine ? 1u : 0u);
        fs::remove_all("game/a.txt");
    }
}

TEST_F(PatchTest, FilesInUseWaitForTheSelfPatch) {
    Put("shelf/files", {{"a.txt", "new a"}, {"b.txt", "new b"}});
    Put("game", {{"a.txt", "old a"}});
    platform::File reader;
    // Keeps a.txt in use for the whole first update, so that it cannot be replaced.
    ASSERT_TRUE(reader.Open("game/a.txt"));
    PatchHost host("game");
    EXPECT_EQ(host.client->SelfPatch(nullptr), NothingDone);
    EXPECT_EQ(Update(host), Ok);
    // A file that has to wait is no failure: the update ends with Ok, b.txt is applied, and a.txt
    // stays pending.
    EXPECT_TRUE(host.client->HasPendingFiles());
    EXPECT_EQ(Game(), Files({{"a.txt", "old a"}, {"b.txt", "new b"}}));
    reader.Close();
    Service().TakeRequests();
    EXPECT_EQ(Update(), Ok);
    EXPECT_EQ(Game()["a.txt"], "new a");
    // The waiting file was kept on the disk, so the second client applies it without a download.
    EXPECT_THAT(Service().TakeRequests(), IsEmpty());
}

TEST_F(PatchTest, KeepsMarksAndPermissions) {
    Put("shelf/files", {{"locked.txt", "new"}, {"program", "#!/bin/sh\n"}, {"tool", "new tool"}});
    WriteFile("shelf/patch.ini", "[gone.txt]\ndeleted=yes\n");
    // The older backup is made read-only as well, because the update has to replace it with the
    // file it sets aside.
    Put("game", {{"locked.txt", "old"}, {"tool", "old tool"}, {"gone.txt", "x"}, {"Backup/locked.txt", "older"}});
    fs::permissions("game/tool", fs::perms(0750));
    for (const char* name : {"game/locked.txt", "game/gone.txt", "game/Backup/locked.txt"})
        ASSERT_TRUE(platform::WriteFileFlags(name, platform::FileAttributes::ReadOnly));
    EXPECT_EQ(Update(), Ok);
    EXPECT_EQ(Game(), Files({{"locked.txt", "new"}, {"program", "#!/bin/sh\n"}, {"tool", "new tool"}}));
    // No write permission may be left for anybody, although the contents were replaced.
    EXPECT_EQ(fs::status("game/locked.txt").permissions() & fs::perms(0222), fs::perms::none);
    EXPECT_EQ(fs::status("game/tool").permissions(), fs::perms(0750));
    // This file is new, so there are no permissions to take over. It begins with "#!" and must
    // come out executable.
    EXPECT_NE(fs::status("game/program").permissions() & fs::perms::owner_exec, fs::perms::none);
}

TEST_F(PatchTest, AFullDiskLeavesTheOldFile) {
    Put("shelf/files", {{"a.txt", "new a"}, {"big.bin", std::string(200'000, 'b')}});
    Put("game", {{"big.bin", "old"}});
    // Starts the server before the limit is set, since the limit holds for the whole process.
    Service();
    // A write beyond the limit would otherwise end the process with this signal. Ignored, it lets
    // the write fail like one on a full disk.
    const auto before = std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // 100,000 lies between the small file and big.bin with 200,000. Only the soft limit is
    // lowered, because a lowered hard limit could not be raised again without privileges.
    const rlimit small{100'000, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const Result result = Update();
    // Restored before any check, so that the rest of the test can write again even if one fails.
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, before);
    EXPECT_EQ(result, 0x80070070);
    EXPECT_EQ(Game(), Files({{"a.txt", "new a"}, {"big.bin", "old"}}));
    EXPECT_FALSE(fs::exists("game/Patches/big.bin")) << "what is of no use leaves the disk";
    EXPECT_EQ(Update(), Ok);
}

// A hash is believed as long as size and times are those of the file that was read.
TEST_F(PatchTest, ReadsOnlyWhatHasChanged) {
    Put("shelf/files", {{"a.txt", "new a"}});
    ASSERT_EQ(Update(), Ok);
    Service().TakeRequests();
    const auto time = fs::last_write_time("game/a.txt");
    std::vector<std::string> read;
    // Runs one update, answers how many files were fetched, and leaves in read the notes about
    // files whose hash had to be computed.
    const auto update = [&] {
        read.clear();
        PatchHost host("game");
        host.onNote = [&](const std::string& note) {
            if (note.starts_with("reading")) read.push_back(note);
        };
        EXPECT_FALSE(Failed(Update(host)));
        return Service().TakeRequests().size();
    };
    // Only the time differs, so the file has to be read, but its contents match and nothing is
    // fetched.
    fs::last_write_time("game/a.txt", time + std::chrono::seconds(1));
    EXPECT_EQ(update(), 0u);
    EXPECT_THAT(read, ElementsAre("reading a.txt"));
    // Cuts the stored hashes short. The client must go back to reading the file and write a good
    // store again, as the next update shows by reading nothing.
    WriteFile("game/patchcache.bin", Contents("game/patchcache.bin").substr(0, 40));
    EXPECT_EQ(update(), 0u);
    EXPECT_THAT(read, ElementsAre("reading a.txt")) << "a damaged store costs a look";
    EXPECT_EQ(update(), 0u);
    EXPECT_THAT(read, IsEmpty());
    // Has the same length as "new a", so the size alone would not give the change away.
    WriteFile("game/a.txt", "mad a");
    EXPECT_EQ(update(), 1u);
}

TEST_F(PatchTest, RefusesCallsOutOfTurn) {
    // Update() is not called here, so the client is never connected and these calls come before
    // the steps they depend on.
    PatchHost host("game");
    EXPECT_EQ(host.client->ContinuePatchSession(), Unexpected);
    EXPECT_EQ(host.client->PatchDatFiles(), Unexpected);
    host.client->SetProductName(u"");
    EXPECT_EQ(host.client->BeginPatchSession(0), Unexpected);
    WriteFile("launcher.ini", "[mendclient]\nPatchIterationData=false\n");
    EXPECT_EQ(host.client->CheckDatFiles(0, 0), Unexpected);
    host.onNote = [&](const std::string& note) {
        if (note == "begun") host.client->Disconnect();
    };
}

// --- the program ---

class ProgramTest : public PatchTest {
protected:
    // The program is a process of its own and learns the port from this file. Service() is called
    // here and reads the shelf, so files put there later need another Load().
    void WriteSettings() {
        WriteFile("launcher.ini", platform::Format("[mendclient]\nserverprotocol=stateless\nserveraddress=127.0.0.1\n"
                                                   "serverport=%d\n",
                                                   Service().Port(Protocol::Stateless)));
    }
    static int Run(const std::string& program) {
        int exitCode = -1;
        // The arguments and the redirection follow the last command in the text, so a caller may
        // put other commands in front. Output is appended, and mend.txt keeps that of all runs.
        const std::string command = program + " game traveller lantern >>mend.txt 2>&1";
        EXPECT_TRUE(platform::StartProgram("sh", {"-c", command}, true, &exitCode));
        return exitCode;
    }
};

// Killed at every file that it asks for, in turn.
TEST_F(ProgramTest, KilledAnywhereEveryFileIsWhole) {
    constexpr int Count = 12;
    Files before, after;
    for (int i = 0; i < Count; i++) {
        const std::string name = platform::Format("part%d/file%02d.txt", i % 3, i);
        after[name] = std::string(20'000, static_cast<char>('A' + i));
        // Files 0, 4 and 8 are missing at first, so the test covers both new and replaced files.
        if (i % 4 != 0) before[name] = std::string(10'000, static_cast<char>('a' + i));
    }
    Put("shelf/files", after);
    WriteSettings();
    Put("game", before);
    size_t fetched = 0;
    // Goes through 1, 2, 3 and back to 1 until a run is no longer killed.
    for (int killedAt = 1;; killedAt = killedAt % 3 + 1) {
        Service().Spoil([killedAt, asked = 0](const std::string&, standin::HttpReply reply) mutable {
            // With 1 the program is killed at its second request, so at least one file was
            // answered before. Each run can therefore get further than the last.
            if (++asked == killedAt + 1) {
                EXPECT_EQ(std::system("kill -9 $(cat mend.pid)"), 0);
            }
            return reply;
        });
        // The shell writes down its own process number, and exec keeps that number for the
        // program, so the kill hits the program itself.
        const int exitCode = Run("echo $$ >mend.pid; exec " PROGRAMS "/mend");
        fetched += Service().TakeRequests().size();
        for (const auto& [name, contents] : Game())
            EXPECT_TRUE(contents == after.at(name) || contents == before[name]) << name;
        if (exitCode == 0) break;
        // A shell's way to tell a death by signal: 128 + 9.
        ASSERT_EQ(exitCode, 137) << Contents("mend.txt");
    }
    EXPECT_EQ(Game(), after);
    // Fewer than 36 requests for 12 files: what was fetched before a kill must be used and not
    // fetched from the start each time.
    EXPECT_LT(fetched, 3u * Count);
}

TEST_F(ProgramTest, LeavesDataFilesAloneWhenToldSo) {
    WriteSettings();
    // WriteSettings() writes only the one section, so a line added at the end still belongs to it.
    WriteFile("launcher.ini", Contents("launcher.ini") + "PatchIterationData=false\n");
    Put("shelf/files", {{"letter.txt", "Come at dusk."}});
    // WriteSettings() has already started the service, so the file put on the shelf since then has
    // to be read in.
    Service().Load();
    EXPECT_EQ(Run(PROGRAMS "/mend"), 0) << Contents("mend.txt");
    EXPECT_EQ(Contents("game/letter.txt"), "Come at dusk.");
}

TEST_F(ProgramTest, ReplacesItself) {
    WriteSettings();
    for (const char* name :
         {"mend", "runlibrary", "libmendclient.so", "libselfpatch.so", "libpoolkeep.so", "libdovmendclient.so"}) {
        // The same files go to both sides, so that only the one changed below differs.
        fs::copy(std::string(PROGRAMS "/") + name, "game");
        fs::copy(std::string(PROGRAMS "/") + name, "shelf/files");
    }
    platform::File file;
    // Appends three bytes to the shelf's copy at its end. The hash differs, while the program
    // itself still runs.
    ASSERT_TRUE(file.Open("shelf/files/mend", {platform::Access::ReadWrite}) && file.Seek(file.Size()));
    ASSERT_EQ(file.Write("new", 3), 3u);
    file.Close();
    Service().Load();
    EXPECT_EQ(Run("game/mend"), 0);
    // It goes on by itself.
    for (const int64_t end = platform::CalendarSeconds() + 60; platform::CalendarSeconds() < end;) {
        // Waits for both signs, because the first process ends before the exchange is finished:
        // the message in the output and the new file in its place.
        if (Contents("mend.txt").find("Everything is up to date", 0) != std::string::npos &&
            Contents("game/mend") == Contents("shelf/files/mend"))
            break;
        platform::Sleep(5);
    }
    // Compared outside the macro, so a failure prints the program's output and not two whole
    // binaries.
    EXPECT_TRUE(Contents("game/mend") == Contents("shelf/files/mend")) << Contents("mend.txt");
}

}  // namespace
