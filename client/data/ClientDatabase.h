#pragma once

// The client's resource database: the records lie in up to four data files.
//
//   main        "vantor.dat"; an object that "highres.dat" has too comes from there
//   local       "local_" and the name of the language
//   cell        "cell_" and a number; made when it is missing, for the server fills it
//
// Which file serves an object is told by its type. The loader thread and the main thread use the same files; before one
// is replaced the loader finishes what it was given. The log tells why a file did not open.

#include "client/data/DataDownload.h"
#include "client/data/Database.h"
#include "client/data/LockedDatFile.h"

class ClientDatabase : public Database {
public:
    enum class Slot : uint8_t { Main, Local, Cell, HighResolution };

    ~ClientDatabase() override;

    // False when the main file is missing or bad.
    [[nodiscard]] bool OpenDatFiles(const PString& mainName, bool readOnly);
    // Shows the user what is missing.
    [[nodiscard]] bool OpenLocalDat(uint32_t language);
    // Nothing happens when it is the one that is open.
    [[nodiscard]] bool OpenCellDat(uint32_t number) override;

    uint32_t GetLocalLanguage() const { return language; }
    uint32_t GetCellFileNumber() const { return cellNumber; }
    bool HasHighResolution() const override { return InSlot(Slot::HighResolution); }
    // By type and id of its set of data; null when it is not open.
    LockedDatFile* FindFile(uint64_t fileSetId) const;
    std::vector<LockedDatFile*> OpenFiles() const;

    // What the game's server changes in the files, and adds to them.
    DataDownload& Download() { return download; }
    void Service(bool playerOnlyWaits = false) override;
    // The connection has ended: nobody waits for anything.
    void Reset();

protected:
    bool HasInFile(const QualifiedDataID& id) override;
    bool ReadFromFile(const QualifiedDataID& id, DatFileBuffer& out) override;
    bool WriteToFile(const QualifiedDataID& id, uint64_t fileSetId, std::span<const uint8_t> bytes) override;
    bool RemoveFromFile(const QualifiedDataID& id) override;
    bool RequestFromServer(const QualifiedDataID& id) override { return download.Request(id); }

private:
    using Files = std::array<std::unique_ptr<LockedDatFile>, 4>;

    LockedDatFile* InSlot(Slot slot) const { return files[static_cast<size_t>(slot)].get(); }
    LockedDatFile* FileFor(const QualifiedDataID& id) const;
    // With everything that was in the slot before gone; false leaves it empty.
    bool Open(Slot slot, DatFileOpenDesc desc);

    Files files;
    bool isReadOnly = true;
    uint32_t language = 0;
    uint32_t cellNumber = 0;
    DataDownload download{*this};
};
