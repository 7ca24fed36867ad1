#pragma once

// What is wrong with a document: told by its reader, and by whoever makes sense of its nodes.

#include <cstdint>
#include <vector>

#include "core/PString.h"
#include "core/RefCounted.h"
#include "core/document/PFileSource.h"

enum class PFileSeverity : uint8_t { Error, Warning };

struct PFileDiagnostics final : RefCounted {
    static constexpr size_t MostMessages = 100;

    explicit PFileDiagnostics(PString name) : sourceName(std::move(name)) {}

    void Report(PFileSeverity severity, const PString& text, const PFileSource* source, uint32_t place) {
        const bool isError = severity == PFileSeverity::Error;
        (isError ? errors : warnings)++;
        if (messages.size() == MostMessages) return;
        const PString& name = source ? source->name : sourceName;
        const uint32_t line = source ? source->LineAt(place) : 0;
        messages.emplace_back().Format(isError ? "%s(%u): %s" : "%s(%u): warning: %s", name, line, text);
    }

    PString sourceName;
    uint32_t errors = 0;
    uint32_t warnings = 0;
    std::vector<PString> messages;  // with file and line; only the first of many
};
