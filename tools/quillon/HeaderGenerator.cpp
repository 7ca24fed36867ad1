/*
 * Turns the parsed source of an enumeration into settings and numbered members. Compile runs the
 * document through a table of keywords in two passes. The first takes settings, numbering and
 * remembered mappings, MergeFiles then settles the output files, and the second takes the base and
 * the members. A base is compiled into a generator of its own, which the derived one owns and
 * whose builder it asks for taken numbers. Along the way mappingsChanged is set when members and
 * remembered numbers disagree.
 */
#include "tools/quillon/HeaderGenerator.h"

#include "client/data/DataNames.h"
#include "core/PackFields.h"
#include "core/Paths.h"
#include "core/TextHelpers.h"
#include "core/document/KeywordBlockParser.h"
#include "core/document/PFileParser.h"

// Reads a source into a generator.
struct HeaderGenerator::Reader {
    using Generator = HeaderGenerator;
    using Handler = KeywordBlockParser<Generator>::Handler;
    // A member that is read but not yet in the builder. The node belongs to the document, which
    // has to outlive it, and receives the reports about this member.
    struct Pending {
        EnumEntry entry;
        PFileNode* node;
    };
    // The members of one ENUMS block before they are added. The names compare without case,
    // `assigned` holds one member for each number that is told or remembered, and `unassigned`
    // those that get a number at the end.
    struct Members {
        std::set<PString, EnumMapper::NoCaseLess> names;
        std::map<uint32_t, Pending> assigned;
        std::vector<Pending> unassigned;
    };

    static const KeywordBlockParser<Generator>& DocumentKeywords();
    static const KeywordBlockParser<EnumEntry>& MemberKeywords();

    static bool UseTypedef(Generator& generator, PFileNode& node);
    static bool UseExistingTypedef(Generator& generator, PFileNode& node);
    static bool UseSequence(Generator& generator, PFileNode& node);
    static bool ReadMappings(Generator& generator, PFileNode& node);
    static bool MergeFiles(Generator& generator, PFileNode& document);
    static bool AddInvalid(Generator& generator, PFileNode& node);
    static bool ReadBase(Generator& generator, PFileNode& node);
    static void LeanOnBase(Generator& generator, const PString& comment);
    static bool ReadMembers(Generator& generator, PFileNode& node);

    static bool ReadMember(Generator& generator, PFileNode& node, EnumEntry& entry);
    static bool IsNew(const Generator& generator, const Members& members, const Pending& member);
    static void TakeNumber(Generator& generator, Members& members, Pending member);
    static void Add(Generator& generator, const Pending& member);
};

HeaderGenerator::~HeaderGenerator() = default;

bool HeaderGenerator::Compile(PFileNode& document, const PString& path) {
    // sourcePath has to be set before parsing, because ReadBase compares it with the path of each
    // base to find a circle.
    if (!FullPath(path, sourcePath) || !Reader::DocumentKeywords().Parse(document, *this)) return false;
    // People share what is written: the same source gives the same files, wherever and whenever it is read.
    PString name(sourcePath);
    PathStripDirectory(name);
    info.Set(HeaderInfo::ToolVersion, "Quillon v3.0");
    info.Set(HeaderInfo::SourceFileName, name);
    return true;
}

