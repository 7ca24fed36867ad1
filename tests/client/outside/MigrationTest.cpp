// The migration check against a web server that says anything.

#include <gtest/gtest.h>

#include "client/outside/SubscriptionMigration.h"
#include "core/ids/Languages.h"
#include "platform/CodePage.h"
#include "platform/win/MessageBox.h"
#include "standin/http/HttpServer.h"
#include "tests/platform/Sandbox.h"

namespace {

using Verdict = SubscriptionMigration::Verdict;
using platform::BoxAnswer;

class MigrationTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        // Port 0 lets the system choose a free one, so the address can be put together only after
        // opening.
        ASSERT_TRUE(server.Open(0, true));
        url = "http://127.0.0.1:" + std::to_string(server.Port());
        platform::SetBoxAnswerer([this](std::u16string_view text, std::u16string_view title, uint32_t) {
            // Thirty bytes of the text are enough to tell the messages apart, which is why the
            // expected ones break off in the middle of a word.
            shown += platform::ToUtf8(title) + ": " + platform::ToUtf8(text).substr(0, 30) + "; ";
            return answer;
        });
        // Stands in for the system's way to open a browser and writes the address into a file. It
        // is found first because its folder leads the PATH.
        WriteFile("bin/xdg-open", "#!/bin/sh\necho \"$1\" >" + In("opened") + "\n");
        ASSERT_TRUE(platform::StartProgram("chmod", {"+x", In("bin/xdg-open")}, true));
        SetVariable("PATH", In("bin") + ":/usr/bin:/bin");
    }
    void TearDown() override {
        // The answerer refers to this fixture and has to go before it does.
        platform::SetBoxAnswerer({});
        Sandbox::TearDown();
    }

    // Puts the server's address in place of the first URL in a reply, as the port is not known
    // beforehand. SUCCESS URL/page thus leads the check on to the second reply.
    Verdict Ask(const std::string& first, const std::string& second) {
        const auto say = [&](const std::string& body) {
            std::string text = body;
            if (const size_t at = text.find("URL"); at != text.npos) text.replace(at, 3, url);
            return standin::HttpReply{.body = text};
        };
        server.Serve("/ask", [&](const standin::HttpRequest& request) {
            EXPECT_EQ(request.body, "proof");
            return say(first);
        });
        server.Serve("/page", [&](const standin::HttpRequest&) { return say(second); });
        shown.clear();
        SubscriptionMigration migration({.address = (url + "/ask").c_str(),
                                         .proof = "proof",
                                         .language = language::German,
                                         .patience = {5000, 5000}});
        Verdict verdict = Verdict::Awaited;
        // Server and check share this one thread, so both get a turn in each round. Without the
        // server's turn the check would wait for a reply that nobody sends.
        while (verdict == Verdict::Awaited) {
            server.Turn();
            verdict = migration.Update();
        }
        return verdict;
    }

    standin::HttpServer server;
    std::string url;
    std::string shown;
    BoxAnswer answer = BoxAnswer::Ok;
};

TEST_F(MigrationTest, HeedsEachReply) {
    // The verdict depends on both replies and on the button. Cancel turns down a migration that is
    // offered, but one already made ends the program with either button. An address that is not on
    // the web is passed over without a word.
    const struct {
        const char* first;
        const char* second;
        BoxAnswer answer;
        Verdict verdict;
        const char* shown;
    } rows[] = {
        {"nothing", "", BoxAnswer::Ok, Verdict::PlayOn, ""},
        {"SUCCESS", "", BoxAnswer::Ok, Verdict::PlayOn, ""},
        {"success URL/page?a", "POSTPONE URL/x", BoxAnswer::Ok, Verdict::PlayOn, ""},
        {"SUCCESS URL/page", "what? URL/x", BoxAnswer::Ok, Verdict::PlayOn, ""},
        {"SUCCESS URL/page", "SUCCESS file:///etc/passwd", BoxAnswer::Ok, Verdict::PlayOn, ""},
        {"SUCCESS URL/page", "SUCCESS URL/x Move%20now", BoxAnswer::Cancel, Verdict::PlayOn,
         "Move now: Your subscription can now be m; "},
        {"SUCCESS URL/page", "SUCCESS URL/x", BoxAnswer::Ok, Verdict::EndProgram,
         "Subscription Migration: Your subscription can now be m; "},
        {"SUCCESSFORCE URL/page", "SUCCESS URL/x", BoxAnswer::Ok, Verdict::EndProgram,
         "Subscription Migration: Your subscription will now be ; "},
        {"SUCCESS URL/page", "SUCCESSFORCE URL/x T OK Up%20%s%n%20you%20go", BoxAnswer::Ok, Verdict::EndProgram,
         "T: Up %s%n you go; "},
        {"SUCCESS URL/page", "MIGRATED", BoxAnswer::Ok, Verdict::EndProgram,
         "Subscription already migrated: Your subscription has already ; "},
        {"SUCCESS URL/page", "migrated URL/x", BoxAnswer::Cancel, Verdict::EndProgram,
         "Subscription already migrated: Your subscription has already ; "},
    };
    // In the row with the title T, %20 becomes a space while %s and %n stay as they are, so the
    // text is shown as it came and not used as a format.
    for (const auto& row : rows) {
        answer = row.answer;
        EXPECT_EQ(Ask(row.first, row.second), row.verdict) << row.first << " / " << row.second;
        EXPECT_EQ(shown, row.shown) << row.first << " / " << row.second;
    }
}

TEST_F(MigrationTest, WithoutABrowserTheAddressIsNotLost) {
    SetVariable("PLATFORM_DISPLAY", "picture");  // which has a clipboard
    // A browser that starts but fails has to be noticed by its exit code, and the player told.
    WriteFile("bin/xdg-open", "#!/bin/sh\nexit 3\n");
    EXPECT_EQ(Ask("SUCCESS URL/page", "SUCCESS URL/x"), Verdict::EndProgram);
    EXPECT_TRUE(shown.find("The web browser could not be") != shown.npos) << shown;
    // Now the script is not found at all. An empty reply, unlike the word nothing in the table
    // above, leads to the browser message too, and there Ok ends the program while Cancel plays
    // on.
    SetVariable("PATH", "/nowhere");
    EXPECT_EQ(Ask("", ""), Verdict::EndProgram);
    EXPECT_TRUE(shown.find("The web browser") != shown.npos) << shown;
    answer = BoxAnswer::Cancel;
    EXPECT_EQ(Ask("", ""), Verdict::PlayOn);
}

}  // namespace
