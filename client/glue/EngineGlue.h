#pragma once

// The glue module of the engine's own types: what GlueTypes.h makes of their classes, held against the numbers and
// names by which compiled libraries speak of them.

#include <span>

#include "client/script/GlueTypes.h"

class EngineGlue : public GlueTable {
public:
    // Libraries say by these which types they were compiled against.
    static constexpr const char* ModuleName = "BindforgeEngine";
    static constexpr const char* BuildStamp = "vantor Fri Jan 01 00:00:00 2027";
    static constexpr uint32_t Signature = 1887947;

    struct TypeRow {
        uint32_t id;
        const char* name;
    };
    static std::span<const TypeRow> AllTypes();

    EngineGlue();

    bool TypeName(uint32_t type, PString& name) const override;
    bool VersionCheck(const PString& module, const PString& stamp, PString& message) override;
    // The first number is that of the game's own types.
    virtual void VersionNumbers(uint32_t& first, uint32_t& second) const { first = second = Signature; }
    virtual bool CheckVersionNumbers(uint32_t /*first*/, uint32_t second) const { return second == Signature; }
};
