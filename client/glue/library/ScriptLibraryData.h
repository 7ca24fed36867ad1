#pragma once

// A compiled script library among the data files.

#include <memory>

#include "client/data/DataObject.h"
#include "client/script/OrnLibraryLoader.h"

class ScriptLibraryData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::ScriptLibraryData;

    // The one with this name, with or without its ending; 0 when there is none.
    static DataID FindByName(PString name);

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void Reset() override { library.reset(); }

    std::shared_ptr<const OrnLibraryLoader> library;
};
