/*
 * Keeps each named container as one file, the name plus ".keys" in the configuration folder, whose
 * contents are either nothing or an encoded private key. Creating a container writes the empty
 * file, and making the exchange key replaces that with a fresh RSA pair. The file is the only
 * state: each call looks at it anew and turns what it finds into a KeyResult.
 */
#include "platform/KeyContainer.h"

#include <memory>
#include <openssl/evp.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>

#include "platform/File.h"
#include "platform/FileUpdate.h"

namespace platform {

namespace {

// Without a configuration folder the path stays empty instead of becoming "/name.keys" at the
// root; WriteKey answers Failed to that.
std::string FileOf(const std::string& name) {
    const std::string folder = ConfigFolder();
    return folder.empty() ? folder : folder + "/" + name + ".keys";
}

KeyResult WriteKey(const std::string& name, std::string_view contents) {
    const std::string file = FileOf(name);
    return !file.empty() && ReplaceFile(file, contents, PrivateFile) ? KeyResult::Ok : KeyResult::Failed;
}

bool IsKeyPair(const std::string& contents) {
    // The decoder moves this pointer past what it has read. Empty or unreadable contents give a
    // null key.
    const auto* at = reinterpret_cast<const unsigned char*>(contents.data());
    EVP_PKEY* const key = d2i_AutoPrivateKey(nullptr, &at, static_cast<long>(contents.size()));
    EVP_PKEY_free(key);
    return key;
}

}  // namespace

// An empty one is sound: it waits for its key pair.
KeyResult OpenKeyContainer(const std::string& name) {
    if (!FileExists(FileOf(name))) return KeyResult::NoContainer;
    std::string contents;
    const bool isSound = ReadWholeFile(FileOf(name), contents) && (contents.empty() || IsKeyPair(contents));
    return isSound ? KeyResult::Ok : KeyResult::Failed;
}

KeyResult CreateKeyContainer(const std::string& name) {
    return FileExists(FileOf(name)) ? KeyResult::AlreadyExists : WriteKey(name, {});
}

KeyResult DeleteKeyContainer(const std::string& name) {
    if (!FileExists(FileOf(name))) return KeyResult::NoContainer;
    return DeleteFile(FileOf(name)) ? KeyResult::Ok : KeyResult::Failed;
}

// An empty container gives NoKey here, while OpenKeyContainer answers Ok for it.
KeyResult FindExchangeKey(const std::string& name) {
    std::string contents;
    if (!ReadWholeFile(FileOf(name), contents)) return KeyResult::NoContainer;
    return IsKeyPair(contents) ? KeyResult::Ok : KeyResult::NoKey;
}

// A pair that is already in the container is replaced.
KeyResult MakeExchangeKey(const std::string& name) {
    constexpr unsigned Bits = 1024;
    EVP_PKEY* const key = EVP_RSA_gen(Bits);
    // Starting from null has i2d_PrivateKey allocate the buffer, which is then ours to free.
    unsigned char* bytes = nullptr;
    const int size = key ? i2d_PrivateKey(key, &bytes) : 0;
    const KeyResult result = size > 0
                                 ? WriteKey(name, {reinterpret_cast<const char*>(bytes), static_cast<size_t>(size)})
                                 : KeyResult::Failed;
    // The buffer holds the private key in plain form, so it is wiped before it is freed. After a
    // failure it is still null, which is allowed.
    OPENSSL_clear_free(bytes, size > 0 ? static_cast<size_t>(size) : 0);
    EVP_PKEY_free(key);
    return result;
}

}  // namespace platform
