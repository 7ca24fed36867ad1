#include "online/component/LoginCipher.h"

#include "online/message/OEAuthenticator.h"

namespace online {

bool LoginCipher::SetUp(const SmartBuffer& serverKey) {
    provider = Ref(new CryptProvider);
    if (!provider || !provider->Open()) return false;
    const Ref wrapping = CryptKey::Create(KeyKind::Public, provider);
    if (!wrapping || !wrapping->Import(serverKey.Bytes())) return false;
    provider->SetWrappingKey(wrapping);
    // A stream cipher would begin every message like the log-in, and whoever knows one of them could read the others.
    key = CryptKey::Create(KeyKind::TripleDes, provider);
    return key && key->Generate();
}

bool LoginCipher::ApplyToLogin(SmartBuffer& loginData) {
    OEAuthenticator authenticator(provider);
    OrvelleArchive archive;
    if (!archive.Read(authenticator, loginData) || !authenticator.EnableEncryption(key) ||
        !archive.Write(authenticator))
        return false;
    loginData = archive.Written();
    return true;
}

}  // namespace online
