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
// and only when all sources were in order: a file is replaced as a whole, and only when something in it has changed.
//
// Results can be kept for the next time (KeptResults.h). So whatever a source asks of the maker passes through Ask,
// which writes down question and answer. What it would know in other ways is kept from it: no object stays in memory
// from one source to the next.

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
#include "tools/datamaker/CodeVersions.h"
#include "tools/datamaker/KeptResults.h"
#include "tools/datamaker/SourceKind.h"
#include "tools/datamaker/SourceNames.h"

class DataIDNameDirectory;

class DataMaker : private Database, private DataNames {
public:
    DataMaker() : Database(false) { DataNames::Install(this); }

    // Whether it lists at its end what sources name and nobody has made yet.
    bool tellsPlanned = false;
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
        const bool isThere = work->folder.records.contains(id);
        const size_t questions = work->asked.size();
        if (!isThere && !Store(id, *make())) return 0;
        if (isThere) work->stored.push_back(id);
        work->folder.records.at(id).isShared = true;
        if (work->asked.size() != questions) MakeAgainNextTime();  // others that need it would not ask the same
        return id;
    }

    // The id of another source, of any data file, or of its part. 0, after telling it, when there is none.
    uint32_t IdOf(std::string_view name);
    // The same for what may still have to be made: it has its id already, by its ending. All that is missing is told
    // once, at the end, and spoils nothing.
    uint32_t PlannedIdOf(std::string_view name);
    // The document of another source, when several are made from one text.
    [[nodiscard]] bool ReadDocument(std::string_view name, PFileNode& out);
    // Or another source as it is written.
    [[nodiscard]] bool ReadText(std::string_view name, std::string& out);
    // "with [ bar.elements ]": what stands there belongs to this block of the document, too.
    void AddShared(PFileNode& document, std::string_view block);
    // "like [ walk.anm ]": what a document does not tell is as it is there.
    [[nodiscard]] bool AddLikeness(PFileNode& document);
    // What several sources need and nobody stores, such as the plan of a land: `make` is asked for it once, and answers
    // a std::shared_ptr<const T>, null after telling why.
    template <class T, class Make>
    std::shared_ptr<const T> WorkOut(const std::string& name, Make make) {
        const auto known = workedOut.find(name);
        if (known != workedOut.end()) {
            work->asked.insert(work->asked.end(), known->second.asked.begin(), known->second.asked.end());
            return std::any_cast<std::shared_ptr<const T>>(known->second.value);
        }
        ForgetObjects();
        const auto questions = static_cast<std::ptrdiff_t>(work->asked.size());
        const uint32_t reports = toldReports;
        std::shared_ptr<const T> value = make();
        if (toldReports != reports) MakeAgainNextTime();
        workedOut[name] = {value, {work->asked.begin() + questions, work->asked.end()}};
        return value;
    }
    // The source has read what the maker does not know of. Its result is not kept; nor is one with something to tell.
    void MakeAgainNextTime() { work->asked.emplace_back(); }
    // Something that the same source has to have in every language. What one lacks is told, and spoils nothing.
    void ExpectInAllLanguages(std::string_view what);

    // From now on, what sources give is kept in a folder, and what has been kept there is used.
    void KeepResults(const std::string& folder, const CodeVersions& versions);
    // Makes a file in `target` from every folder in `sources`. In `more` other programs have laid sources, which join
    // those of the folders with the same names. False when one of them could not be made.
    [[nodiscard]] bool MakeAll(const std::string& sources, const std::string& target,
                               std::span<const std::string> more = {});

