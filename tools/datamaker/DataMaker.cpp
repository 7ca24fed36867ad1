/*
 * Turns folders of source texts into data files. The names of the sources are gathered first; then
 * each source is made by its kind, which stores records and asks for the names, texts and objects
 * of others. An answer may need another source to be made on the spot, so making nests: `work` is
 * the innermost source, and `outer` leads back. Questions are noted with their answers, and a kept
 * result is taken again only while its code and these answers are the same. Files are written
 * last, if nothing failed and they differ from what is there.
 */
#include "tools/datamaker/DataMaker.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <ranges>

#include "client/data/DataObjectCache.h"
#include "client/data/file/DatFileLayout.h"
#include "client/data/names/DIDNameService.h"
#include "client/data/names/DataIDNameDirectory.h"
#include "platform/Copies.h"
#include "platform/Fingerprint.h"
#include "platform/Text.h"

namespace {

constexpr const char* Settings = "datafile.txt";

// "23000001-actions.emp" is "actions.emp" with an id that was chosen by hand; 0 for other names.
uint32_t TakeChosenId(std::string& name) {
    constexpr size_t Digits = 8;
    // The first character that is no hexadecimal digit has to be the ninth. A name of digits alone
    // gives npos here, so `name[Digits]` is read only when it exists. For "23000001-actions.emp"
    // the number ends at the dash, and nine characters are erased.
    if (name.find_first_not_of("0123456789abcdefABCDEF") != Digits || name[Digits] != '-') return 0;
    const auto id = static_cast<uint32_t>(std::stoul(name, nullptr, 16));
    name.erase(0, Digits + 1);
    return id;
}

// Answers false.
bool Tell(const std::string& path, const std::string& message) {
    std::fprintf(stderr, "%s: %s\n", path.c_str(), message.c_str());
    return false;
}

std::vector<uint8_t> Packed(const DataObject& record) {
    std::vector<uint8_t> bytes(record.GetPackSize());
    record.Pack(bytes);
    return bytes;
}

// By the header's number of a set of data; None holds anything.
DataFileKind KindOf(const DatFileOpenDesc& desc) {
    // The place in the array is the number in the header: 1 is Main, 2 Cell and 3 Local. A larger
    // number counts as None, which IsFor lets take objects of any file.
    constexpr DataFileKind kinds[] = {DataFileKind::None, DataFileKind::Main, DataFileKind::Cell, DataFileKind::Local};
    return desc.dataSetType < std::size(kinds) ? kinds[desc.dataSetType] : DataFileKind::None;
}

uint64_t FingerprintOf(std::string_view bytes) {
    return platform::Fingerprint().Add(bytes).Value();
}
uint64_t FingerprintOf(std::span<const uint8_t> bytes) {
    return FingerprintOf({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

// What the game calls an object. Its names end as the type does: "oak.tree/bark" is "oak-bark.dds" there.
PString GameName(const std::string& name, uint32_t type) {
    if (TypeOfExtension(name.c_str()) == type) return PString(name);
    const size_t slash = name.find('/');
    // In "oak.tree/bark" the dot is at 3 and the slash at 8, so the parts are "oak" and "-bark". A
    // type without an ending of its own keeps the one in the name, here the five characters
    // ".tree", which would give "oak-bark.tree".
    const size_t dot = std::min(name.find('.'), name.size());
    const std::string part = slash == name.npos ? "" : "-" + name.substr(slash + 1);
    std::string ending(GetDataTypeInfo(type).OwnExtension());
    if (ending.empty()) ending = name.substr(dot, slash == name.npos ? slash : slash - dot);
    return PString(name.substr(0, dot) + part + ending);
}

}  // namespace

// Warnings are told but do not make the answer false; only errors do. Each message raises
// `toldReports`, by which MakeNow sees whether a source was made without any.
bool TellReports(const PFileNode& document) {
    const PFileDiagnostics* const diagnostics = document.Diagnostics();
    if (!diagnostics) return true;
    for (const PString& message : diagnostics->messages) {
        std::fprintf(stderr, "%s\n", message.Text());
        DataMaker::toldReports++;
    }
    return diagnostics->errors == 0;
}

// --- for kinds of sources ---

PFileNode* DataMaker::Document() {
    // The document belongs to the current work, so the pointer holds only until that source is
    // done. Its reports are told afterwards, by MakeNow or ReadSettings, and a kind need not do so
    // itself.
    PFileParser parser;
    return parser.ParseFile(work->document, work->source.path.c_str()) ? &work->document : nullptr;
}

// Marks the source that is being made, so there must be one. The answer is false in any case,
// which lets callers return it at once.
bool DataMaker::Fail(const std::string& message) {
    work->hasFailed = true;
    return Tell(work->source.path, message);
}

bool DataMaker::Store(DataObject& record) {
    uint32_t& id = work->source.id;
    // A source whose ending tells no type has no id until now, when the record shows the type. The
    // reference writes the new id back into the source, where FindRecord looks for it.
    if (!id) id = names.Use(work->source.name, record.GetType());
    return Store(id, record);
}

bool DataMaker::Store(uint32_t id, DataObject& record) {
    const DataTypeInfo& type = GetDataTypeInfo(record.GetType());
    if (!IsFor(id, type.type)) return false;
    record.SetID(id);
    std::vector<uint8_t> bytes = Packed(record);

    const DataClass::Create create = DataClass::Find(type.type);
    // The bytes are read back into a new object of the same class before they are stored. This way
    // a record that its own class cannot read stops the making here, and not the program that
    // loads the file.
    const auto copy = RefHandle<DataObject>::Adopt(create ? create() : nullptr);
    if (!copy) return Fail(platform::Format("there is no class for objects of the type %s", type.name));
    if (!copy->UnPack(bytes))
        return Fail(platform::Format("%08x was packed as a %s that nobody can read", id, type.name));
    // Not the same bytes: tables may pack their entries in another order.
    const uint32_t length = copy->GetPackSize();
    // The sizes still have to agree. If 40 bytes were packed and the object that was read from
    // them would take 36, something was lost on the way.
    if (length != bytes.size()) {
        return Fail(platform::Format("%08x takes %u bytes as a %s, and %u once it was read", id, bytes.size(),
                                     type.name, length));
    }
    return StoreBytes(id, bytes);
}

bool DataMaker::StoreBytes(uint32_t id, std::span<const uint8_t> bytes) {
    // An id alone does not tell which of the two ways of numbering it follows, so the file of the
    // current folder decides how its type is read.
    const bool isCell = KindOf(work->folder.desc) == DataFileKind::Cell;
    if (!IsFor(id, isCell ? TypeOfCellDataID(id) : TypeOfDataID(id))) return false;
    if (bytes.empty()) return Fail(platform::Format("there is nothing to store as %08x", id));
    // The first record under an id stays, and a second one fails and names the source of the
    // first. The fingerprint is taken here once, and serves as the answer when others ask for this
    // object.
    const auto [other, isNew] =
        work->folder.records.try_emplace(id, Record{{bytes.begin(), bytes.end()}, FingerprintOf(bytes), &work->source});
    work->stored.push_back(id);
    return isNew || Fail(platform::Format("%08x is stored already, by %s", id, other->second.source->path));
}

uint32_t DataMaker::StorePart(std::string_view name, DataObject& record) {
    // A part is named after its source, as in "oak.tree/bark". FindId relies on this when it cuts
    // the name at the slash to learn which source has to be made.
    const std::string fullName = platform::Format("%s/%s", work->source.name, std::string(name));
    const uint32_t id = names.Use(fullName, record.GetType());
    return Store(id, record) ? id : 0;
}

uint32_t DataMaker::IdOf(std::string_view name) {
    const auto id = static_cast<uint32_t>(Ask({.kind = Question::Kind::Id, .name = PString(name)}));
    if (!id) Fail(platform::Format("there is no \"%s\"", std::string(name)));
    return id;
}

uint32_t DataMaker::PlannedIdOf(std::string_view name) {
    // A part gets its id only when its source is made, so it cannot be planned and has to exist.
    // Other names can get an id before anybody has written their source.
    if (name.find('/') != name.npos) return IdOf(name);
    const auto id = static_cast<uint32_t>(Ask({.kind = Question::Kind::PlannedId, .name = PString(name)}));
    if (!id) Fail(platform::Format("there can be no \"%s\"", std::string(name)));
    return id;
}

// Of several languages, each has its own.
const Source* DataMaker::FindSource(std::string_view name) const {
    const auto findIn = [name](const Folder& folder) -> const Source* {
        const auto source = std::ranges::find(folder.sources, name, &Source::name);
        return source == folder.sources.end() ? nullptr : &*source;
    };
    // The current folder is searched first, so a text in one language finds its neighbours in the
    // same language before those of another.
    const Source* found = work ? findIn(work->folder) : nullptr;
    for (size_t i = 0; !found && i < folders.size(); i++)
        found = findIn(folders[i]);
    return found;
}

bool DataMaker::ReadText(std::string_view name, std::string& out) {
    // The answer is not needed here. Asking notes the fingerprint of the text, so that a kept
    // result falls when this text changes.
    Ask({.kind = Question::Kind::Text, .name = PString(name)});
    const Source* const source = FindSource(name);
    if (!source) return Fail(platform::Format("there is no \"%s\"", std::string(name)));
    return platform::ReadWholeFile(source->path, out) || Fail(source->name + " cannot be read");
}

bool DataMaker::ReadDocument(std::string_view name, PFileNode& out) {
    std::string text;
    if (!ReadText(name, text)) return false;
    // ReadText has just found the source, so FindSource cannot be null here. The parser reads the
    // file itself and takes the path, not the text.
    return PFileParser().ParseFile(out, FindSource(name)->path.c_str());
}

void DataMaker::AddShared(PFileNode& document, std::string_view block) {
    const PFileNode* const names = document.FindChild("with");
    PFileNode* const to = document.FindChild(block);
    if (!names || !to) return;
    for (const RefHandle<PFileNode>& name : names->Children()) {
        PFileNode other;
        // One that cannot be read is passed over, so that the remaining names are still tried.
        if (!ReadDocument(name->GetString().AsView(), other)) continue;
        for (const RefHandle<PFileNode>& node : other.Children())
            to->AddChild(node);
    }
}

bool DataMaker::AddLikeness(PFileNode& document) {
    constexpr int mostLevels = 8;
    const auto likeOf = [](const PFileNode& node) {
        const PFileNode* const like = node.FindChild("like");
        return like ? like->GetChildString(0) : PString();
    };
    PString name = likeOf(document);
    for (int level = 0; !name.IsEmpty(); level++) {
        PFileNode other;
        // Eight texts are read at most. This also ends a ring: if a is like b and b is like a, the
        // name never becomes empty, and the ninth round fails.
        if (level == mostLevels) return Fail("too many texts are like one another");
        if (!ReadDocument(name.AsView(), other)) return false;
        for (const RefHandle<PFileNode>& node : other.Children()) {
            // What is there already wins. As the nearest text is added first, its entries also go
            // before those of the texts that it is like in turn.
            if (!document.FindChild(node->GetString().AsView())) document.AddChild(node);
        }
        name = likeOf(other);
    }
    return true;
}

void DataMaker::ExpectInAllLanguages(std::string_view what) {
    // These words are not part of a kept result. TellMissingTexts would not know of them if the
    // source were not made again.
    work->folder.expected[work->source.name].emplace(what);
    MakeAgainNextTime();
}

// --- questions ---

uint64_t DataMaker::Answer(const Question& question) {
    // Each answer is one number, an id or a fingerprint, and 0 where there is nothing, so that a
    // later run can compare it without keeping the thing itself. Answering may make other sources,
    // through FindId and FindRecord. An empty name asks for the text of the current source.
    const std::string_view name = question.name.AsView();
    switch (question.kind) {
        case Question::Kind::Text: {
            const Source* const source = name.empty() ? &work->source : FindSource(name);
            std::string text;
            if (!source || !platform::ReadWholeFile(source->path, text)) return 0;
            if (text.find("!include") != text.npos) MakeAgainNextTime();  // nobody would ask for what it includes
            return FingerprintOf(text);
        }
        case Question::Kind::Id: return FindId(name);
        case Question::Kind::PlannedId: return FindPlannedId(name);
        case Question::Kind::Object: {
            const Record* const record = FindRecord(question.id);
            return record ? record->fingerprint : 0;
        }
        case Question::Kind::NameOfId: return FingerprintOf(names.NameOf(question.id));
        case Question::Kind::IdOfName: return names.Find(name);
        case Question::Kind::PathOfName: return FingerprintOf(PathOf(question.name).AsView());
        case Question::Kind::Unrepeatable: break;
    }
    return 0;
}

uint64_t DataMaker::Ask(Question question) {
    // The answer comes before the note: sources that are made for it move `work` and put it back,
    // so the question is noted for the source that asked.
    const uint64_t answer = Answer(question);
    Note(std::move(question), answer);
    return answer;
}

void DataMaker::Note(Question question, uint64_t answer) const {
    if (!work || IsOwnObject(question)) return;
    question.answer = answer;
    work->asked.push_back(std::move(question));
}

// What a source has stored itself says nothing new.
bool DataMaker::IsOwnObject(const Question& question) const {
    // Note calls this only when there is a current work. The owner matters as well as the id,
    // since another source of the same folder may hold the record, and that question has to be
    // kept.
    const auto record = work->folder.records.find(question.id);
    return question.kind == Question::Kind::Object && record != work->folder.records.end() &&
           record->second.source == &work->source;
}

uint32_t DataMaker::FindId(std::string_view name) {
    if (const uint32_t id = names.Find(name)) return id;
    // Parts, and objects whose type the ending does not tell, have no id before their source is made.
    const std::string owner(name.substr(0, name.find('/')));
    // For "oak.tree/bark" the source "oak.tree" is made, which names its parts as it stores them;
    // the second look then finds the id. Only the first folder that has the source is asked, the
    // current one before others.
    for (Folder* const folder : FoldersInOrder()) {
        const auto source = std::ranges::find(folder->sources, owner, &Source::name);
        if (source == folder->sources.end()) continue;
        MakeSource(*folder, *source);
        break;
    }
    return names.Find(name);
}

uint32_t DataMaker::FindPlannedId(std::string_view name) {
    if (const uint32_t id = names.Find(name)) return id;
    // Without an ending that tells the type no id can be drawn, and the answer is 0. A planned
    // name is remembered until MakeAll sees whether a record has come for it.
    const uint32_t type = TypeOfExtension(PString(name));
    const uint32_t id = type ? names.Use(std::string(name), type) : 0;
    if (id) planned.emplace(name);
    return id;
}

PString DataMaker::NameOf(DataID id, uint32_t) const {
    PString name(names.NameOf(id));
    Note({.kind = Question::Kind::NameOfId, .id = id}, FingerprintOf(name.AsView()));
    return name;
}

DataID DataMaker::Find(const PString& name, uint32_t) const {
    const DataID id = names.Find(name.AsView());
    Note({.kind = Question::Kind::IdOfName, .name = name}, id);
    return id;
}

// --- what there is ---

bool DataMaker::MakeAll(const std::string& sources, const std::string& target, std::span<const std::string> more) {
    if (!names.Open(sources + "/names.txt") || !FindFolders(sources)) return false;
    if (!std::ranges::all_of(more, [this](const std::string& each) { return FindFolders(each); })) return false;
    bool isGood = true;
    for (Folder& folder : folders) {
        // All settings are read before anything is made, since IsFor and CodeFor look at the kind
        // of file and at the root map. The &= lets each folder tell its own errors, even after one
        // has failed.
        isGood &= ReadSettings(folder);
        if (KindOf(folder.desc) == DataFileKind::Main && folder.owner) SetRootMapID(rootMap = folder.owner);
    }
    CreateTypeCaches();
    // Needs a place for kept results, for that is how the copies hand back what they made. The
    // loop below then goes over all sources once more and takes or makes what is left.
    if (kept.IsOpen()) MakeSideBySide();
    for (Folder& folder : folders) {
        for (Source& source : folder.sources)
            MakeSource(folder, source);
    }
    for (const Folder& folder : folders)
        isGood = isGood && !folder.hasFailed;
    // Nothing is written to the target after a failure. The ids are saved before the data files,
    // so no file is finished with ids that the names do not have.
    if (!isGood || !names.Save()) return false;
    kept.RemoveOthers();
    TellMissingTexts();
    // FindRecord answers null for a planned name that nobody has made; only these stay in the
    // list.
    std::erase_if(planned, [this](const std::string& name) { return FindRecord(names.Find(name)); });
    if (tellsPlanned && !planned.empty()) {
        std::string missing;
        for (const std::string& each : planned)
            missing += " " + each;
        Tell(sources, "still to be made:" + missing);
    }
    return std::ranges::all_of(folders, [&](Folder& folder) { return Finish(folder, target); });
}

// All names are known before the first source is read: they may name one another.
bool DataMaker::FindFolders(const std::string& sources) {
    std::vector<platform::FolderEntry> entries;
    if (!platform::ListFolder(sources, entries)) return Tell(sources, "cannot be read");
    bool isGood = true;
    for (const platform::FolderEntry& entry : entries) {
        if (!entry.isFolder) continue;
        const std::string path = sources + "/" + entry.name;
        // A folder of the same name in a further place adds its sources to the one that is known,
        // whose path and settings remain.
        const auto known = std::ranges::find(folders, entry.name, &Folder::name);
        isGood &= FindSources(path, known == folders.end() ? folders.emplace_back(entry.name, path) : *known);
    }
    return isGood;
}

bool DataMaker::FindSources(const std::string& place, Folder& folder) {
    std::vector<platform::FolderEntry> entries;
    if (!platform::ListFolder(place, entries)) return Tell(place, "cannot be read");
    bool isGood = true;
    for (const platform::FolderEntry& entry : entries) {
        const std::string entryPath = place + "/" + entry.name;
        if (entry.isFolder) {
            // Folders inside are only for order: their sources join the same list, under the bare
            // file name. The path with the settings is that of the outermost folder, so a file of
            // that name further down is a source.
            isGood &= FindSources(entryPath, folder);
        } else if (entryPath != folder.path + "/" + Settings) {
            isGood &= AddSource(entryPath, entry.name, folder);
        }
    }
    return isGood;
}

bool DataMaker::AddSource(const std::string& place, const std::string& fileName, Folder& folder) {
    Source source{place, fileName, 0};
    if (const uint32_t chosen = TakeChosenId(source.name)) {
        source.id = chosen;
        // There are two ways to fail: the id belongs to another name, which can be told, or this
        // name already has a different id, in which case the id has no holder.
        if (!names.UseAs(source.name, chosen)) {
            const std::string holder = names.NameOf(chosen);
            return Tell(place, holder.empty() ? "another source has the same name and another id"
                                              : platform::Format("%08x is the id of \"%s\"", chosen, holder));
        }
    } else {
        // An ending that tells no type leaves the id to be drawn in Store, once the record is
        // there.
        source.id = names.Use(source.name, TypeOfExtension(PString(source.name)));
    }
    folder.sources.push_back(std::move(source));
    return true;
}

bool DataMaker::ReadSettings(Folder& folder) {
    DatFileOpenDesc& desc = folder.desc;
    desc.name = (folder.name + ".dat").c_str();
    desc.flags = DatCreate | DatMayGrow | DatNameAtClose;
    desc.blockSize = 1024;
    Source settings{folder.path + "/" + Settings, Settings, 0};
    if (!platform::FileExists(settings.path)) return true;

    // Each setting is bound to its field by reference, so one line below can write any of them.
    // The values from above stay where the text says nothing.
    const struct {
        const char* name;
        uint32_t& value;
    } numbers[] = {{"type", desc.dataSetType},
                   {"id", desc.dataSetId},
                   {"version", reinterpret_cast<uint32_t&>(desc.dataVersion)},
                   {"block_size", desc.blockSize}};
    // The settings are read as if they were a source, because Document, Fail and IdOf need a
    // current work. It lies on the stack, so `work` has to be cleared before this method returns.
    Work reading{folder, settings, nullptr};
    work = &reading;
    const bool isDocument = Document();
    for (const RefHandle<PFileNode>& node : reading.document.Children()) {
        PFileNode* const value = node->GetSingleChild();
        const auto number = std::ranges::find_if(numbers, [&](const auto& each) { return node->ValueIs(each.name); });
        if (value && node->ValueIs("owner")) {
            folder.owner = IdOf(value->GetString().AsView());
        } else if (value && node->ValueIs("with")) {
            const std::string shared(value->GetString().AsView());
            // The sources of the neighbour become sources of this folder and are made for its
            // file, with a record of their own here.
            if (!FindSources(folder.path + "/../" + shared, folder)) Fail("it names a folder that is not there");
        } else if (!value || number == std::end(numbers) || !value->GetUInt(number->value)) {
            node->ReportError("\"%s\" is no setting of a data file", node->GetString());
        }
    }
    work = nullptr;
    // TellReports stands first so that its messages come out even when the text could not be
    // parsed.
    return TellReports(reading.document) && isDocument && !reading.hasFailed;
}

// --- making ---

void DataMaker::MakeSource(Folder& folder, Source& source) {
    // A source that was begun is either done or still being made further out. Neither is made
    // again; NoteRing tells them apart.
    if (folder.begun.contains(&source)) return NoteRing(source);
    const SourceKind* const kind = SourceKind::Find(source.name);
    KeptResult result;
    // One that is needed while its questions are asked again has to be made.
    const bool isKept = !compared.contains(&source) && ReadKept(folder, source, kind, result);
    if (!isKept || !TakeKept(folder, source, result)) MakeNow(folder, source, kind);
}

void DataMaker::MakeNow(Folder& folder, Source& source, const SourceKind* kind) {
    Work making{folder, source, work};
    // Marked before its kind starts, so a source that leads back to itself finds the mark and does
    // not run without end.
    folder.begun.insert(&source);
    ForgetObjects();
    const uint32_t reports = toldReports;
    work = &making;
    if (isReading) MakeAgainNextTime();
    // The name is left empty, which stands for the source's own text. It is the first question, so
    // a changed text is seen before the others are answered.
    Ask({.kind = Question::Kind::Text});
    const bool isMade = kind ? kind->make(*this, source) : Fail("nobody knows this kind of source");
    work = making.outer;
    ForgetObjects();
    const bool isGood = TellReports(making.document) && !making.hasFailed;
    if (isGood && !isMade) Tell(source.path, "nothing could be made of it");
    folder.hasFailed |= !isGood || !isMade;
    // A source that told anything, or made another tell something, is not kept, for the message
    // would be missing when the result is taken next time.
    if (isGood && isMade && toldReports == reports) Keep(making, kind);
}

// What one source has fetched would be there for the next one without a question.
void DataMaker::ForgetObjects() {
    // The flag is set when an object is fetched, so the many sources that fetch none do not pay
    // for a walk over all types.
    if (!std::exchange(hasObjects, false)) return;
    for (const DataTypeInfo& type : AllDataTypes()) {
        if (DataObjectCache* const cache = GetTypeCache(type.type)) cache->RemoveAll();
    }
}

void DataMaker::NoteRing(const Source& source) {
    // Walks outwards from the current source. If A asks for B and B for A, then B is current and A
    // is found one step out; both get a blank question, as what they saw depends on which was
    // begun first. A source that is done is not found, and nothing is noted.
    const Work* unfinished = work;
    while (unfinished && &unfinished->source != &source)
        unfinished = unfinished->outer;
    if (!unfinished || unfinished == work) return;
    for (Work* each = work; each; each = each == unfinished ? nullptr : each->outer)
        each->asked.emplace_back();
}

// --- keeping ---

void DataMaker::KeepResults(const std::string& folder, const CodeVersions& codeVersions) {
    // Has to come before MakeAll. Without a place and known versions CodeFor gives 0, and each
    // source is made anew.
    kept.Open(folder);
    versions = codeVersions;
}

// What takes long is made by copies of the maker, each of which leaves its result among those that are kept. What is
// quick is made before, so that all of them have it.
void DataMaker::MakeSideBySide() {
    struct Task {
        Folder& folder;
        Source& source;
    };
    std::vector<Task> slow, last, changed;
    for (Folder& folder : folders) {
        for (Source& source : folder.sources) {
            const SourceKind* const kind = SourceKind::Find(source.name);
            // A code other than 0 marks a kind whose results are kept. The rest are made here at
            // once, before the copies start.
            if (CodeFor(folder, kind)) {
                (kind->comesAfterOthers ? last : slow).push_back({folder, source});
            } else {
                MakeSource(folder, source);
            }
        }
    }
    // Those that come after others go to the end, so that they are begun when more of what they
    // need may be there.
    std::ranges::copy(last, std::back_inserter(slow));
    for (const Task& task : slow) {
        KeptResult result;
        const bool isKept = ReadKept(task.folder, task.source, SourceKind::Find(task.source.name), result);
        // Only texts are compared, as other questions could make sources here, one after another.
        // A result that looks unchanged may still fall later, in TakeKept.
        if (!isKept || HaveTextsChanged(task.folder, task.source, result)) changed.push_back(task);
    }
    // For one source a copy gains nothing, and MakeAll makes it anyway.
    if (changed.size() < 2) return;
    platform::WorkInCopies(changed.size(), [&](size_t i) { MakeSource(changed[i].folder, changed[i].source); });
}

uint64_t DataMaker::CodeFor(const Folder& folder, const SourceKind* kind) const {
    const uint64_t version = kind && kind->areResultsKept && kept.IsOpen() ? versions.Of(kind->codeFolder) : 0;
    if (!version) return 0;
    // Not only the code decides: a result made with another root map or for another kind of file
    // gets another number, and so is not taken.
    return platform::Fingerprint().Add(version).Add(rootMap).Add(folder.desc.dataSetType).Value();
}

bool DataMaker::ReadKept(const Folder& folder, const Source& source, const SourceKind* kind, KeptResult& out) {
    const uint64_t code = CodeFor(folder, kind);
    return code && kept.Read(folder.name + ":" + source.path, out) && out.code == code;
}

bool DataMaker::HaveTextsChanged(Folder& folder, Source& source, const KeptResult& result) {
    // An empty name in a question means the text of the current source, so the right one has to be
    // current while the answers are compared. Answer is used and not Ask, so that nothing is
    // noted.
    Work comparing{folder, source, work};
    work = &comparing;
    const bool areSame = std::ranges::all_of(result.questions, [this](const Question& each) {
        return each.kind != Question::Kind::Text || Answer(each) == each.answer;
    });
    work = comparing.outer;
    return !areSame;
}

// False when it no longer holds.
bool DataMaker::TakeKept(Folder& folder, Source& source, KeptResult& result) {
    Work taking{folder, source, work};
    work = &taking;
    compared.insert(&source);
    // Stops at the first answer that differs. Answering may make sources which need this one, and
    // then this one is made as well; from that moment the kept result is of no use.
    bool holds = std::ranges::all_of(result.questions, [&](const Question& each) {
        return Answer(each) == each.answer && !folder.begun.contains(&source);
    });
    compared.erase(&source);
    const bool isMadeMeanwhile = folder.begun.contains(&source);
    // The names must still lead to the same ids, or the stored records would refer to each other
    // wrongly. Objects without a name, such as those of the cell file, skip this.
    holds = holds && std::ranges::all_of(result.objects, [this](const KeptObject& each) {
                return each.name.IsEmpty() || names.Use(each.name.Text(), TypeOfDataID(each.id)) == each.id;
            });
    if (holds && !isMadeMeanwhile) {
        folder.begun.insert(&source);
        for (KeptObject& each : result.objects) {
            if (each.name.AsView() == source.name) source.id = each.id;
            // A shared object may come from several sources, and the first record stays. Any other
            // object that is there already is an error, as in StoreBytes.
            const auto [other, isNew] =
                folder.records.try_emplace(each.id, Record{{}, each.fingerprint, &source, each.isShared != 0});
            if (isNew) {
                other->second.bytes = std::move(each.bytes);
            } else if (!each.isShared) {
                Fail(platform::Format("%08x is stored already, by %s", each.id, other->second.source->path));
            }
        }
        // Fail marked only the work on the stack, so its mark is carried over to the folder before
        // that work is gone.
        folder.hasFailed |= taking.hasFailed;
    }
    work = taking.outer;
    // True also if the source was made in the meantime, since MakeSource would otherwise make it a
    // second time.
    return holds || isMadeMeanwhile;
}

void DataMaker::Keep(const Work& made, const SourceKind* kind) {
    KeptResult result;
    result.code = CodeFor(made.folder, kind);
    if (!result.code) return;
    std::map<std::tuple<Question::Kind, uint32_t, std::string>, uint64_t> answers;
    for (const Question& each : made.asked) {
        const auto [known, isNew] = answers.try_emplace({each.kind, each.id, each.name.Text()}, each.answer);
        // If the same question got two answers while the source was made, no single one could be
        // compared later, so nothing is kept. The same question with the same answer is written
        // once.
        if (each.kind == Question::Kind::Unrepeatable || known->second != each.answer) return;
        if (isNew) result.questions.push_back(each);
    }
    // Somebody may have written a text while it was read.
    if (HaveTextsChanged(made.folder, made.source, result)) return;
    const bool areNamed = KindOf(made.folder.desc) != DataFileKind::Cell;
    // The set puts the ids in order and has each of them once.
    for (const uint32_t id : std::set<uint32_t>(made.stored.begin(), made.stored.end())) {
        const Record& record = made.folder.records.at(id);
        result.objects.push_back(
            {id, record.isShared, record.fingerprint, areNamed ? PString(names.NameOf(id)) : PString(), record.bytes});
    }
    kept.Write(made.folder.name + ":" + made.source.path, result);
}

// Objects of the cell file are told apart by their place in a landblock; a type's ids mean nothing there.
bool DataMaker::IsFor(uint32_t id, uint32_t type) {
    const DataTypeInfo& info = GetDataTypeInfo(type);
    // The file of the type decides how the id is read. A missing id and an unknown type are told
    // first, as they would otherwise show up as a puzzling mismatch.
    const uint32_t typeOfId = info.file == DataFileKind::Cell ? TypeOfCellDataID(id) : TypeOfDataID(id);
    if (!id) return Fail("it has no id, and its type gives none: write one into names.txt");
    if (!type) return Fail(platform::Format("%08x is an id of no type", id));
    if (typeOfId != type) {
        return Fail(info.first ? platform::Format("%08x is no id of the type %s; those go from %08x to %08x", id,
                                                  info.name, info.first, info.last)
                               : platform::Format("%08x is no id of the type %s", id, info.name));
    }
    const DataFileKind kind = KindOf(work->folder.desc);
    const std::string file = work->folder.desc.name.Text();
    return kind == DataFileKind::None || kind == info.file ||
           Fail(platform::Format("objects of the type %s do not belong into %s", info.name, file));
}

std::vector<DataMaker::Folder*> DataMaker::FoldersInOrder() {
    std::vector<Folder*> order;
    // The current folder appears twice, first and in its usual place. Its sources are begun by
    // then, so the second visit makes nothing.
    if (work) order.push_back(&work->folder);
    for (Folder& folder : folders)
        order.push_back(&folder);
    return order;
}

PString DataMaker::PathOf(const PString& name) const {
    PString path;
    for (const Folder& folder : folders) {
        const auto source = std::ranges::find_if(folder.sources, [&name](const Source& each) {
            return platform::CompareNoCase(each.name.c_str(), name.Text()) == 0;
        });
        // The first folder that has the name wins, whatever its case. The path is noted too, so a
        // result that used it falls when the file moves.
        if (path.IsEmpty() && source != folder.sources.end()) path = source->path.c_str();
    }
    Note({.kind = Question::Kind::PathOfName, .name = name}, FingerprintOf(path.AsView()));
    return path;
}

const DataMaker::Record* DataMaker::FindRecord(uint32_t id) {
    for (Folder* const folder : FoldersInOrder()) {
        const auto source = std::ranges::find(folder->sources, id, &Source::id);
        // The source is made before its folder's records are searched, since a record exists only
        // after that. The id of a part belongs to no source, so a part is found only if its source
        // has been made.
        if (source != folder->sources.end()) MakeSource(*folder, *source);
        const auto found = folder->records.find(id);
        if (found != folder->records.end()) return &found->second;
    }
    return nullptr;
}

bool DataMaker::ReadFromFile(const QualifiedDataID& id, DatFileBuffer& out) {
    hasObjects = true;
    // Making a source for this object may read further objects, so the old value is put back and
    // not simply false.
    const bool wasReading = std::exchange(isReading, true);
    Ask({.kind = Question::Kind::Object, .id = id.id});
    const Record* const record = FindRecord(id.id);
    isReading = wasReading;
    if (!record) return false;
    std::ranges::copy(record->bytes, out.Resize(static_cast<uint32_t>(record->bytes.size())));
    return true;
}

// --- the end ---

void DataMaker::TellMissingTexts() const {
    std::map<std::string, std::set<std::string>> all;
    for (const Folder& folder : folders) {
        // First what all folders expect is joined by the name of the source; then each folder of a
        // language is held against the whole. If one expects "yes" and "no" and another only
        // "yes", the second is told about "no". This is a notice and fails nothing.
        for (const auto& [source, expected] : folder.expected)
            all[source].insert(expected.begin(), expected.end());
    }
    for (const Folder& folder : folders) {
        if (KindOf(folder.desc) != DataFileKind::Local) continue;
        for (const auto& [source, expected] : all) {
            const auto own = folder.expected.find(source);
            for (const std::string& each : expected) {
                if (own == folder.expected.end() || !own->second.contains(each))
                    Tell(folder.path, platform::Format("%s lacks \"%s\", which another language has", source, each));
            }
        }
    }
}

bool DataMaker::Finish(Folder& folder, const std::string& target) {
    const std::string namesPath = target + "/" + DIDNameService::FileName;
    const bool hasNames = KindOf(folder.desc) == DataFileKind::Main && folder.owner;
    DataIDNameDirectory directory;
    // The names have to be among the records before IsWritten compares them, or a file with old
    // names would pass for the same.
    if (hasNames && !StoreNames(folder, directory)) return false;
    if (IsWritten(folder, target) && (!hasNames || platform::FileExists(namesPath))) return true;
    if (hasNames && !DIDNameFile(directory.names).WriteFile(namesPath.c_str()))
        return Tell(namesPath, "cannot be written");
    return WriteFile(folder, target);
}

bool DataMaker::StoreNames(Folder& folder, DataIDNameDirectory& directory) {
    names.ForEachInUse([&](uint32_t id, const std::string& name) {
        const uint32_t type = TypeOfDataID(id);
        directory.names.RegisterType(type, NameOfDataType(type));
        directory.names.AddName(GameName(name, type), id, type);
    });
    // The directory is stored through a source of its own, so that it has an id and complaints
    // name the list of names. Records point to their sources, so those that are there must stay in
    // place when this one is added.
    Source& source = folder.sources.emplace_back(names.Path(), "names.txt", GetDataTypeInfo(directory.Type).first);
    Work storing{folder, source, nullptr};
    work = &storing;
    const bool isStored = Store(directory);
    work = nullptr;
    return isStored;
}

// Whether the file that is there says the same already.
bool DataMaker::IsWritten(const Folder& folder, const std::string& target) const {
    DatFileOpenDesc desc = folder.desc;
    desc.directory = target.c_str();
    // The settings of the folder ask for a new file; this look at the old one must not create or
    // change anything.
    desc.flags = DatReadOnly;
    DatFile file;
    DatFileHeader header;
    if (!platform::FileExists(DiskFile::JoinPath(desc.directory, desc.name).Text()) || !file.Open(desc)) return false;
    std::memcpy(&header, &file.Contents()[DatHeaderOffset], sizeof(header));
    const auto settings = [](const auto& each) { return std::tie(each.dataSetType, each.dataSetId, each.dataVersion); };
    std::vector<uint32_t> ids = file.GetFileIds();
    // The file has this entry in addition to the records, so it has no counterpart in the folder.
    std::erase(ids, DatFile::HistoryId);
    // Header and ids are compared before any record is read, which settles most differences
    // cheaply. The ids of the records are in rising order, and the list from the file has to match
    // them one by one.
    if (settings(header) != settings(folder.desc) || header.blockSize != folder.desc.blockSize ||
        header.ownerWord != folder.owner || !std::ranges::equal(ids, folder.records | std::views::keys))
        return false;
    DatFileBuffer bytes;
    return std::ranges::all_of(folder.records, [&](const auto& each) {
        return file.ReadFile(each.first, bytes) && std::ranges::equal(bytes.Bytes(), each.second.bytes);
    });
}

bool DataMaker::WriteFile(const Folder& folder, const std::string& target) const {
    DatFileOpenDesc desc = folder.desc;
    desc.directory = target.c_str();
    const std::string path = DiskFile::JoinPath(desc.directory, desc.name).Text();
    DatFile file;
    if (!file.Open(desc)) return Tell(path, "cannot be written");
    file.SetOwnerWord(folder.owner);
    for (const auto& [id, record] : folder.records) {
        // Ends at the first record that the file does not take and names its source, since that is
        // where somebody can change something.
        if (!file.WriteFile(id, record.bytes)) {
            return Tell(record.source->path,
                        platform::Format("%u bytes cannot be stored as %08x", record.bytes.size(), id));
        }
    }
    // The answer of Close counts as well: a file that cannot be finished is told as one that was
    // not written.
    return file.Close() || Tell(path, "cannot be written");
}
