#pragma once

// What verbs do with records that a text has filled: they are packed, read back, and shown as they arrived.

#include <cstdio>
#include <vector>

#include "core/PackObj.h"
#include "core/document/PFileNode.h"

// False, after telling it, when the bytes cannot be read again.
template <class Record>
bool Deliver(const char* name, const Record& record, Record& arrived) {
    const PackObj& sent = record;
    std::vector<uint8_t> bytes(sent.GetPackSize());
    sent.Pack(bytes);
    const bool isRead = static_cast<PackObj&>(arrived).UnPack(bytes);
    std::printf("# %s: %zu bytes%s\n\n", name, bytes.size(), isRead ? "" : ", and nobody can read them");
    return isRead;
}

// Whether the text made sense. What did not is told.
inline bool IsSound(const PFileNode& document) {
    const PFileDiagnostics* const diagnostics = document.Diagnostics();
    if (!diagnostics || !diagnostics->errors) return true;
    for (const PString& message : diagnostics->messages)
        std::fprintf(stderr, "%s\n", message.Text());
    return false;
}
