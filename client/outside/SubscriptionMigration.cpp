/*
 * Runs up to two web requests in turn and makes a verdict of their answers. Update starts the
 * first request, polls it on later calls, and hands a good body to OnFirstAnswer, which replaces
 * the request with one for the page that was named; the next answer goes to OnSecondAnswer and
 * from there mostly to ShowPage. Each request works on its own thread and shares its Work with
 * that thread by reference count, with an atomic flag to tell when the results may be read.
 * Failures and late answers of the service end in PlayOn, except that a missing secure connection
 * at the first request lets the player choose.
 */
#include "client/outside/SubscriptionMigration.h"

#include <array>
#include <atomic>
#include <optional>

#include "client/services/ClipboardText.h"
#include "client/services/CrashReporter.h"
#include "client/services/ResourceStrings.h"
#include "core/ids/Languages.h"
#include "platform/Browser.h"
#include "platform/Clock.h"
#include "platform/CodePage.h"
#include "platform/Http.h"
#include "platform/Thread.h"

namespace {

namespace message {
constexpr uint16_t NoBrowser = 208, CannotOpen = 210, NoSecureConnection = 211, Migrated = 212, MigratedWithPage = 213,
                   MayMigrate = 214, MustMigrate = 215;
}  // namespace message

constexpr const char16_t* UsualTitle = u"Subscription Migration";
constexpr const char16_t* MigratedTitle = u"Subscription already migrated";
constexpr const char16_t* PageOnClipboard =
    u"The web browser could not be started (error %d). The address of the secure migration page has been copied to the "
    u"clipboard: paste it into the address bar of your browser. The link works for you alone and expires in four "
    u"minutes; after that, please start the game again.";

// Compares the whole text, so whoever wants to test a beginning must cut it out first, as
// OnFirstAnswer does.
bool IsWord(std::string_view text, const char* word) {
    return PString(text).EqualsCase(word, false);
}

// From where an address begins, to its end.
std::string PageIn(std::string_view text) {
    // npos is the largest value, so the minimum gives the address that comes first, or the only
    // one found. When no blank follows, the count below is too large and substr stops at the end
    // of the text.
    const size_t start = std::min(text.find("http://"), text.find("https://"));
    if (start == text.npos) return {};
    return std::string(text.substr(start, text.find_first_of(" \t\r\n", start) - start));
}

wpstring TextOf(std::string word) {
    // Turns "Move%20now" into "Move now". No other escape is decoded.
    for (size_t at = word.find("%20"); at != word.npos; at = word.find("%20", at + 1))
        word.replace(at, 3, 1, ' ');
    return wpstring(platform::FromUtf8(word));
}

const char* LanguageCode(uint32_t language) {
    return language == language::French ? "FR" : language == language::German ? "DE" : "EN";
}

}  // namespace

// On a thread of its own, which holds what it works on: nobody needs to wait for it.
class SubscriptionMigration::Request {
public:
    // The deadline counts from construction, and a negative patience becomes 0, which is late at
    // once. Everything in Work must be set before the thread starts, as nothing but the two atomic
    // flags guards it.
    Request(const std::string& url, std::optional<std::string> post, int32_t patience)
        : work(std::make_shared<Work>()), deadline(platform::Ticks() + static_cast<uint32_t>(std::max(patience, 0))) {
        work->url = url;
        work->post = std::move(post);
        // A thread that cannot be started is reported as a finished request with an error, so
        // Update needs no case of its own for it.
        if (thread.Create([work = work] { return work->Run(); }) && thread.Resume()) return;
        work->error = platform::Error::GeneralFailure;
        work->isDone = true;
    }
    // Only leaves word for the thread, which sees it through GoesOn. The thread's own share keeps
    // Work alive until Run has returned.
    ~Request() { work->isUnwanted = true; }

    bool IsDone() const { return work->isDone; }
    // The signed difference stays right when the tick counter wraps: with a deadline of 0x10 and a
    // counter at 0xFFFFFFF0 it is -32, so not late yet. This holds for spans below 2^31
    // milliseconds.
    bool IsTooLate() const { return static_cast<int32_t>(platform::Ticks() - deadline) >= 0; }
    // Once it is done: an error, or the answer.
    platform::Error Error() const { return work->error; }
    const std::string& Body() const { return work->body; }

private:
    struct Work final : platform::HttpReceiver {
        static constexpr size_t LongestBody = 0x10000;

