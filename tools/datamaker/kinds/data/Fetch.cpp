// Loads objects as the client does: in the background, through their classes, with all that they need. What they need
// is listed behind them, with a question mark where no file has it.

#include <cstdio>
#include <mutex>

#include "client/data/Database.h"
#include "client/data/file/DatFile.h"
#include "platform/Thread.h"
#include "tools/datamaker/Command.h"

namespace {

// An object comes from the first file that has it.
class OpenFiles : public Database, private RequestCallback {
public:
    // The caches stand before the loader starts, so that it finds them from its first request on.
    OpenFiles() {
        CreateTypeCaches();
        StartLoader();
    }
    // Called here and not left to the base, whose destructor runs when the files and the lock are
    // already gone.
    ~OpenFiles() override { Close(); }

    // The order of the calls is the order of the search. The list grows without the lock, so all
    // files have to be opened before the first Fetch. A file that fails stays in the list, and the
    // caller has to give up then.
    bool Open(const std::string& path) {
        DatFileOpenDesc desc;
        desc.name = path.c_str();
        desc.flags = DatReadOnly;
        files.push_back(std::make_unique<DatFile>());
        return files.back()->Open(desc);
    }
    // Needs at least one file; those behind the first only help out with what it lacks.
    std::vector<uint32_t> Ids() const { return files.front()->GetFileIds(); }

    // Tells how it went and what the object needs. False when it or some of that cannot be had.
    bool Fetch(const QualifiedDataID& id) {
        // Set before the request, or an answer that comes at once would be overwritten and the
        // loop would wait forever.
        status = RequestStatus::Pending;
        const uint32_t handle = Request(request_kind::Ordinary, id, this);
        // The answer arrives through OnComplete, which ends the loop.
        while (status == RequestStatus::Pending) {
            Service();
            platform::YieldThread();
        }
        const RefHandle<DataObject> object = Get(request_kind::Ordinary, id);
        // An object may be there while something that it needs is not, so its presence alone does
        // not count as success.
        const bool isWhole = object && object->IsReady() && status == RequestStatus::Loaded;
        std::printf("%08x %-24s %s", id.id, GetDataIDName(id.id).Text(),
                    isWhole                 ? "loaded"
                    : object                ? "incomplete"
                    : GetTypeCache(id.type) ? "missing or bad"
                                            : "of a type without a class");
        // Also asked of an incomplete object, as its list then shows by the question marks what no
        // file has.
        QualifiedDataIDSet needs;
        if (object) object->CollectDependencies(request_kind::Ordinary, needs);
        for (const QualifiedDataID& each : needs) {
            const PString name = GetDataIDName(each.id);
            std::printf(" %s%s", name.IsEmpty() ? platform::Format("%08x", each.id).c_str() : name.Text(),
                        Exists(each) ? "" : "?");
        }
        std::printf("\n");
        CancelHandle(handle);
        return isWhole;
    }

protected:
    bool HasInFile(const QualifiedDataID& id) override { return FileWith(id.id); }
    bool ReadFromFile(const QualifiedDataID& id, DatFileBuffer& out) override {
        // Held from the search to the end of the reading. FileWith takes the lock once more, which
        // is why it is recursive.
        const std::lock_guard guard(lock);
        DatFile* const file = FileWith(id.id);
        return file && file->ReadFile(id.id, out);
    }
    // Nothing is written back: saving and removing are both refused.
    bool WriteToFile(const QualifiedDataID&, uint64_t, std::span<const uint8_t>) override { return false; }
    bool RemoveFromFile(const QualifiedDataID&) override { return false; }

private:
    void OnComplete(uint32_t, RequestStatus result, uint32_t) override { status = result; }

    DatFile* FileWith(DataID id) {
        const std::lock_guard guard(lock);
        for (const auto& file : files) {
            if (file->FindFile(id)) return file.get();
        }
        return nullptr;
    }

    std::recursive_mutex lock;  // the loader reads too
    std::vector<std::unique_ptr<DatFile>> files;
    RequestStatus status = RequestStatus::Pending;
};

// The first argument names the object and the others are files. If one of them cannot be opened,
// nothing is loaded.
bool Fetch(const Arguments& arguments) {
    OpenFiles database;
    for (size_t i = 1; i < arguments.size(); i++) {
        if (database.Open(arguments[i])) continue;
        std::fprintf(stderr, "%s: this is no data file, or another program is writing it\n", arguments[i].c_str());
        return false;
    }
    // Names are looked up by way of the first file alone.
    const ObjectNames names(arguments[1]);
    std::vector<uint32_t> ids{names.Find(arguments[0])};
    if (arguments[0] == "all") ids = database.Ids();
    bool isWhole = true;
    for (const uint32_t id : ids) {
        // The history entry is passed over. The call stands on the right of &=, which does not cut
        // short, so a failure does not keep the remaining objects from being loaded and listed.
        if (id != DatFile::HistoryId) isWhole &= database.Fetch(QualifiedDataID(id));
    }
    return isWhole;
}

const Command fetch("fetch", "OBJECT FILE...", "loads an object, or \"all\" of the first FILE, with what they need", 2,
                    Fetch);

}  // namespace