// The table is made at the first call and shared by all generators, so the handlers keep no state
// and get the generator as an argument. Those that read sub-node 0 without a test rely on
// leastNodes = 1 in their rule; a keyword without it has to test first, as UseSequence and
// AddInvalid do.
const KeywordBlockParser<HeaderGenerator>& HeaderGenerator::Reader::DocumentKeywords() {
    static const KeywordBlockParser<Generator> parser = [] {
        constexpr KeywordRules none{.isFirstPass = true, .mostNodes = 0};
        constexpr KeywordRules one{.isFirstPass = true, .leastNodes = 1, .mostNodes = 1};
        const auto file = [](Setting Generator::*setting) -> Handler {
            return [setting](Generator& generator, PFileNode& node) {
                // Without generating, the settings stay empty and the paths are not looked at,
                // since only the members are wanted then.
                if (!generator.isGenerating) return true;
                (generator.*setting).comment = node.Comment();
                return FullPath(node.GetChildString(0), (generator.*setting).text);
            };
        };
        const auto text = [](auto Generator::*target) -> Handler {
            return [target](Generator& generator, PFileNode& node) {
                generator.*target = node.GetChildString(0);
                return true;
            };
        };
        KeywordBlockParser<Generator> made;
        made.AddKeyword("TYPE_HEADER", file(&Generator::typeHeader), one);
        made.AddKeyword("LIST_HEADER", file(&Generator::listHeader), one);
        // ORN_HEADER and WLIST_HEADER fill the same setting, so the one that is handled last
        // counts.
        made.AddKeyword("ORN_HEADER", file(&Generator::scriptListImport), one);
        made.AddKeyword("WTYPE_HEADER", file(&Generator::scriptTypeImport), one);
        made.AddKeyword("WLIST_HEADER", file(&Generator::scriptListImport), one);
        made.AddKeyword("TYPEDEF", UseTypedef, one);
        made.AddKeyword("EXISTING_TYPEDEF", UseExistingTypedef, {.isFirstPass = true, .leastNodes = 2, .mostNodes = 2});
        made.AddKeyword("SYMBOL_PREFIX", text(&Generator::symbolPrefix), one);
        made.AddKeyword("SYMBOL_SUFFIX", text(&Generator::symbolSuffix), one);
        made.AddKeyword("FUNDAMENTAL_SYMBOL_PREFIX", text(&Generator::fundamentalPrefix), one);
        made.AddKeyword("FUNDAMENTAL_SYMBOL_SUFFIX", text(&Generator::fundamentalSuffix), one);
        made.AddKeyword(
            "NAMESPACE",
            [](Generator& generator, PFileNode& node) {
                generator.nameSpace = {MakeIdentifier(node.GetChildString(0)), node.Comment()};
                return true;
            },
            one);
        // Makes `code` the default that ReadMember gives to each member. A member can take it back
        // with NOCODE or FUNDAMENTAL. The assignment yields true, which is also the handler's
        // answer.
        made.AddKeyword(
            "ALL_CODE", [](Generator& generator, PFileNode&) { return generator.isAllCode = true; }, none);
        made.AddKeyword("SEQUENTIAL", UseSequence, {.isFirstPass = true, .mostNodes = 1});
        made.AddKeyword(
            "BITFIELD",
            [](Generator& generator, PFileNode&) {
                generator.builder.SetNumbering(EnumMapperBuilder::Numbering::BitField);
                return true;
            },
            none);
        // Belongs to the first pass: ReadMember looks up these numbers, and the builder must know
        // them as taken before it gives out new ones.
        made.AddKeyword("QUILLON GENERATED MAPPINGS", ReadMappings, one);
        // What follows builds on the first pass. SetBase must come after SetNumbering, and
        // LeanOnBase reads the file settings as MergeFiles has left them.
        made.SetBetweenPasses(MergeFiles);
        made.AddKeyword("DEFAULT_INVALID", AddInvalid, {.mostNodes = 1});
        made.AddKeyword("BASE_EMP", ReadBase, {.leastNodes = 1, .mostNodes = 1});
        made.AddKeyword("ENUMS", ReadMembers);
        return made;
    }();
    return parser;
}