        uint32_t Run() {
            platform::HttpClient client("Orvelle WinInetClient/1.0");
            platform::HttpRequest wanted{.url = url};
            // Only a view of the bytes; the string belongs to Work and so outlives the call.
            if (post) wanted.post = std::as_bytes(std::span(*post));
            platform::HttpAnswer answer;
            if (!client.Run(wanted, *this, answer)) {
                error = platform::LastError();
            } else if (answer.status < 200 || answer.status >= 300) {
                error = platform::Error::BadAnswer;
            }
            // Must come last: the other thread reads error and body, which are not atomic, as soon
            // as it sees this flag.
            isDone = true;
            return 0;
        }
        // The piece is added before the test, so the body may exceed 65536 bytes by part of one
        // piece when this answers false.
        bool Take(std::span<const std::byte> piece) override {
            body.append(reinterpret_cast<const char*>(piece.data()), piece.size());
            return body.size() <= LongestBody;
        }
        bool GoesOn() override { return !isUnwanted; }

        std::string url;
        std::optional<std::string> post;
        std::string body;
        platform::Error error = platform::Error::None;
        std::atomic<bool> isDone = false, isUnwanted = false;
    };

    const std::shared_ptr<Work> work;
    platform::WorkerThread thread;
    const uint32_t deadline;
};

SubscriptionMigration::SubscriptionMigration(Inquiry whatToAsk) : inquiry(std::move(whatToAsk)) {}
// Defined here and not in the header, because destroying the unique_ptr needs the complete
// Request.
SubscriptionMigration::~SubscriptionMigration() = default;

SubscriptionMigration::Verdict SubscriptionMigration::Update() {
    // No request exists only until the first one is made; OnFirstAnswer replaces it but never
    // leaves it empty.
    if (!request) {
        if (!platform::HasBrowser()) {
            // OK ends the program here, while in the box about the secure connection below it is
            // Cancel that does.
            const platform::BoxAnswer answer =
                ShowErrorMessage(message::NoBrowser, {}, {}, {}, BoxKind::Warning, BoxButtons::OkCancel);
            return answer == platform::BoxAnswer::Ok ? Verdict::EndProgram : Verdict::PlayOn;
        }
        // The proof is posted with this request only; the second is sent without a body to post.
        request = std::make_unique<Request>(inquiry.address.Text(), inquiry.proof, inquiry.patience[0]);
    }
    const bool isTooLate = request->IsTooLate();  // asked first: the answer may come in between
    // An answer that is there counts even after the deadline; lateness matters only while there is
    // none.
    if (!request->IsDone()) {
        if (!isTooLate) return Verdict::Awaited;
        CrashReporter::DebugPrint("Migration: the service does not answer in time");
        return Verdict::PlayOn;
    }
    const platform::Error error = request->Error();
    if (error != platform::Error::None)
        CrashReporter::DebugPrint("Migration: error %u of the service", static_cast<uint32_t>(error));
    if (isFirst) {
        isFirst = false;
        if (error == platform::Error::NoSecureConnection) {
            const platform::BoxAnswer answer =
                ShowErrorMessage(message::NoSecureConnection, {}, {}, {}, BoxKind::Error, BoxButtons::OkCancel);
            return answer == platform::BoxAnswer::Cancel ? Verdict::EndProgram : Verdict::PlayOn;
        }
        return error == platform::Error::None ? OnFirstAnswer(request->Body()) : Verdict::PlayOn;
    }
    // That he may migrate is known by then; without a word about where, there is nothing to show.
    return error == platform::Error::None ? OnSecondAnswer(request->Body()) : Verdict::PlayOn;
}

SubscriptionMigration::Verdict SubscriptionMigration::OnFirstAnswer(const std::string& body) {
    std::string page = PageIn(body);
    // The first seven letters are the same for SUCCESS and SUCCESSFORCE, so this accepts both, and
    // the twelve letters tested next tell them apart.
    if (!IsWord(body.substr(0, 7), "SUCCESS") || page.empty()) return Verdict::PlayOn;
    isForced = IsWord(body.substr(0, 12), "SUCCESSFORCE");
    const size_t question = page.find('?');
    if (question != page.npos) page.replace(question, 1, std::string("?lang=") + LanguageCode(inquiry.language) + "&");
    // Destroys the first request, and with it the string that body refers to, so body must not be
    // used after this line. The page is a copy. The second request gets a deadline of its own.
    request = std::make_unique<Request>(page, std::nullopt, inquiry.patience[1]);
    return Verdict::Awaited;
}

