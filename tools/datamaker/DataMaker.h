#pragma once

// Makes data files from folders of sources. What the kinds of sources use stands first.
//
// Sources have ids by their names (SourceNames.h).
//
// A folder may hold a document "datafile.txt" that says what is to stand in the file's header:
//
//     type [ 1 ]  id [ 0 ]  version [ 3 ]     # by which the client knows the file
//     block_size [ 1024 ]
//     owner [ root.imp ]                      # the source whose id the header carries
//     with [ local_English/ui ]               # sources that are in this file, too
//
// A source is made when its turn comes, or earlier when another needs it. While it is made, GetDataObject and all that
// leans on it answer with the objects of these very sources, as in the running game. The files are written at the end,
// and only when all sources were in order: a file is replaced as a whole.

#include <any>
#include <deque>
#include <map>
#include <set>
#include <span>
#include <vector>

#include "client/data/DataNames.h"
#include "client/data/Database.h"
#include "client/data/file/DatFile.h"
#include "core/document/PFileParser.h"
#include "tools/datamaker/SourceKind.h"
#include "tools/datamaker/SourceNames.h"

class DataMaker : private Database, private DataNames {
public:
    DataMaker() : Database(false) { DataNames::Install(this); }
    ~DataMaker() override {
        DataNames::Install(nullptr);
        Close();
    }

    // The source as a text document; null when it is none, which is told. So is what a kind reports at its nodes, and
    // errors among that spoil the file too.
    PFileNode* Document();
    // Tells what is wrong with the source, which spoils the file. Answers false.
    bool Fail(const std::string& message);

    // The source's own object, under the source's id.
    bool Store(DataObject& record);
    // Any object. All stores give the record its id; they fail, and tell why, when the id or the data file is not for
    // its type, when the id is taken, and when what was packed cannot be read again.
    bool Store(uint32_t id, DataObject& record);
    bool StoreBytes(uint32_t id, std::span<const uint8_t> bytes);
    // One of many objects of the source, which others may name as "oak.tree/bark". The id, or 0.
    uint32_t StorePart(std::string_view name, DataObject& record);

    // What several sources of a data file need, by a name of its own: `make` is asked for it once. The id, or 0.
    template <class Make>
    uint32_t StoreShared(const std::string& name, uint32_t type, Make make) {
        const uint32_t id = names.Use(name, type);
        return work->folder.records.contains(id) || Store(id, *make()) ? id : 0;
    }

    // The id of another source, of any data file, or of its part. 0, after telling it, when there is none.
    uint32_t IdOf(std::string_view name);
    // The same for what may still have to be made: it has its id already, by its ending. All that is missing is told once,
    // at the end, and spoils nothing.
    uint32_t PlannedIdOf(std::string_view name);
    // The document of another source, when several are made from one text.
    [[nodiscard]] bool ReadDocument(std::string_view name, PFileNode& out);
    // Or another source as it is written.
    [[nodiscard]] bool ReadText(std::string_view name, std::string& out);
    // "like [ walk.anm ]": what a document does not tell is as it is there.
    [[nodiscard]] bool AddLikeness(PFileNode& document);
    // What kinds of sources keep for one another while the files are made, by a name of theirs.
    std::any& Kept(const std::string& name) { return kept[name]; }
    // Something that the same source has to have in every language. What one lacks is told, and spoils nothing.
    void ExpectInAllLanguages(std::string_view what);

    // Makes a file in `target` from every folder in `sources`. In `more` other programs have laid sources, which join
    // those of the folders with the same names. False when one of them could not be made.
    [[nodiscard]] bool MakeAll(const std::string& sources, const std::string& target,
                               std::span<const std::string> more = {});

private:
    struct Record {
        std::vector<uint8_t> bytes;
        const Source* source;
    };
    struct Folder {
        std::string name;
        std::string path;
        std::deque<Source> sources;  // which others point to
        DatFileOpenDesc desc;
        uint32_t owner = 0;
        std::map<uint32_t, Record> records;
        std::set<const Source*> begun;
        bool hasFailed = false;
        std::map<std::string, std::set<std::string>> expected;  // by the sources' names
    };
    // A source that is being made.
    struct Work {
        Folder& folder;
        Source& source;
        Work* outer;  // which needs it
        PFileNode document = {};
        bool hasFailed = false;
    };

    bool FindFolders(const std::string& path);
    bool FindSources(const std::string& path, Folder& folder);
    bool AddSource(const std::string& path, const std::string& fileName, Folder& folder);
    const Source* FindSource(std::string_view name);
    bool ReadSettings(Folder& folder);
    bool MakeSource(Folder& folder, Source& source);
    bool IsFor(uint32_t id, uint32_t type);
    void TellMissingTexts() const;
    // The game knows the names by an object in the file with the root map, and by a file of their own.
    bool StoreNames(Folder& folder, const std::string& target);
    bool WriteFile(const Folder& folder, const std::string& target) const;
    // With the one at hand first: of several languages, each has its own sources and objects.
    std::vector<Folder*> FoldersInOrder();
    const Record* FindRecord(uint32_t id);

    // The records that were made, and those that can be.
    bool HasInFile(const QualifiedDataID& id) override { return FindRecord(id.id); }
    bool ReadFromFile(const QualifiedDataID& id, DatFileBuffer& out) override;
    bool WriteToFile(const QualifiedDataID&, uint64_t, std::span<const uint8_t>) override { return false; }
    bool RemoveFromFile(const QualifiedDataID&) override { return false; }

    PString NameOf(DataID id, uint32_t) const override { return PString(names.NameOf(id)); }
    DataID Find(const PString& name, uint32_t) const override { return names.Find(name.AsView()); }
    PString PathOf(const PString& name) const override;

    std::deque<Folder> folders;
    SourceNames names;
    std::set<std::string, std::less<>> planned;
    std::map<std::string, std::any> kept;
    Work* work = nullptr;
};

// Prints what was reported at the document's nodes. False when there were errors among that.
bool TellReports(const PFileNode& document);

// The sources of one type of data objects: text documents, from each of which one object is filled. They end as the
// type says.
template <class Record>
struct RecordKind : SourceKind {
    using Fill = bool (*)(DataMaker& maker, PFileNode& document, Record& record);

    explicit RecordKind(Fill fill)
        : SourceKind({GetDataTypeInfo(Record::Type).OwnExtension()}, [fill](DataMaker& maker, const Source&) {
              PFileNode* const document = maker.Document();
              Record record;
              return document && fill(maker, *document, record) && maker.Store(record);
          }) {}
};