const KeywordBlockParser<EnumEntry>& HeaderGenerator::Reader::MemberKeywords() {
    static const KeywordBlockParser<EnumEntry> parser = [] {
        using Handler = KeywordBlockParser<EnumEntry>::Handler;
        // Sets two flags that belong together.
        const auto flags = [](bool EnumEntry::*first, bool isFirst, bool EnumEntry::*second, bool isSecond) -> Handler {
            return [=](EnumEntry& entry, PFileNode& node) {
                // Both flags are written, so that a keyword also undoes an earlier one: under
                // ALL_CODE, FUNDAMENTAL sets fundamental and clears code.
                entry.*first = isFirst;
                entry.*second = isSecond;
                if (node.ChildCount()) entry.symbol = node.GetChildString(0);
                return true;
            };
        };
        const auto flag = [](bool EnumEntry::*member) -> Handler {
            return [member](EnumEntry& entry, PFileNode&) { return entry.*member = true; };
        };
        constexpr KeywordRules none{.mostNodes = 0}, one{.leastNodes = 1, .mostNodes = 1}, noneOrOne{.mostNodes = 1};
        KeywordBlockParser<EnumEntry> made;
        made.AddKeyword("CODE", flags(&EnumEntry::code, true, &EnumEntry::fundamental, false), noneOrOne);
        made.AddKeyword("FUNDAMENTAL", flags(&EnumEntry::code, false, &EnumEntry::fundamental, true), noneOrOne);
        made.AddKeyword("NOCODE", flags(&EnumEntry::code, false, &EnumEntry::fundamental, false), none);
        made.AddKeyword("CLIENTONLY", flags(&EnumEntry::clientSide, true, &EnumEntry::serverSide, false), none);
        made.AddKeyword("SERVERONLY", flags(&EnumEntry::clientSide, false, &EnumEntry::serverSide, true), none);
        made.AddKeyword("NOMAP", flag(&EnumEntry::noMap), none);
        made.AddKeyword("INTERNAL", flag(&EnumEntry::internal), none);
        made.AddKeyword(
            "FORCE",
            [](EnumEntry& entry, PFileNode& node) {
                // Both flags tell whether an integer was read. valueAssigned keeps the builder
                // from choosing a number, and forced lets the member win over a remembered one in
                // TakeNumber.
                entry.forced = entry.valueAssigned = node.GetChild(0)->GetUInt(entry.value);
                if (!entry.forced) node.ReportError("Invalid integer specified");
                return entry.forced;
            },
            one);
        // The comma operator stores the name and then answers true.
        made.AddKeyword(
            "FILENAME", [](EnumEntry& entry, PFileNode& node) { return entry.fileName = node.GetChildString(0), true; },
            one);
        made.AddKeyword("DATA", [](EnumEntry& entry, PFileNode& node) {
            entry.dataNode = MakeRef<PFileNode>(node);
            entry.dataNode->SetSource(node.SourceName());
            return true;
        });
        return made;
    }();
    return parser;
}

// --- first pass ---

bool HeaderGenerator::Reader::UseTypedef(Generator& generator, PFileNode& node) {
    // Tells MergeFiles to take the namespace for the type as well. ReadBase clears it again,
    // because the type is then the base's.
    generator.isOwnTypedef = true;
    generator.typeDefinition = {MakeIdentifier(node.GetChildString(0)), node.Comment()};
    return true;
}

bool HeaderGenerator::Reader::UseExistingTypedef(Generator& generator, PFileNode& node) {
    if (generator.isOwnTypedef) return node.ReportError("TYPEDEF and EXISTING_TYPEDEF both specified"), false;
    // The first sub-node names the type, the second the file that declares it, which becomes the
    // include.
    generator.typeDefinition.text = node.GetChildString(0);
    generator.typeInclude = {node.GetChildString(1), node.Comment()};
    return true;
}

// Without a number `first` stays empty: counting then begins at 0, or with a base at the base's
// next level, such as 0x01000001. A given number holds in both cases.
bool HeaderGenerator::Reader::UseSequence(Generator& generator, PFileNode& node) {
    std::optional<uint32_t> first;
    if (PFileNode* const number = node.GetChild(0)) {
        uint32_t value = 0;
        if (!number->GetUInt(value)) number->ReportWarning("Expected sub-node to contain an integer");
        first = value;
    }
    generator.builder.SetNumbering(EnumMapperBuilder::Numbering::Sequential, first);
    return true;
}