SubscriptionMigration::Verdict SubscriptionMigration::OnSecondAnswer(const std::string& body) {
    enum Word { Status, Page, Title, Kind, Text, TextWithoutBrowser, Words };
    std::array<std::string, Words> words;
    size_t start = 0;
    for (std::string& word : words) {
        const size_t end = std::min(body.find_first_of(" \r\n", start), body.size());
        word = body.substr(start, end - start);
        start = std::min(end + 1, body.size());
    }
    const auto isStatus = [&](const char* wanted) { return IsWord(words[Status], wanted); };
    const std::string page = PageIn(words[Page]);
    const wpstring text = TextOf(words[Text]);
    wpstring title = TextOf(words[Title]);
    // Where the service has no words of its own, ours are shown, which tell what may be answered.
    const auto mayCancel = [&](bool ours) { return text.IsEmpty() ? ours : IsWord(words[Kind], "OKCANCEL"); };
    const auto messageOr = [&](uint16_t usual) { return text.IsEmpty() ? LoadResourceString(usual) : text; };

    // Whatever the player answers here, the program ends, so the verdict of ShowPage is dropped.
    if (isStatus("MIGRATED")) {
        if (title.IsEmpty()) title = MigratedTitle;
        if (page.empty()) {
            platform::ShowMessageBox(messageOr(message::Migrated).AsView(), title.AsView(),
                                     platform::message_box::Ok | platform::message_box::IconError);
        } else {
            (void)ShowPage(page, messageOr(message::MigratedWithPage), title, mayCancel(true),
                           TextOf(words[TextWithoutBrowser]));
        }
        return Verdict::EndProgram;
    }
    // A force from either answer is enough, and the second cannot take it back. It chooses the
    // message and, with our own text, removes the Cancel button.
    isForced = isForced || isStatus("SUCCESSFORCE");
    // POSTPONE, an unknown status or a missing address all let the player go on without a box.
    if (!(isStatus("SUCCESS") || isStatus("SUCCESSFORCE")) || page.empty()) return Verdict::PlayOn;
    if (title.IsEmpty()) title = UsualTitle;
    return ShowPage(page, messageOr(isForced ? message::MustMigrate : message::MayMigrate), title, mayCancel(!isForced),
                    TextOf(words[TextWithoutBrowser]));
}

// What the service writes is text, and nothing else: only its first "%d" becomes the error's number.
SubscriptionMigration::Verdict SubscriptionMigration::ShowPage(const std::string& page, const wpstring& text,
                                                               const wpstring& title, bool mayCancel,
                                                               const wpstring& textWithoutBrowser) {
    using namespace platform::message_box;
    const auto answer =
        platform::ShowMessageBox(text.AsView(), title.AsView(), (mayCancel ? OkCancel : Ok) | IconInformation);
    // Only Cancel lets him play on; after any other answer the program ends, whether or not the
    // browser opens.
    if (answer == platform::BoxAnswer::Cancel) return Verdict::PlayOn;
    if (platform::OpenInBrowser(page)) return Verdict::EndProgram;
    // Read at once, before the clipboard calls can replace the last error.
    const auto error = static_cast<int32_t>(platform::LastError());
    wpstring number;
    number.AppendInt(error);
    // The longer text tells of an address on the clipboard, so it is shown only when the copy
    // succeeded; otherwise a message with just the error number appears.
    if (!CopyTextToClipboard(PString(page).ToWide())) {
        ShowErrorMessage(message::CannotOpen, number);
        return Verdict::EndProgram;
    }
    const wpstring why = textWithoutBrowser.IsEmpty() ? wpstring(PageOnClipboard) : textWithoutBrowser;
    std::u16string shown(why.AsView());
    if (const size_t place = shown.find(u"%d"); place != shown.npos) shown.replace(place, 2, number.AsView());
    platform::ShowMessageBox(shown, title.AsView(), Ok | IconError);
    return Verdict::EndProgram;
}
