/*
 * Runs HTTP requests one at a time with libcurl, blocking the calling thread. Run ties a request
 * to the easy handle through Options and a Transfer, which live only for that call, and Drive then
 * loops over the multi handle until the transfer ends. libcurl calls OnData from inside that loop,
 * on the same thread; from there the answer passes through Begin and Take to the receiver, without
 * the bytes outside the wanted range. Session keeps the handles between requests, so each request
 * must set again or clear what the one before it left there.
 */
#include "platform/Http.h"

#include <algorithm>
#include <charconv>
#include <curl/curl.h>
#include <mutex>
#include <utility>

#include "platform/Clock.h"
#include "platform/Error.h"

namespace platform {

namespace {

constexpr long MostConnections = 4, MostRedirections = 10, LeastRead = 1024, MostRead = 64 * 1024;

Error ErrorOf(CURLcode code) {
    switch (code) {
        case CURLE_OPERATION_TIMEDOUT: return Error::ServerSilent;
        case CURLE_URL_MALFORMAT: return Error::BadAddress;
        case CURLE_UNSUPPORTED_PROTOCOL: return Error::UnknownProtocol;
        case CURLE_COULDNT_RESOLVE_HOST:
        case CURLE_COULDNT_RESOLVE_PROXY: return Error::UnknownHost;
        case CURLE_COULDNT_CONNECT: return Error::CannotConnect;
        case CURLE_GOT_NOTHING:
        case CURLE_PARTIAL_FILE:
        case CURLE_SEND_ERROR:
        case CURLE_RECV_ERROR: return Error::ConnectionLost;
        case CURLE_TOO_MANY_REDIRECTS: return Error::TooManyRedirections;
        case CURLE_SSL_CONNECT_ERROR:
        case CURLE_SSL_CERTPROBLEM:
        case CURLE_SSL_CIPHER:
        case CURLE_SSL_CACERT_BADFILE:
        case CURLE_PEER_FAILED_VERIFICATION: return Error::NoSecureConnection;
        case CURLE_OUT_OF_MEMORY: return Error::OutOfMemory;
        // OnData provokes this error itself by taking fewer bytes than it was given: when the
        // receiver refuses, when the part is unfit and when all wanted bytes are in. Run tells
        // these cases apart.
        case CURLE_WRITE_ERROR: return Error::Cancelled;
        default: return Error::BadAnswer;
    }
}

// Blanks and all that is not ASCII, as servers want them.
std::string EscapeUrl(const std::string& url) {
    constexpr char Digits[] = "0123456789ABCDEF";
    std::string escaped;
    for (const char c : url) {
        const auto byte = static_cast<unsigned char>(c);
        // "%" passes unchanged, so an address that is already escaped is not escaped twice. A
        // blank becomes "%20", and the UTF-8 bytes C3 A9 become "%C3%A9".
        if (byte > ' ' && byte < 0x7F) {
            escaped += c;
        } else {
            escaped.append({'%', Digits[byte >> 4], Digits[byte & 15]});
        }
    }
    return escaped;
}

// "bytes 1000-1999/5000"
std::optional<uint64_t> RangeStart(const char* contentRange) {
    constexpr std::string_view Unit = "bytes ";
    const std::string_view text = contentRange;
    uint64_t start = 0;
    if (!text.starts_with(Unit) ||
        std::from_chars(text.data() + Unit.size(), text.data() + text.size(), start).ec != std::errc()) {
        return {};
    }
    return start;
}

// What the library is told of a request. It keeps some of the texts' addresses.
class Options {
public:
    Options(CURL* transferHandle, const HttpRequest& request, uint32_t connectPatience) : easy(transferHandle) {
        if (request.post) {
            // A body without a kind, and sent at once.
            headers = curl_slist_append(curl_slist_append(nullptr, "Expect:"), "Content-Type:");
            // An empty span may have a null address, and with null libcurl would ask a read
            // callback for the body. The size is set as well, since libcurl would otherwise stop
            // at the first zero byte. The body is not copied, so it must outlive the transfer.
            const void* const body = request.post->empty() ? "" : static_cast<const void*>(request.post->data());
            curl_easy_setopt(easy, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.post->size()));
            curl_easy_setopt(easy, CURLOPT_POSTFIELDS, body);
        } else {
            // Undoes the POST that an earlier request may have left on the handle.
            curl_easy_setopt(easy, CURLOPT_HTTPGET, 1L);
        }
        for (const std::string& each : request.headers)
            headers = curl_slist_append(headers, each.c_str());
        std::string range;
        // 1000 and 1999 give "1000-1999", 1000 alone gives "1000-". A last byte without a first
        // asks for no range, and null then clears the range of the request before.
        if (request.first) range = std::to_string(*request.first) + "-";
        if (request.first && request.last) range += std::to_string(*request.last);
        curl_easy_setopt(easy, CURLOPT_RANGE, request.first ? range.c_str() : nullptr);
        curl_easy_setopt(easy, CURLOPT_HTTPHEADER, headers);
        curl_easy_setopt(easy, CURLOPT_URL, EscapeUrl(request.url).c_str());
        curl_easy_setopt(easy, CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(connectPatience));
        // What is held to a rate comes in small pieces.
        const auto quarter = static_cast<long>(request.bytesPerSecond / 4);
        // OnData can hold the transfer only between two pieces, so a slow rate needs small ones:
        // 40000 bytes per second give 10000, 2000 give 1024 instead of 500. Without a rate the
        // quarter is 0 and the largest size is taken.
        curl_easy_setopt(easy, CURLOPT_BUFFERSIZE, quarter ? std::clamp(quarter, LeastRead, MostRead) : MostRead);
    }
    Options(const Options&) = delete;
    Options& operator=(const Options&) = delete;
    ~Options() {
        // The handle outlives this object and holds only the list's address, so it has to forget
        // the list before that is freed.
        curl_easy_setopt(easy, CURLOPT_HTTPHEADER, nullptr);
        curl_slist_free_all(headers);
    }

private:
    CURL* const easy;
    curl_slist* headers = nullptr;
};

}  // namespace

