#include "client/net/NetBlob.h"

bool NetBlob::EncryptAndSend() {
    return false;  // connections are not made yet
}
