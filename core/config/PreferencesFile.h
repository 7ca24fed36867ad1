#pragma once

// The preferences file as those see it who read a value once, at start-up, without an option. What the command line
// says goes before what is in the file; it is never written there.

#include <cstdint>
#include <memory>

#include "core/HashTable.h"
#include "core/PString.h"
#include "core/config/OptionRow.h"

class PreferencesFile {
public:
    // False when there is one already.
    [[nodiscard]] static bool Create(const PString& path);
    static PreferencesFile* GetInstance() { return instance.get(); }
    static void Destroy() { instance.reset(); }

    [[nodiscard]] bool SetPath(const PString& path);

    // The default of the row when the file has no value, or none that makes sense.
    PString ReadString(const OptionRow& row) const;
    uint32_t ReadUInt(const OptionRow& row) const;
    bool ReadBool(const OptionRow& row) const;

    // False for a missing entry, and for an empty one.
    [[nodiscard]] bool GetString(uint32_t group, uint32_t key, PString& out) const;
    [[nodiscard]] bool GetString(const OptionRow& row, PString& out) const {
        return GetString(static_cast<uint32_t>(row.group), row.key, out);
    }
    // False also for a text that is no number.
    [[nodiscard]] bool GetUInt(uint32_t group, uint32_t key, uint32_t& out) const;
    [[nodiscard]] bool GetUInt(const OptionRow& row, uint32_t& out) const {
        return GetUInt(static_cast<uint32_t>(row.group), row.key, out);
    }

    // At once. False when the row has no name there, or the file cannot be written.
    [[nodiscard]] bool SaveUInt(const OptionRow& row, uint32_t value) const;

    bool FindOverride(uint32_t group, uint32_t key, PString& out) const {
        return overrides.Lookup(Place(group, key), out);
    }
    void SetOverride(uint32_t group, uint32_t key, const PString& text) { overrides.Set(Place(group, key), text); }
    void SetOverrideBool(uint32_t group, uint32_t key, bool flag) { SetOverride(group, key, flag ? "1" : "0"); }
    void SetOverrideBool(const OptionRow& row, bool flag) {
        SetOverrideBool(static_cast<uint32_t>(row.group), row.key, flag);
    }
    void SetOverrideUInt(uint32_t group, uint32_t key, uint32_t value);

private:
    static uint64_t Place(uint32_t group, uint32_t key) { return uint64_t{group} << 32 | key; }
    bool ReadFromFile(uint32_t group, uint32_t key, PString& out) const;

    static inline std::unique_ptr<PreferencesFile> instance;

    PString filePath;
    HashTable64<PString> overrides{32};
};
