#pragma once

// The program that a machine runs: a library, and its code in linked form.

#include <cstdint>
#include <memory>
#include <vector>

#include "client/script/OrnDebugInfo.h"
#include "client/script/OrnLibraryLoader.h"
#include "client/script/OrnLinkedCode.h"
#include "core/HashTable.h"

class OrnInterpreter;

class OrnProgram {
public:
    // The stored instances of classes have the data ids of one range.
    static constexpr uint32_t FirstClassDataId = 0x70000000;
    static uint32_t DataIdOfClass(int32_t classIndex) {
        return FirstClassDataId | (static_cast<uint32_t>(classIndex) & 0xFFFF);
    }
    // -1 for other ids.
    static int32_t ClassOfDataId(uint32_t dataId) {
        return dataId >> 24 == FirstClassDataId >> 24 ? static_cast<int32_t>(dataId & 0xFFFFFF) : -1;
    }

    // Without a data id the library is the file that the environment variable WLIBPATH names.
    explicit OrnProgram(uint32_t libraryDataId = 0) : dataId(libraryDataId) {}

    // A program is loaded once; more calls change nothing and succeed.
    [[nodiscard]] bool Load(OrnInterpreter& machine);
    [[nodiscard]] bool LoadFile(OrnInterpreter& machine, const PString& path);
    // Links a library that is in memory.
    [[nodiscard]] bool Adopt(OrnInterpreter& machine, std::shared_ptr<const OrnLibraryLoader> library);
    // No context may run any more.
    void Unload();

    const OrnLinkedCode& Code() const { return code; }
    const OrnDebugInfo& DebugInfo() const { return debugInfo; }
    void SetBreaks(std::span<const uint32_t> places) { code.SetBreaks(places); }
    const OrnLibraryLoader* Library() const { return library.get(); }

    // False when there is no such class.
    bool InstanceSlots(int32_t classIndex, uint32_t& slots) const {
        const OrnLinkedCode::Class* const found = code.FindClass(classIndex);
        if (found) slots = found->instanceSlots;
        return found != nullptr;
    }
    // -1 when there is none.
    int32_t ClassIndexByName(const PString& name) const;
    // Empty when there is no such class.
    PString ClassName(int32_t classIndex) const;
    bool IsA(int32_t classIndex, int32_t base) const { return library && library->IsA(classIndex, base); }

    // " in Function (file, line 3)", as much of it as is known.
    PString PlaceText(const uint32_t* instruction) const;

private:
    void CheckVersions(OrnInterpreter& machine) const;

    const uint32_t dataId;
    std::shared_ptr<const OrnLibraryLoader> library;
    OrnLinkedCode code;
    OrnDebugInfo debugInfo;
    HashTable<PString, int32_t> classIndices{4096};
    HashTable<uint32_t, PString> classNames{2048};
};