struct HttpClient::Session {
    CURL* easy = nullptr;
    // Holds the pool of open connections, which is why it lives as long as the client and not just
    // for one request.
    CURLM* multi = nullptr;
};

// One request on its way.
struct HttpClient::Transfer {
    CURL* const easy;
    const HttpRequest& request;
    HttpReceiver& receiver;
    HttpAnswer& answer;

    bool hasBegun = false;
    bool isUnfit = false;        // a part that nobody asked for
    uint64_t toSkip = 0;         // bytes before those that are wanted
    // The largest value stands for no limit. FitRange sets a true count when the whole resource
    // comes and a last byte was given; otherwise HasAll stays false.
    uint64_t left = UINT64_MAX;  // wanted bytes that have not come
    uint64_t received = 0;
    const uint32_t start = Ticks();
    bool isHeld = false;  // since too much has come

    // Called by Take with the first piece, or by Run when no body came. The headers are complete
    // by then, so status, type and address are those of the last answer after redirections.
    bool Begin() {
        hasBegun = true;
        long status = 0;
        curl_off_t size = -1;
        const char *type = nullptr, *url = nullptr;
        curl_easy_getinfo(easy, CURLINFO_RESPONSE_CODE, &status);
        curl_easy_getinfo(easy, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &size);
        curl_easy_getinfo(easy, CURLINFO_CONTENT_TYPE, &type);
        curl_easy_getinfo(easy, CURLINFO_EFFECTIVE_URL, &url);
        answer = {.status = static_cast<int>(status), .type = type ? type : "", .url = url ? url : ""};
        if (size >= 0) answer.size = static_cast<uint64_t>(size);
        // FitRange goes first: it corrects the size that the receiver is told and refuses a wrong
        // part before the receiver hears of it.
        return FitRange() && receiver.Begin(answer);
    }

