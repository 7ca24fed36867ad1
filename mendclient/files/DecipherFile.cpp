/*
 * Reads a key from hexadecimal text and deciphers a file with it piece by piece, asking before
 * each piece whether to go on; after a failure the target holds what was written so far.
 */
#include "mendclient/files/DecipherFile.h"

#include <vector>

#include "online/TextTools.h"
#include "online/crypto/CryptProvider.h"
#include "platform/CodePage.h"
#include "platform/File.h"

namespace online {

Ref<CryptKey> ReadFileKey(const PSString& text) {
    const SmartBuffer blob = HexToBuffer(text);
    const Ref key = CryptKey::Create(KeyKind::TripleDes, CryptProvider::GetShared());
    return key && key->Import(blob.Bytes()) ? key : Ref<CryptKey>();
}

Result DecipherFile(const FilePath& source, const FilePath& target, CryptKey& key,
                    const std::function<bool()>& goesOn) {
    using namespace platform;
    constexpr size_t Piece = 64 * 1024;  // whole blocks of the cipher
    File in, out;
    const bool isOpen = in.Open(ToUtf8(source.Path())) &&
                        out.Open(ToUtf8(target.Path()), {Access::ReadWrite, Sharing::Readers, Creation::CreateAlways});
    if (!isOpen) return ResultOf(LastError());
    std::vector<std::byte> room(Piece);
    for (uint64_t left = in.Size(); left > 0;) {
        if (!goesOn()) return Aborted;
        size_t size = std::min<uint64_t>(left, Piece);
        if (in.Read(room.data(), size) != size) return ResultOf(LastError());
        // Counted down before Decrypt, which may change `size`, so that zero marks the final
        // piece. A file of 150000 bytes goes in pieces of 65536, 65536 and 18928, the last one
        // flagged.
        left -= size;
        if (!key.Cipher().Decrypt({room.data(), size}, size, left == 0)) return CryptProvider::BadData;
        if (out.Write(room.data(), size) != size) return ResultOf(LastError());
    }
    return Ok;
}

}  // namespace online
