#pragma once

// The names of data objects as a text document, "READONLY_DIDName.dat" among the client's data files:
//
//     PACK_VERSION_STAMP [ 7 1 ]
//     ID_VERSION_STAMP [ "1b4e28ba-2fa1-41d2-883f-b9a761bde3fb : 12" ]
//     ENUM_MAPPER                                  # a type, with its number and the ids of its names
//     [
//       DB_TYPE [ 0x40000028 ]
//       DID_LIST [ actions.emp [ 0x23000001 ] ]
//     ]
//
// The game reads it. A developer's tool may add names: then the file is closed to all other programs until it is saved,
// so that no name is lost and no id given twice. Each new id stands at once in "DIDName_WriteLog.txt".

#include "client/data/names/DIDNameTable.h"
#include "core/Uuid.h"
#include "core/document/PFileParser.h"

class DIDNameFile {
public:
    // Fills the table and takes its names from there.
    explicit DIDNameFile(DIDNameTable& table) : names(table) {}

    // False when it is missing or something in it makes no sense; the names that do are there.
    [[nodiscard]] bool Read(const PString& path);
    // For changes. A missing file is made, and one that is not wholly understood is left alone.
    [[nodiscard]] bool Open(const PString& path);
    bool IsOpen() const { return isOpen; }

    // The id of a name, a new one when it has none; 0 when the name is not of this type or the type has no more ids.
    // `comment` says for the log who wanted it and when.
    DataID AssignDataID(const PString& name, uint32_t type, const PString& comment);

    // New names go into the file that is open, which is closed. False when they could not be written.
    [[nodiscard]] bool SaveIfDirty();
    [[nodiscard]] bool WriteFile(const PString& path) const;

    Uuid version;  // of the ids

private:
    bool Load(PFileNode& document);
    bool LoadType(PFileNode& node);
    std::string Text() const;

    DIDNameTable& names;
    PFileParser parser;  // keeps the file open
    int32_t packStamp = -1;
    bool isOpen = false;
    bool isDirty = false;
};