private:
    friend bool TellReports(const PFileNode& document);

    struct Record {
        std::vector<uint8_t> bytes;
        uint64_t fingerprint;
        const Source* source;
        bool isShared = false;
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
        std::vector<Question> asked = {};
        std::vector<uint32_t> stored = {};
    };
    struct WorkedOut {
        std::any value;
        std::vector<Question> asked;
    };

    bool FindFolders(const std::string& path);
    bool FindSources(const std::string& path, Folder& folder);
    bool AddSource(const std::string& path, const std::string& fileName, Folder& folder);
    const Source* FindSource(std::string_view name) const;
    bool ReadSettings(Folder& folder);
    // Makes it, or takes what was kept of it.
    void MakeSource(Folder& folder, Source& source);
    void MakeNow(Folder& folder, Source& source, const SourceKind* kind);
    void MakeSideBySide();

    // The answer to a question, 0 for none, without telling that it is missing.
    uint64_t Answer(const Question& question);
    uint64_t Ask(Question question);
    void Note(Question question, uint64_t answer) const;
    bool IsOwnObject(const Question& question) const;
    uint32_t FindId(std::string_view name);
    uint32_t FindPlannedId(std::string_view name);
    void ForgetObjects();
    // A source that needs itself, by way of others, has found an unfinished one: nobody could repeat that.
    void NoteRing(const Source& source);

    // What a kept result must have been made with: the kind's code, and what holds for the whole file. 0 for what is
    // not kept.
    uint64_t CodeFor(const Folder& folder, const SourceKind* kind) const;
    bool ReadKept(const Folder& folder, const Source& source, const SourceKind* kind, KeptResult& out);
    bool HaveTextsChanged(Folder& folder, Source& source, const KeptResult& result);
    bool TakeKept(Folder& folder, Source& source, KeptResult& result);
    void Keep(const Work& made, const SourceKind* kind);

    bool IsFor(uint32_t id, uint32_t type);
    void TellMissingTexts() const;
    // The game knows the names by an object in the file with the root map, and by a file of their own.
    bool Finish(Folder& folder, const std::string& target);
    bool StoreNames(Folder& folder, DataIDNameDirectory& directory);
    bool IsWritten(const Folder& folder, const std::string& target) const;
    bool WriteFile(const Folder& folder, const std::string& target) const;
    // With the one at hand first: of several languages, each has its own sources and objects.
    std::vector<Folder*> FoldersInOrder();
    const Record* FindRecord(uint32_t id);

    // The records that were made, and those that can be.
    bool HasInFile(const QualifiedDataID& id) override { return Ask({Question::Kind::Object, id.id}) != 0; }
    bool ReadFromFile(const QualifiedDataID& id, DatFileBuffer& out) override;
    bool WriteToFile(const QualifiedDataID&, uint64_t, std::span<const uint8_t>) override { return false; }
    bool RemoveFromFile(const QualifiedDataID&) override { return false; }

    PString NameOf(DataID id, uint32_t) const override;
    DataID Find(const PString& name, uint32_t) const override;
    PString PathOf(const PString& name) const override;

    std::deque<Folder> folders;
    SourceNames names;
    std::set<std::string, std::less<>> planned;
    std::map<std::string, WorkedOut> workedOut;
    Work* work = nullptr;
    static inline uint32_t toldReports = 0;
    bool hasObjects = false;  // that were read since ForgetObjects
    // An object is being read, perhaps for another that is just made ready. A source that is made meanwhile gets
    // nothing where it leads back to that one, and nobody could repeat it.
    bool isReading = false;

    KeptResults kept;
    CodeVersions versions;
    DataID rootMap = 0;
    std::set<const Source*> compared;  // their questions are being asked again
};

// Prints what was reported at the document's nodes. False when there were errors among that.
bool TellReports(const PFileNode& document);

// The sources of one type of data objects: text documents, from each of which one object is filled. They end as the
// type says.
template <class Record>
struct RecordKind : SourceKind {
    using Fill = bool (*)(DataMaker& maker, PFileNode& document, Record& record);

    explicit RecordKind(Fill fill, Results results = Results::MadeAnew,
                        std::source_location place = std::source_location::current())
        : SourceKind(
              {GetDataTypeInfo(Record::Type).OwnExtension()},
              [fill](DataMaker& maker, const Source&) {
                  PFileNode* const document = maker.Document();
                  Record record;
                  return document && fill(maker, *document, record) && maker.Store(record);
              },
              results, place) {}
};
