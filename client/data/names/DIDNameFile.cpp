/*
 * Turns the text document of names into entries of the shared name table, and the table into text
 * again. Read only loads, while Open keeps the document in the parser, through which SaveIfDirty
 * rewrites it. Both use Load, which checks the stamps and hands each further node to LoadType.
 * AssignDataID adds to the table and the log; the document itself changes only with SaveIfDirty.
 */
#include "client/data/names/DIDNameFile.h"

#include "platform/File.h"

namespace {

constexpr int32_t PackVersion = 7;
constexpr const char* WriteLog = "DIDName_WriteLog.txt";

// Behind its name, and ends the line.
void AppendNumber(std::string& text, uint32_t number) {
    // Digits are filled in from the last one, at index 12, so 0x1A comes out as 0x0000001A and
    // zero stays as it is here.
    char written[] = " [ 0x00000000 ]\n";
    for (char* digit = written + 12; number; number >>= 4)
        *digit-- = "0123456789ABCDEF"[number & 0xF];
    text += written;
}

void AppendValue(std::string& text, std::string_view value) {
    bool isPlain = !value.empty();
    // The range from '-' to '9' also takes in '.' and '/', so actions.emp stays bare, while
    // ENUM_MAPPER gets quotes.
    for (const char c : value)
        isPlain &= (c >= 'a' && c <= 'z') || (c >= '-' && c <= '9') || c == '_';
    if (isPlain) {
        text += value;
        return;
    }
    text += '"';
    for (const char c : value) {
        if (c == '"' || c == '\\') text += '\\';
        text += c;
    }
    text += '"';
}

}  // namespace

bool DIDNameFile::Read(const PString& path) {
    PFileNode document;
    return parser.ParseFile(document, path) && Load(document);
}

bool DIDNameFile::Open(const PString& path) {
    // CreateNew fails on a file that exists, and so leaves its contents alone.
    platform::File made;
    (void)made.Open(path.Text(), {platform::Access::ReadWrite, platform::Sharing::All, platform::Creation::CreateNew});
    made.Close();
    PFileNode document;
    isOpen = parser.ParseFile(document, path, true);
    if (!isOpen) return false;
    // Nobody has written into a new file yet.
    if (document.ChildCount() == 0 ? version.Generate() : Load(document)) return true;
    parser.CloseFile();
    return isOpen = false;
}

// Positions count, whatever the nodes are called.
bool DIDNameFile::Load(PFileNode& document) {
    const PFileNode* const pack = document.GetChild(0);
    int32_t packVersion = 0, stamp = 0;
    // The order of the tests matters: `pack` is used only once two nodes are known to exist. A
    // packStamp of -1 takes any stamp; after a good load, a further document must have the same
    // one.
    if (document.ChildCount() < 2 || pack->ChildCount() < 2 || !pack->GetChild(0)->GetInt(packVersion) ||
        !pack->GetChild(1)->GetInt(stamp) || packVersion != PackVersion || (packStamp != -1 && stamp != packStamp) ||
        !version.Parse(document.GetChild(1)->GetChildString(0))) {
        return false;
    }
    packStamp = stamp;
    constexpr uint32_t FirstType = 2;
    bool isGood = true;
    // `&=` goes on after a bad type, so that the good ones are still loaded.
    for (uint32_t i = FirstType; i < document.ChildCount(); i++)
        isGood &= LoadType(*document.GetChild(i));
    return isGood;
}

bool DIDNameFile::LoadType(PFileNode& node) {
    uint32_t type = 0;
    const PFileNode* const number = node.GetChild(0);
    const PFileNode* const list = node.GetChild(1);
    if (!list || !number->GetChild(0) || !number->GetChild(0)->GetUInt(type)) return false;
    names.RegisterType(type, node.GetString());
    bool isGood = true;
    for (const RefHandle<PFileNode>& name : list->Children()) {
        DataID id = 0;
        isGood &= name->GetChild(0) && name->GetChild(0)->GetUInt(id) && names.AddName(name->GetString(), id, type);
    }
    return isGood;
}

DataID DIDNameFile::AssignDataID(const PString& name, uint32_t type, const PString& comment) {
    if (const DataID known = names.FindDataID(name)) return known;
    const DataTypeInfo& info = GetDataTypeInfo(type);
    const DataID largest = names.GetMaxDataID(type);
    // Ids follow the largest, so gaps are not filled. With first 10 and last 12 the type gets 10
    // and 11, and 12 is refused; the last one is given only where it is also the first.
    const DataID id = largest ? largest + 1 : info.first;
    if (id == 0 || (id >= info.last && id != info.first) || !names.AddName(name, id, type)) return 0;
    if (!isOpen) return id;
    isDirty = true;
    platform::File log;
    if (log.Open(WriteLog, {platform::Access::ReadWrite, platform::Sharing::All, platform::Creation::OpenAlways}) &&
        log.Seek(log.Size())) {
        PString line;
        line.Format("0x%08X: %s\n", id, comment);
        log.Write(line.Text(), line.Length());
    }
    return id;
}

bool DIDNameFile::SaveIfDirty() {
    if (!isDirty) return true;
    // Cleared before the rewrite, so a later call does not try a failed one again.
    isOpen = isDirty = false;
    return parser.Rewrite(Text());
}

bool DIDNameFile::WriteFile(const PString& path) const {
    return platform::WriteWholeFile(path.Text(), Text());
}

// Written by hand: there may be very many names.
std::string DIDNameFile::Text() const {
    std::string text = platform::Format("PACK_VERSION_STAMP [ %d %d ]\nID_VERSION_STAMP [ \"%s\" ]\n", PackVersion,
                                        packStamp, version.ToText());
    for (const auto& [type, record] : names.Types()) {
        text += '\n';
        AppendValue(text, record.typeName.AsView());
        constexpr size_t UsualLine = 50;
        text.reserve(text.size() + record.names.Count() * UsualLine);
        text += "\n[\nDB_TYPE";
        AppendNumber(text, type);
        // LoadType goes by position: the number must come before the list.
        text += "DID_LIST\n[\n";
        for (const auto& [next, id, name] : record.names) {
            AppendValue(text, name.AsView());
            AppendNumber(text, id);
        }
        text += "]\n]\n";
    }
    return text;
}