// The sub-node holds a packed map from names to the numbers of an earlier run. A name that comes
// twice keeps its first number, and data that cannot be unpacked makes the keyword fail before
// anything is remembered.
bool HeaderGenerator::Reader::ReadMappings(Generator& generator, PFileNode& node) {
    std::span<const uint8_t> bytes;
    uint32_t tag = 0;
    if (!node.GetChild(0)->GetBinary(bytes, tag)) return false;
    EnumMapperBuilder::Values values;
    PackCursor cursor = PackCursor::ToUnPack(bytes);
    if (!PackMap(cursor, values, RepeatedKeys::FirstCounts)) return false;
    for (const auto& [name, value] : values)
        generator.builder.Remember(name, value);
    return true;
}

// One file of a kind holds everything.
bool HeaderGenerator::Reader::MergeFiles(Generator& generator, PFileNode& document) {
    generator.documentComment = document.Comment();
    if (generator.isOwnTypedef) generator.typeSpace = generator.nameSpace.text;
    // A source that names only LIST_HEADER ends up with that file as typeHeader and an empty
    // listHeader. Later code can therefore take an empty listHeader as the sign that one file
    // holds both type and members. The script files are treated alike.
    if (generator.typeHeader.text.IsEmpty()) std::swap(generator.typeHeader, generator.listHeader);
    if (generator.scriptTypeImport.text.IsEmpty()) std::swap(generator.scriptTypeImport, generator.scriptListImport);
    return true;
}

// --- the base ---

bool HeaderGenerator::Reader::ReadBase(Generator& generator, PFileNode& node) {
    // Finds, compiles and takes over the base. A failure leaves the generator without a base, with
    // the reasons reported at this node.
    PString name = node.GetChildString(0), path;
    PathStripDirectory(name);
    if (!FullPath(GetNamePath(name), path)) return false;
    // Climbs from this source through those that are being compiled because of it. If A is based
    // on B and B on A, then B's turn finds A's path one step up and stops. Without this the two
    // would compile each other without end.
    for (const Generator* above = &generator; above; above = above->derived) {
        if (above->sourcePath == path) return node.ReportError("\"%s\" is based on itself", name), false;
    }
    PFileNode document;
    auto base = std::make_unique<Generator>(generator.isGenerating);
    // Has to be set before Compile, since a base further below climbs along this link in the loop
    // above. It is cleared when the base is done.
    base->derived = &generator;
    if (!PFileParser().ParseFile(document, path) || !base->Compile(document, path)) {
        node.ReportWarning("Couldn't load base .emp!");
        // The document with the base's messages ends with this call, so they are repeated at the
        // node of the derived source. The "%s" keeps percent signs in them from being read as
        // formats.
        for (const PString& reason : document.Diagnostics()->messages)
            node.ReportError("%s", reason);
        return false;
    }
    base->derived = nullptr;
    // The builder keeps a pointer into the base. Moving the unique_ptr afterwards does not move
    // the generator it owns, so the pointer stays good as long as generator.base does.
    generator.builder.SetBase(base->builder);
    generator.base = std::move(base);
    // The members extend the base's type, so its name and namespace replace what a TYPEDEF of this
    // source has set.
    generator.isOwnTypedef = false;
    generator.typeDefinition = {generator.base->typeDefinition.text, {}};
    generator.typeSpace = generator.base->typeSpace;
    if (generator.isGenerating) LeanOnBase(generator, node.Comment());
    return true;
}

