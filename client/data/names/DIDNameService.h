#pragma once

// The names of data objects for the whole program: whoever asks through DataNames.h is answered here while this object
// lives.
//
// The game has the names of its name file; nothing is looked for on the disk and nothing made. A developer's tool may
// ask for more: where the source file of a name lies, and ids for new names.

#include <memory>

#include "client/data/DataNames.h"
#include "client/data/names/DIDNameFile.h"
#include "client/data/names/DIDSourceNameTable.h"

class DIDNameService final : public DataNames {
public:
    static constexpr const char* FileName = "READONLY_DIDName.dat";

    DIDNameService() { Install(this); }
    ~DIDNameService() override;

    // The names of the file; false when it is missing or bad.
    [[nodiscard]] bool Read(const PString& path) { return file.Read(path); }
    // Whether types are called in the file as in the data. The log tells those that are not.
    bool Verify() const;

    // For tools, after SetDataRootFolders. What is found is kept between runs where the build settings name a folder.
    void FindSourceFiles();
    // For tools: holds the file, to which AssignDataID adds, while this object lives.
    [[nodiscard]] bool OpenForChanges(const PString& path) { return file.Open(path); }
    // The id of a name, a new one when it has none. Where source files are known, the name must have one. 0 when there
    // can be none.
    DataID AssignDataID(PString name);

    PString NameOf(DataID id, uint32_t type) const override { return names.GetName(id, type); }
    DataID Find(const PString& name, uint32_t type) const override;
    PString PathOf(const PString& name) const override { return files ? files->GetPathByName(name) : PString(); }

private:
    DIDNameTable names;
    DIDNameFile file{names};
    std::unique_ptr<DIDSourceNameTable> files;
    bool hasNewIds = false;
};

// What the data call a type of data objects.
PString NameOfDataType(uint32_t type);
