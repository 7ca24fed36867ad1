#pragma once

// What the patch client and its server say to each other.

#include "online/PatchFileEntry.h"
#include "online/message/RequestTracker.h"

namespace online {

// A path in the one form that all ways to write it share, but for letters' case: "/a//b", "./a\b".
PSWideString PlainPath(const PSWideString& path);

// A file as the server has it. Its names are the server's, and nothing is done with one before IsSafe has seen it.
struct PatchFile : PatchFileEntry {
    const PSWideString& Name() const { return parts[0]; }  // its path in the game's folder
    const PSWideString& FinalHash() const { return parts[3]; }
    const PSWideString& DownloadHash() const { return textA; }  // of what comes enciphered, or before its day
    const PSString& Key() const { return textB; }
    bool IsToDelete() const { return IsPart3Empty(); }
    bool OnlyWhenMissing() const { return flag; }

    // Whether the name leads to a file in the folder that it is joined to, and may stand in quotes.
    bool IsSafe() const;
    PSWideString Url(const PSWideString& serverText) const;
    void Serialize(OrvelleArchive& archive);
};

// Who hears of the answers. Found as an interface of the component.
class PatchResponseHandler {
public:
    static constexpr InterfaceId Id{0xD2E44C86, 0xB0CC, 0x4B62, {0x8A, 0x30, 0xDC, 0x5D, 0x03, 0xB1, 0x4C, 0x2D}};

    virtual void OnBeginSessionResponse(Result result, const PSWideString& serverText,
                                        std::vector<PatchFile> files) = 0;
    virtual void OnCheckResponse(Result result, const PSWideString& serverText, uint32_t plan) = 0;

protected:
    ~PatchResponseHandler() = default;
};

class BeginSessionRequest final : public RequestMessage {
public:
    static constexpr uint32_t Type = 0x2F000001;

    BeginSessionRequest(const PSWideString& productName, const PSWideString& playersLanguage)
        : RequestMessage(Type), product(productName), language(playersLanguage) {}
    void Serialize(OrvelleArchive& archive) override;

private:
    PSWideString product;
    PSWideString language;
};

class BeginSessionResponse final : public ReplyMessage {
public:
    static constexpr uint32_t Type = 0x2F100001;

    BeginSessionResponse() : ReplyMessage(Type) {}
    void Serialize(OrvelleArchive& archive) override;
    void OnCompleted(OperationStatus status, IObject& component) override;

private:
    Result result = Failure;
    std::vector<PatchFile> files;
    PSWideString serverText;
};

class CheckRequest final : public RequestMessage {
public:
    static constexpr uint32_t Type = 0x2F000002;

    CheckRequest(const PSWideString& productName, const SmartBuffer& iterationList)
        : RequestMessage(Type), product(productName), iterations(iterationList) {}
    void Serialize(OrvelleArchive& archive) override;

private:
    PSWideString product;
    SmartBuffer iterations;
};

class CheckResponse final : public ReplyMessage {
public:
    static constexpr uint32_t Type = 0x2F100002;

    CheckResponse() : ReplyMessage(Type) {}
    void Serialize(OrvelleArchive& archive) override;
    void OnCompleted(OperationStatus status, IObject& component) override;

private:
    Result result = Failure;
    PSWideString serverText;
    uint32_t plan = 0;
};

// Once, before the first answer can come.
void RegisterPatchMessages();

}  // namespace online