    // A server may send the whole resource when a part was asked for.
    bool FitRange() {
        constexpr int Whole = 200, Part = 206;
        if (!request.first) return true;
        const uint64_t first = *request.first;
        if (answer.status == Part) {
            curl_header* range = nullptr;
            // The -1 picks the last answer in a chain of redirections. A header that cannot be
            // read counts as unfit; one that is absent is let pass.
            if (curl_easy_header(easy, "Content-Range", 0, CURLH_HEADER, -1, &range) == CURLHE_OK)
                isUnfit = RangeStart(range->value) != first;
            return !isUnfit;
        }
        // Other answers, such as a 404 with its error page, reach the receiver uncut.
        if (answer.status != Whole) return true;
        // For bytes 1000 to 1999 of 5000, toSkip and left both become 1000 and the told size
        // min(5000 - 1000, 1000) = 1000. Of a resource of 600 bytes nothing remains, and the inner
        // min keeps the subtraction from wrapping.
        toSkip = first;
        if (request.last) left = *request.last >= first ? *request.last - first + 1 : 0;
        if (answer.size) answer.size = std::min(*answer.size - std::min(*answer.size, first), left);
        return true;
    }

    bool Take(std::span<const std::byte> piece) {
        if (!hasBegun && !Begin()) return false;
        // Skipped bytes count too, since rate and silence are measured by what comes over the
        // line.
        received += piece.size();
        // With 1000 bytes to skip, a piece of 1400 leaves 400 for the receiver. A piece that is
        // skipped whole is not passed on but still counts as taken.
        const size_t skipped = std::min<uint64_t>(toSkip, piece.size());
        toSkip -= skipped;
        piece = piece.subspan(skipped);
        piece = piece.first(std::min<uint64_t>(left, piece.size()));
        left -= piece.size();
        return piece.empty() || receiver.Take(piece);
    }
    // Counts both directions, so a long upload does not look like silence.
    uint64_t Moved() const {
        curl_off_t sent = 0;
        curl_easy_getinfo(easy, CURLINFO_SIZE_UPLOAD_T, &sent);
        return static_cast<uint64_t>(sent) + received;
    }
    bool IsConnected() const {
        curl_off_t time = 0;
        // Stays 0 until the connection stands, secure handshake included. Until then
        // connectPatience rules and not silencePatience.
        curl_easy_getinfo(easy, CURLINFO_PRETRANSFER_TIME_T, &time);
        return time != 0;
    }
    // For how many milliseconds nothing more may come.
    uint32_t Early() const {
        // 50000 bytes at 10000 per second are due after 5000 ms; if 2000 ms have passed, 3000
        // remain. The unsigned difference of ticks stays right when the counter wraps.
        const uint64_t due = request.bytesPerSecond ? received * 1000 / request.bytesPerSecond : 0;
        const uint32_t passed = Ticks() - start;
        return due > passed ? static_cast<uint32_t>(std::min<uint64_t>(due - passed, UINT32_MAX)) : 0;
    }
    void Hold(bool hold) {
        if (isHeld != hold) curl_easy_pause(easy, hold ? CURLPAUSE_RECV : CURLPAUSE_CONT);
        isHeld = hold;
    }
    // The rest need not come.
    bool HasAll() const { return hasBegun && left == 0; }

    static size_t OnData(char* data, size_t, size_t size, void* transfer) {
        auto& self = *static_cast<Transfer*>(transfer);
        // A count other than size makes libcurl end the transfer. This also saves the rest of a
        // resource of which only the beginning was wanted.
        if (!self.Take(std::as_bytes(std::span(data, size))) || self.HasAll()) return size - 1;
        if (self.Early() > 0) self.Hold(true);
        return size;
    }
};

