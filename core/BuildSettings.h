#pragma once

// What a developer's machine says about the project: where its sources, data and tools lie. Players have none of it.

#include <array>
#include <cstdint>

#include "core/PString.h"

class BuildSettings {
public:
    enum Index : uint32_t {
        Engine,
        Name,
        Base,
        Variant,
        LongName,
        WLink,
        DB,
        SourceLocal,
        EngineDataLocal,
        GameDataLocal,
        ToolsLocal,
        RCS,
        SourceRemote,
        SDKLocal,
        SDKRemote,
        DocLocal,
        DocRemote,
        Count
    };

    // Reads the settings file that the environment names, or else the registry. False when neither does, or when a
    // setting is missing while all are required.
    bool Load(bool required);

    // A missing setting reads "<unset>", and the answer is false.
    bool ReadKey(const PString& path, uint32_t index);
    bool Set(uint32_t index, const PString& value);
    const PString& Get(Index index) const { return values[index]; }

private:
    static bool FindFileInRegistry(PString& path);

    std::array<PString, Count> values;
};
