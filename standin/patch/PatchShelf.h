#pragma once

// What patch clients get: the files of a product as they shall be, and the iterations of its data files.
//
//     patch.ini              what is special about a file, by its name
//     files/...              the files
//     iterations/000001.mend
//
// Clients ask for the list over whichever connection they have, and fetch the files from below /patch/.

#include <map>

#include "standin/http/HttpServer.h"
#include "standin/udp/Wire.h"

namespace standin {

class PatchShelf {
public:
    // Kinds of requests
    static constexpr uint32_t BeginSession = 0x2F000001, CheckDataFiles = 0x2F000002;
    static constexpr uint32_t NothingToPatch = 0x8004F00D, UnknownProduct = 0x8004F00C, BadIterationList = 0x8004F00B;

    // `address` is that of the file server, "http://127.0.0.1:7310/patch". Reads all files.
    [[nodiscard]] bool Load(const std::string& folder, const std::string& address);

    // The answer's fields, or nothing when the request makes no sense.
    Bytes Answer(uint32_t kind, std::span<const uint8_t> request) const;
    HttpReply Serve(const HttpRequest& request) const;

    // One file of the list. Tests and patch.ini change what is special.
    struct File {
        std::string path;  // on this disk; empty for one that clients are to delete
        uint64_t size = 0;
        std::string hash;
        bool isSealed = false;  // travels enciphered
        bool isEarly = false;   // and its key is not told yet
        bool onlyWhenMissing = false;
        std::string sealed{};  // the enciphered contents
        std::string sealedHash{};
        std::string key{};
    };
    std::map<std::string, File> files;

private:
    void AddFolder(const std::string& folder, const std::string& name);
    static void Seal(const std::string& name, File& file);
    void PutFile(Writer& writer, const std::string& name, const File& file) const;
    Bytes AnswerBegin(Reader& request) const;
    Bytes AnswerCheck(Reader& request) const;

    std::string address;
    std::string product;                                       // empty: any
    std::vector<std::pair<std::string, uint64_t>> iterations;  // paths and sizes, from number 1 on
};

}  // namespace standin
