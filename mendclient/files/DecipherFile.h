#pragma once

// Files that travel enciphered, each with a key of its own.

#include <functional>

#include "online/FilePath.h"
#include "online/crypto/CryptKey.h"

namespace online {

// The key as a list of files tells it: hexadecimal digits. Null when they are none.
Ref<CryptKey> ReadFileKey(const PSString& text);

// Writes the plain file. CryptProvider::BadData when the key does not fit, which is not always noticed: the file's hash
// tells.
Result DecipherFile(const FilePath& source, const FilePath& target, CryptKey& key, const std::function<bool()>& goesOn);

}  // namespace online
