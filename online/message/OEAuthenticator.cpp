/*
 * Writes and reads the texts of a log-in, plain or enciphered, with one Serialize for both
 * directions. Kind, flags and time stay in the open, because the flags tell the reader which texts
 * follow and whether they are enciphered. SetBlock and EnableEncryption set those flags, so they
 * have to come before writing.
 */
#include "online/message/OEAuthenticator.h"

namespace online {

bool OEAuthenticator::SetBlock(const SmartBuffer& proof) {
    if (flags & HasBlock || proof.Size() == 0) return false;
    flags |= HasBlock;
    block = proof;
    return true;
}

bool OEAuthenticator::EnableEncryption(const Ref<CryptKey>& newKey) {
    if (flags & IsEncrypted || !newKey || !newKey->HasKey()) return false;
    flags |= IsEncrypted;
    key = newKey;
    return true;
}

void OEAuthenticator::SerializeTexts(OrvelleArchive& archive) {
    archive.Fields(account);
    if (flags & HasSecondText) archive.Fields(secondText);
    if (flags & HasBlock) archive.Fields(block);
}

void OEAuthenticator::Serialize(OrvelleArchive& archive) {
    archive.Fields(kind, flags, time);
    if (!(flags & IsEncrypted)) return SerializeTexts(archive);

    SmartBuffer cipher;
    OrvelleArchive texts;
    if (archive.IsWriting()) {
        if (!key) return archive.Fail();
        texts.BeginWrite();
        SerializeTexts(texts);
        cipher = texts.Written();
        if (texts.HasFailed() || !key->Encrypt(cipher)) return archive.Fail();
        // The key goes ahead of the cipher, since the reader needs it before it can decipher.
        archive.Fields(*key, cipher);
        return;
    }
    key = CryptKey::Create(KeyKind::Any, provider);
    if (!key || archive.HasFailed()) return archive.Fail();
    archive.Fields(*key, cipher);
    if (archive.HasFailed()) return;
    if (!key->Decrypt(cipher)) return archive.Fail();
    texts.BeginRead(cipher);
    SerializeTexts(texts);
    // The texts have an archive of their own, whose failure must be passed on to the outer one.
    if (texts.HasFailed()) archive.Fail();
}

}  // namespace online