// The headers that are made of this source include those that were made of the base.
void HeaderGenerator::Reader::LeanOnBase(Generator& generator, const PString& comment) {
    const Generator& base = *generator.base;
    // Takes the file that the base makes itself, or else the one that the base includes. In a
    // chain where the middle source makes no type header, the last one thus includes the header of
    // the first.
    const auto choose = [&comment](const Setting& made, const Setting& otherwise) {
        return Setting{made.text.IsEmpty() ? otherwise.text : made.text, comment};
    };
    generator.typeInclude = choose(base.typeHeader, base.typeInclude);
    generator.baseListInclude = choose(base.listHeader, base.baseListInclude);
    generator.scriptModule = choose(base.scriptTypeImport, base.scriptModule);
    generator.baseScriptListModule = choose(base.scriptListImport, base.baseScriptListModule);
    // With no list header of its own, this source's one header holds the members too, so it has to
    // include the base's list and not just its type. The next lines do the same for scripts.
    if (generator.listHeader.text.IsEmpty() && !base.listHeader.text.IsEmpty())
        generator.typeInclude = generator.baseListInclude;
    if (generator.scriptListImport.text.IsEmpty() && !base.scriptListImport.text.IsEmpty())
        generator.scriptModule = generator.baseScriptListModule;
}

// --- members ---

bool HeaderGenerator::Reader::AddInvalid(Generator& generator, PFileNode& node) {
    // This entry skips IsNew and TakeNumber. It keeps the default value 0, which counts as
    // assigned, so the builder gives it no number, and noMap keeps it out of the mapper. Add still
    // puts the fundamental prefix and suffix around its symbol.
    EnumEntry entry;
    entry.fundamental = entry.forced = entry.valueAssigned = entry.noMap = true;
    entry.symbol = node.ChildCount() ? MakeIdentifier(node.GetChildString(0)) : PString("Invalid");
    entry.comment = node.Comment();
    Add(generator, {std::move(entry), &node});
    return true;
}

// Numbers that are told or remembered are taken before any new one is given.
bool HeaderGenerator::Reader::ReadMembers(Generator& generator, PFileNode& node) {
    Members members;
    for (const RefHandle<PFileNode>& child : node.Children()) {
        Pending member{{}, child.Get()};
        // A member that cannot be used is reported and left out, and the others are still read.
        if (!ReadMember(generator, *child, member.entry) || !IsNew(generator, members, member)) continue;
        // The name is noted before the move, which may leave it empty.
        members.names.insert(member.entry.name);
        TakeNumber(generator, members, std::move(member));
    }
    // These go in first, so that their numbers are in use when the others are counted. If
    // fundamental A has no number and fundamental B is forced to 1, B is added first and A gets 2.
    for (const auto& [value, member] : members.assigned)
        Add(generator, member);
    for (const Pending& member : members.unassigned)
        Add(generator, member);
    // Members were added by number and then by want of one, so the order for headers is made at
    // the end.
    generator.builder.Sort();
    return true;
}

bool HeaderGenerator::Reader::ReadMember(Generator& generator, PFileNode& node, EnumEntry& entry) {
    entry.name = node.GetString();
    // Set before the keywords are parsed, so that they can overrule it.
    entry.code = generator.isAllCode;
    entry.comment = node.Comment();
    if (entry.name.IsEmpty()) return node.ReportError("Can't specify NULL string for an enum"), false;
    if (!MemberKeywords().Parse(node, entry)) return false;

    // An unknown name changes the mappings, because it will get a number that is not among them. A
    // known one takes its old number unless a number is forced.
    const auto& known = generator.builder.AllNames();
    const auto remembered = known.find(entry.name);
    if (remembered == known.end()) {
        generator.mappingsChanged = true;
    } else if (!entry.forced) {
        entry.value = remembered->second;
        entry.valueAssigned = true;
    } else if (entry.value != remembered->second) {
        generator.mappingsChanged = true;
        // If a name had 5 and is now forced to 9, it is remembered with 9. The builder still
        // counts 5 as taken, so that it does not pass to another member.
        generator.builder.Remember(entry.name, entry.value);
    }
    return true;
}

