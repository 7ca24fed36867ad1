#pragma once

// What the core asks of the floors above it. The resource database installs its own services once it is open, and takes
// them out before it closes. Until then, and after, nothing is found.

#include <cstdint>
#include <memory>

#include "core/PString.h"

struct RecordFormats;

class Services {
public:
    virtual ~Services() = default;

    // The values of an enumeration and their names. Enumerations are data; `group` is the key that leads to one.
    virtual bool EnumValueToName(uint32_t /*group*/, uint32_t /*value*/, PString& /*name*/) const { return false; }
    virtual bool EnumNameToValue(uint32_t /*group*/, const PString& /*name*/, uint32_t& /*value*/) const {
        return false;
    }
    // The path of a source file that is known by its name alone; empty when it is not.
    virtual PString FindSourceFile(const PString& /*name*/) const { return {}; }
    // The formats in which packed documents are written, by the name of their data object.
    virtual std::shared_ptr<const RecordFormats> FindRecordFormats(const PString& /*name*/) const { return nullptr; }

    static const Services& Get() {
        static const Services nothing;
        return installed ? *installed : nothing;
    }
    // Null takes the installed ones out. Belongs to start-up and shut-down: no other thread may be asking.
    static void Install(const Services* services) { installed = services; }

private:
    static inline const Services* installed = nullptr;
};