HttpClient::HttpClient(const std::string& userAgent) : session(new Session) {
    static std::once_flag isReady;
    // The library's global setup is shared by all clients in the process and must run once, even
    // when threads create clients at the same time.
    std::call_once(isReady, [] { curl_global_init(CURL_GLOBAL_DEFAULT); });
    session->easy = curl_easy_init();
    session->multi = curl_multi_init();
    if (!session->easy || !session->multi) return;
    curl_multi_setopt(session->multi, CURLMOPT_MAXCONNECTS, MostConnections);
    // curl_easy_setopt is variadic and reads numbers as long, hence 1L and the long constants.
    // These options hold for the handle's whole life; the data pointer for OnData changes with
    // each request.
    const auto set = [easy = session->easy](CURLoption option, auto value) { curl_easy_setopt(easy, option, value); };
    set(CURLOPT_USERAGENT, userAgent.c_str());
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_QUICK_EXIT, 1L);  // whoever ends a request waits for no name server
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    set(CURLOPT_FOLLOWLOCATION, 1L);
    set(CURLOPT_MAXREDIRS, MostRedirections);
    set(CURLOPT_WRITEFUNCTION, Transfer::OnData);
}

HttpClient::~HttpClient() {
    curl_easy_cleanup(session->easy);
    curl_multi_cleanup(session->multi);
}

void HttpClient::Wake() {
    // The one call on the multi handle that other threads may make. If Drive is not waiting at
    // that moment, its next wait returns at once, so the wake is not lost.
    if (session->multi) curl_multi_wakeup(session->multi);
}

bool HttpClient::Run(const HttpRequest& request, HttpReceiver& receiver, HttpAnswer& answer) {
    answer = {};
    if (!session->easy || !session->multi) return Fail(Error::OutOfMemory);
    Transfer transfer{session->easy, request, receiver, answer};
    const Options options(session->easy, request, connectPatience);
    curl_easy_setopt(session->easy, CURLOPT_WRITEDATA, &transfer);
    curl_multi_add_handle(session->multi, session->easy);
    Error error = Drive(transfer);
    // Also breaks off a transfer that Drive left unfinished. It has to come before transfer and
    // options go out of scope, as the handle still points to both.
    curl_multi_remove_handle(session->multi, session->easy);

    // An answer may be without a body.
    if (error == Error::None && !transfer.hasBegun && !transfer.Begin()) error = Error::Cancelled;
    if (error == Error::Cancelled && transfer.isUnfit) error = Error::BadAnswer;
    // OnData stopped the transfer because nothing more was wanted, which is a success.
    if (error == Error::Cancelled && transfer.HasAll()) error = Error::None;
    return error == Error::None || Fail(error);
}

Error HttpClient::Drive(Transfer& transfer) {
    constexpr uint32_t LongestRest = 200;
    uint32_t lastMove = transfer.start;
    uint64_t lastMoved = 0;
    for (;;) {
        const uint32_t now = Ticks();  // before the look for what has come: whatever comes behind it is not late
        int running = 0, waiting = 0;
        curl_multi_perform(session->multi, &running);
        // The multi handle carries just this one transfer, so none running means that it has
        // ended, well or not.
        if (running == 0) {
            const CURLMsg* const message = curl_multi_info_read(session->multi, &waiting);
            return !message || message->data.result == CURLE_OK ? Error::None : ErrorOf(message->data.result);
        }
        // Who connects or is held is not silent.
        const uint64_t moved = transfer.Moved();
        // Time spent held or connecting moves lastMove forward, so the full silencePatience starts
        // anew afterwards.
        if (std::exchange(lastMoved, moved) != moved || transfer.isHeld || !transfer.IsConnected()) {
            lastMove = Ticks();
        } else if (now - lastMove >= silencePatience) {
            return Error::ServerSilent;
        }
        if (!transfer.receiver.GoesOn()) return Error::Cancelled;

        const uint32_t early = transfer.Early();
        // A held transfer wakes when its next bytes are due, say after 50 ms instead of 200. A
        // silencePatience below 200 ms shortens the rest too, or silence would be noticed late.
        const uint32_t rest = std::min({LongestRest, silencePatience, transfer.isHeld ? early : LongestRest});
        curl_multi_poll(session->multi, nullptr, 0, static_cast<int>(rest), nullptr);
        // Nothing else resumes a held transfer. Early is asked again because time has passed in
        // the wait.
        if (transfer.isHeld) transfer.Hold(transfer.Early() > 0);
    }
}

}  // namespace platform