// Compares the member with those already in the builder, with the names of this block, and with
// the bases. Two members of the same block that want one number are not refused here but settled
// by TakeNumber.
bool HeaderGenerator::Reader::IsNew(const Generator& generator, const Members& members, const Pending& member) {
    const auto& [entry, node] = member;
    const auto refuse = [&node = *node](const char* why, const auto&... details) {
        node.ReportWarning(why, details...);
        return false;
    };
    for (const EnumEntry& other : generator.Entries()) {
        if (other.name.EqualsCase(entry.name, false)) return refuse("Duplicate string '%s'", entry.name);
        // Until a number is assigned, value is just the default 0 and must not be compared.
        if (entry.valueAssigned && other.value == entry.value) return refuse("Duplicate value, %u", entry.value);
    }
    if (members.names.contains(entry.name)) return refuse("Duplicate string '%s'", entry.name);
    for (const Generator* base = generator.Base(); base; base = base->Base()) {
        PString name;
        uint32_t value = 0;
        // The mapper of each base is asked in turn, as Base() leads down the chain one step at a
        // time.
        if (base->builder.Mapper().NameToValue(entry.name, value)) return refuse("Duplicate string (inherited)");
        if (entry.valueAssigned && base->builder.Mapper().ValueToName(entry.value, name)) {
            return refuse(entry.forced ? "Forced value already used in base .emp"
                                       : "Pre-generated value already used in base .emp!");
        }
    }
    return true;
}

// Of two members with one number, the one that is forced to it keeps it.
void HeaderGenerator::Reader::TakeNumber(Generator& generator, Members& members, Pending member) {
    if (member.entry.valueAssigned) {
        // When the number is taken already, nothing is inserted and `place` leads to the member
        // that holds it.
        const auto [place, isFree] = members.assigned.try_emplace(member.entry.value, member);
        Pending& other = place->second;
        if (isFree) return;
        // Neither can give way, so the later member is dropped and stands in neither list.
        if (member.entry.forced && other.entry.forced) {
            member.node->ReportWarning("Multiple strings forced to '%u'", member.entry.value);
            return;
        }
        // If X remembers 7 and Y is then forced to 7, the swap puts Y in the map and leaves X in
        // `member`, to be numbered anew. If neither is forced, the earlier one keeps the number.
        if (member.entry.forced) std::swap(member, other);
        member.entry.valueAssigned = false;
        generator.mappingsChanged = true;
    }
    members.unassigned.push_back(std::move(member));
}

void HeaderGenerator::Reader::Add(Generator& generator, const Pending& member) {
    // A copy, because the builder takes the entry over while the last report still needs the
    // member as it was.
    EnumEntry entry = member.entry;
    // Prefix and suffix for fundamental members count only when they were given; otherwise those
    // for plain members are used.
    const auto choose = [&entry](const std::optional<PString>& fundamental, const PString& plain) {
        return entry.fundamental && fundamental ? *fundamental : plain;
    };
    PString symbol = choose(generator.fundamentalPrefix, generator.symbolPrefix);
    symbol.AppendString(entry.symbol.IsEmpty() ? entry.name : entry.symbol);
    symbol.AppendString(choose(generator.fundamentalSuffix, generator.symbolSuffix));
    entry.symbol = MakeIdentifier(symbol);
    // Only fundamental and code members are compared, so others may share a symbol. Different
    // names can still meet here, through symbols that the source sets or through MakeIdentifier.
    const auto isMet = [&entry](const EnumEntry& other) {
        return (other.fundamental || other.code) && other.symbol == entry.symbol;
    };
    if (generator.isGenerating && (entry.fundamental || entry.code) && std::ranges::any_of(generator.Entries(), isMet))
        member.node->ReportError("Another member is called %s in headers, too", entry.symbol);
    // A member can also be forced to 0xFFFFFFFF, which equals NoValue. Only one that came without
    // a number has really found none left.
    if (generator.builder.AddEntry(std::move(entry)) == EnumEntry::NoValue && !member.entry.valueAssigned)
        member.node->ReportWarning("There is no number left for '%s'", member.entry.name);
}
