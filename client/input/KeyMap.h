#pragma once

// Which key does what: actions bound to input codes. Key maps lie in the data files, and in text files of the player's
// own:
//
//     VERSION [ 1 ]
//     "" [ "My keys" ]
//     "" [ 796865309 16862 19847 176 93 12 201 77 8 154 61 ]    # the map's number in the world
//     "" [ ACTION_JUMP DIKEYBOARD_SPACE ]
//
// A code is bound once; what else a text binds it to does not count.

#include <array>
#include <span>

#include "client/data/EnumMapper.h"
#include "core/DynArray.h"

class PFileNode;

struct KeyMapping {
    uint32_t action = 0;
    uint32_t inputCode = 0;
    PString actionName;

    bool Serialize(PackCursor& cursor);
};

// A binding that the program has had since a version of its key maps: files from before get it, unless the key is
// taken.
struct KeyMapDefault {
    int32_t version;
    uint32_t inputCode;
    const char* actionName;
};

// The actions and their names; null without data files.
RefHandle<EnumMapper> FetchActionNames();

class KeyMap : public DataObject {
public:
    static constexpr uint32_t Type = data_type::KeyMap;

    struct Guid {
        uint32_t data1 = 0;
        uint16_t data2 = 0;
        uint16_t data3 = 0;
        std::array<uint8_t, 8> data4{};
        bool operator==(const Guid&) const = default;
    };

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    bool CopyTo(DataObject& target) const override;
    void Reset() override { Clear(); }

    // What is wrong is told at the document's nodes; bindings of unknown names are passed over. `changed` says whether
    // a default was added, so that the document should be written again.
    [[nodiscard]] bool Parse(PFileNode& root, const EnumMapper& actions, bool& changed,
                             std::span<const KeyMapDefault> defaults = {});
    // Into an empty document, or anew into one that was read: comments and bindings of unknown names stay there.
    void WriteDocument(PFileNode& root, const EnumMapper& actions) const;

    const PString& GetName() const { return name; }
    void SetName(const PString& newName) { name = newName; }
    const Guid& GetGuid() const { return guid; }
    void SetGuid(const Guid& newGuid) { guid = newGuid; }

    const DynArray<KeyMapping>& Mappings() const { return mappings; }
    const KeyMapping* FindMapping(uint32_t inputCode) const;
    void AddMapping(uint32_t action, uint32_t inputCode, const PString& actionName) {
        mappings.Add({action, inputCode, actionName});
    }
    void Clear() { mappings.Clear(); }

private:
    bool ReadGuid(PFileNode& node);
    bool Bind(const EnumMapper& actions, const PString& actionName, uint32_t inputCode);
    bool ApplyDefaults(const EnumMapper& actions, int32_t version, std::span<const KeyMapDefault> defaults);

    PString name;
    Guid guid;
    DynArray<KeyMapping> mappings;
};
