#include "platform/win/web/PageFetcher.h"

#include <algorithm>
#include <deque>
#include <utility>

#include "platform/Http.h"
#include "platform/Thread.h"

namespace platform {

namespace {

constexpr size_t LargestPage = 4 << 20;
constexpr size_t LargestPart = 16 << 20;
constexpr uint64_t LargestPicture = 16 << 20;  // pixels
constexpr uint32_t PartPatience = 10'000;      // milliseconds; a page comes without a picture that does not

struct Order {
    FetchedFile::Kind kind;
    WebRequest request;
    uint32_t round;
};

// A PNG file tells its size right behind its mark.
uint64_t PixelsOfPng(std::string_view file) {
    constexpr size_t WidthPlace = 16, HeightPlace = 20, End = 24;
    if (file.size() < End) return 0;
    const auto number = [&](size_t place) {
        uint64_t value = 0;
        for (const char byte : file.substr(place, 4))
            value = value << 8 | static_cast<uint8_t>(byte);
        return value;
    };
    return number(WidthPlace) * number(HeightPlace);
}

bool DecodePicture(const std::string& file, Picture& out) {
    const std::span<const std::byte> bytes = std::as_bytes(std::span(file));
    JpegHeader header;
    if (!ReadJpegHeader(bytes, header)) return PixelsOfPng(file) <= LargestPicture && DecodePng(bytes, out);
    if (uint64_t{header.width} * header.height > LargestPicture) return false;
    out = {header.width, header.height, 3, std::vector<std::byte>(size_t{3} * header.width * header.height)};
    return DecodeJpeg(bytes, out.View());
}

}  // namespace

struct PageFetcher::Work {
    std::mutex mutex;
    std::condition_variable wakes;
    std::deque<Order> orders;
    std::vector<FetchedFile> done;
    std::atomic<uint32_t> round = 0;  // what belongs to an earlier one is no longer wanted
    std::atomic<bool> isEnded = false;
    HttpClient client{""};
    const uint32_t pageConnectPatience = client.connectPatience;
    const uint32_t pageSilencePatience = client.silencePatience;
    Window window;
    uint32_t message;

    void Run();
    FetchedFile Fetch(const Order& order);
};

namespace {

class Receiver : public HttpReceiver {
public:
    Receiver(std::string& bytes, size_t most, std::function<bool()> goesOn)
        : bytes(bytes), most(most), goesOn(std::move(goesOn)) {}

    bool Begin(const HttpAnswer& answer) override { return answer.size.value_or(0) <= most; }
    bool Take(std::span<const std::byte> piece) override {
        if (piece.size() > most - bytes.size()) return false;
        bytes.append(reinterpret_cast<const char*>(piece.data()), piece.size());
        return true;
    }
    bool GoesOn() override { return goesOn(); }

private:
    std::string& bytes;
    const size_t most;
    const std::function<bool()> goesOn;
};

}  // namespace

FetchedFile PageFetcher::Work::Fetch(const Order& order) {
    using Kind = FetchedFile::Kind;
    FetchedFile file{.kind = order.kind, .wanted = order.request.url};
    HttpRequest request{.url = order.request.url, .headers = order.request.headers};
    if (!order.request.post.empty()) request.post = std::as_bytes(std::span(order.request.post));
    const bool isPage = order.kind == Kind::Page;
    client.connectPatience = isPage ? pageConnectPatience : PartPatience;
    client.silencePatience = isPage ? pageSilencePatience : PartPatience;
    HttpAnswer answer;
    Receiver receiver(file.bytes, isPage ? LargestPage : LargestPart, [&] { return !isEnded && round == order.round; });
    if (!client.Run(request, receiver, answer)) file.error = LastError();
    file.status = answer.status;
    file.url = answer.url.empty() ? order.request.url : answer.url;
    file.type = answer.type;
    if (order.kind == Kind::Image && file.error == Error::None) {
        if (!DecodePicture(file.bytes, file.image)) file.error = Error::BadAnswer;
        file.bytes.clear();
    }
    return file;
}

void PageFetcher::Work::Run() {
    std::unique_lock lock(mutex);
    while (true) {
        wakes.wait(lock, [&] { return isEnded || !orders.empty(); });
        if (isEnded) return;
        const Order order = std::move(orders.front());
        orders.pop_front();
        lock.unlock();
        FetchedFile file = Fetch(order);
        lock.lock();
        if (isEnded || round != order.round) continue;
        done.push_back(std::move(file));
        window.Post(message);
    }
}

PageFetcher::PageFetcher(Window window, uint32_t message) : work(std::make_shared<Work>()) {
    work->window = window;
    work->message = message;
    WorkerThread thread;
    const auto body = [held = work] {
        SetThreadName("web pages");
        held->Run();
        return 0u;
    };
    // Without a thread nothing ever comes, which the pane tells as a server that does not answer.
    if (thread.Create(body)) static_cast<void>(thread.Resume());
}

PageFetcher::~PageFetcher() {
    const std::lock_guard lock(work->mutex);
    work->isEnded = true;
    work->wakes.notify_one();
    work->client.Wake();
}

void PageFetcher::Fetch(FetchedFile::Kind kind, const WebRequest& request) {
    const std::lock_guard lock(work->mutex);
    work->orders.push_back({kind, request, work->round});
    work->wakes.notify_one();
}

void PageFetcher::Forget() {
    const std::lock_guard lock(work->mutex);
    ++work->round;
    work->orders.clear();
    work->done.clear();
    work->client.Wake();
}

std::vector<FetchedFile> PageFetcher::Take() {
    const std::lock_guard lock(work->mutex);
    return std::exchange(work->done, {});
}

}  // namespace platform
