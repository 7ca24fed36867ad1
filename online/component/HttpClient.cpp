#include "online/component/HttpClient.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <utility>
#include <vector>

#include "platform/Clock.h"
#include "platform/CodePage.h"

namespace online {

class HttpClient::Receiver : public platform::HttpReceiver {
public:
    explicit Receiver(HttpClient& receiversClient) : client(receiversClient) {}

    bool Begin(const platform::HttpAnswer& answer) override {
        begun = platform::Ticks();
        isRefused = Failed(ResultOfStatus(answer.status));
        total = answer.size && *answer.size <= INT32_MAX ? static_cast<int32_t>(*answer.size) : -1;
        return true;
    }
    bool Take(std::span<const std::byte> piece) override {
        // The page that says what is wrong is nothing that was asked for. A short one is read past, to keep the
        // connection.
        constexpr uint64_t LongestPage = 64 * 1024;
        received += piece.size();
        client.received += static_cast<uint32_t>(piece.size());
        if (isRefused) return received < LongestPage;
        failure = Keep(piece);
        Tell();
        return failure == Ok;
    }
    bool GoesOn() override {
        if (begun && client.answerPatience && platform::Ticks() - *begun > client.answerPatience) failure = TimedOut;
        return failure == Ok && (!client.stop || !*client.stop);
    }
    // What came may still be on its way to where it is kept.
    void End() {
        if (failure == Ok) failure = Flush();
        Tell();
    }

    Result failure = Ok;
    bool isRefused = false;

protected:
    virtual Result Keep(std::span<const std::byte> piece) = 0;
    virtual Result Flush() { return Ok; }

    int32_t total = -1;
    uint64_t kept = 0;

private:
    void Tell() {
        if (failure != Ok || std::exchange(told, kept) == kept || !client.sink) return;
        if (!client.sink->OnProgress(total, static_cast<uint32_t>(kept))) failure = Aborted;
    }

    HttpClient& client;
    std::optional<uint32_t> begun;
    uint64_t received = 0, told = 0;
};

// Room for what the server promises, but no more than a little on its word alone.
class HttpClient::BufferReceiver final : public Receiver {
public:
    BufferReceiver(HttpClient& receiversClient, SmartBuffer& response) : Receiver(receiversClient), buffer(response) {
        buffer.Release();
    }
    void Finish() { buffer = buffer.Slice(0, size); }

private:
    static constexpr uint32_t MostPromised = 1 << 20, MostBytes = 256 << 20;

    Result Keep(std::span<const std::byte> piece) override {
        const uint64_t needed = uint64_t{size} + piece.size();
        if (size == 0 && total > 0) (void)buffer.Resize(std::min(static_cast<uint32_t>(total), MostPromised));
        if (needed > MostBytes || !buffer.Resize(static_cast<uint32_t>(needed))) return OutOfMemory;
        std::memcpy(buffer.Data() + size, piece.data(), piece.size());
        kept = size = static_cast<uint32_t>(needed);
        return Ok;
    }

    SmartBuffer& buffer;
    uint32_t size = 0;
};

class HttpClient::FileReceiver final : public Receiver {
public:
    FileReceiver(HttpClient& receiversClient, platform::File& target)
        : Receiver(receiversClient), file(target), room(receiversClient.fileRoom) {
        room.clear();
    }

private:
    static constexpr size_t Room = 128 * 1024;
    static constexpr uint32_t LongestWait = 50;

    // Pieces are small, and each would be a call into the system.
    Result Keep(std::span<const std::byte> piece) override {
        room.insert(room.end(), piece.begin(), piece.end());
        return room.size() >= Room || platform::Ticks() - lastFlush > LongestWait ? Flush() : Ok;
    }
    Result Flush() override {
        lastFlush = platform::Ticks();
        const size_t written = file.Write(room.data(), room.size());
        const bool isWhole = written == room.size();
        kept += written;
        room.clear();
        return isWhole ? Ok : ResultOf(platform::LastError());
    }

    platform::File& file;
    std::vector<std::byte>& room;
    uint32_t lastFlush = platform::Ticks();
};

Result HttpClient::Run(platform::HttpRequest request, const PSWideString& url, Receiver& receiver) {
    request.url = platform::ToUtf8(url);
    request.bytesPerSecond = rateLimit;
    platform::HttpAnswer answer;
    const bool isWhole = client.Run(request, receiver, answer);
    const platform::Error error = platform::LastError();
    receiver.End();
    Result result = ResultOfStatus(answer.status);
    if (receiver.failure != Ok) {
        result = receiver.failure;
    } else if (!isWhole && !receiver.isRefused) {
        result = error == platform::Error::Cancelled ? Aborted : ResultOf(error);
    }
    if (Failed(result) && result != Aborted && sink) sink->OnError(result);
    return result;
}

namespace {

platform::HttpRequest RangeOf(int64_t start, int64_t end) {
    platform::HttpRequest request;
    if (start >= 0) request.first = static_cast<uint64_t>(start);
    if (start >= 0 && end >= 0) request.last = static_cast<uint64_t>(end);
    return request;
}

}  // namespace

Result HttpClient::GetToBuffer(const PSWideString& url, SmartBuffer& response, int64_t rangeStart, int64_t rangeEnd) {
    BufferReceiver receiver(*this, response);
    const Result result = Run(RangeOf(rangeStart, rangeEnd), url, receiver);
    receiver.Finish();
    return result;
}

Result HttpClient::GetToFile(const PSWideString& url, platform::File& file, int64_t rangeStart, int64_t rangeEnd) {
    FileReceiver receiver(*this, file);
    return Run(RangeOf(rangeStart, rangeEnd), url, receiver);
}

Result HttpClient::PostToBuffer(const PSWideString& url, const SmartBuffer& body, SmartBuffer& response) {
    BufferReceiver receiver(*this, response);
    const Result result = Run({.post = body.Bytes()}, url, receiver);
    receiver.Finish();
    return result;
}

Result HttpClient::PostToFile(const PSWideString& url, const SmartBuffer& body, platform::File& file) {
    FileReceiver receiver(*this, file);
    return Run({.post = body.Bytes()}, url, receiver);
}

}  // namespace online
