#pragma once

// HTTP for the libraries' components: whole answers into memory or files, and results as hosts and peers know them. One
// for each thread.

#include <atomic>
#include <vector>

#include "online/Counted.h"
#include "online/IObject.h"
#include "online/PSString.h"
#include "online/SmartBuffer.h"
#include "platform/File.h"
#include "platform/Http.h"

namespace online {

// Told on the thread that waits for the answer.
class HttpClientSink : public IObject {
public:
    static constexpr InterfaceId Id{0x7808D5EC, 0xD40E, 0x4E36, {0xBA, 0x5C, 0xFA, 0xCF, 0xA5, 0x6D, 0x8C, 0x67}};

    // Of how many bytes, -1 when nobody knows, so many have come. False ends the request.
    virtual bool OnProgress(int32_t totalSize, uint32_t received) = 0;
    virtual void OnError(Result result) = 0;

protected:
    ~HttpClientSink() = default;
};

class HttpClient {
public:
    // A status as a result: 0x000440C8 for 200; failures from 300 on, 0x80044194 for 404.
    static constexpr Result ResultOfStatus(int status) {
        const Result result = 0x00040000 | (static_cast<uint32_t>(status) + 0x4000);
        return status >= 300 ? result | 0x80000000 : result;
    }
    static constexpr Result TimedOut = 0x80072EE2, Lost = 0x80072EFE;

    HttpClient() : client("Orvelle WinInetClient/1.0") {}

    void SetSink(Ref<HttpClientSink> newSink) { sink = std::move(newSink); }
    // Ends requests while it is set. Whoever sets it calls Wake.
    void SetStopFlag(const std::atomic<bool>* flag) { stop = flag; }
    void Wake() { client.Wake(); }
    // Bytes per second; 0: no limit.
    uint32_t GetRateLimit() const { return rateLimit; }
    void SetRateLimit(uint32_t bytesPerSecond) { rateLimit = bytesPerSecond; }
    // How many milliseconds a server may say nothing.
    void SetPatience(uint32_t milliseconds) { client.silencePatience = milliseconds; }
    // How many an answer may take from its first piece on; 0: as long as it goes on.
    void SetAnswerPatience(uint32_t milliseconds) { answerPatience = milliseconds; }

    // Bytes of all answers so far. From any thread.
    uint32_t CountReceived() const { return received; }

    // Without a range (-1) the whole resource, without its end what follows the start. All answer the status as a
    // result or why there is no whole answer; what came before is in the buffer or file.
    Result GetToBuffer(const PSWideString& url, SmartBuffer& response, int64_t rangeStart = -1, int64_t rangeEnd = -1);
    Result GetToFile(const PSWideString& url, platform::File& file, int64_t rangeStart = -1, int64_t rangeEnd = -1);
    Result PostToBuffer(const PSWideString& url, const SmartBuffer& body, SmartBuffer& response);
    Result PostToFile(const PSWideString& url, const SmartBuffer& body, platform::File& file);

private:
    class Receiver;
    class BufferReceiver;
    class FileReceiver;
    Result Run(platform::HttpRequest request, const PSWideString& url, Receiver& receiver);

    platform::HttpClient client;
    Ref<HttpClientSink> sink;
    const std::atomic<bool>* stop = nullptr;
    uint32_t rateLimit = 0;
    uint32_t answerPatience = 0;
    std::atomic<uint32_t> received = 0;
    std::vector<std::byte> fileRoom;  // for what is not written yet; kept from one file to the next
};

}  // namespace online
