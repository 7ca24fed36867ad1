#pragma once

// Compiles the source of an enumeration into the members of its mapper, and writes headers and script imports with
// them:
//
//     TYPE_HEADER [ src/game/Creature.h ]        # what is made of it; all of these may be missing
//     WTYPE_HEADER [ orn/code/creature.orn ]
//     TYPEDEF [ CreatureKind ]
//     BASE_EMP [ thing.emp ]                     # the members of this one belong to it, too
//     ENUMS
//     [
//       Goose [ CODE ]
//       Mill [ FORCE [ 0x40000010 ] ]            # this very number
//     ]
//
// README.md beside this file tells all keywords. A member keeps its number for ever: numbers that the source does not
// tell are written into it (WriteMappings), and members take them from there before new ones are given.
//
// What is wrong with members is told at their nodes as warnings, and they are left out.

#include <memory>

#include "tools/quillon/EnumMapperBuilder.h"
#include "tools/quillon/HeaderInfo.h"

class HeaderGenerator {
public:
    // Without files only the members count, and those of the base.
    explicit HeaderGenerator(bool makesFiles = false) : isGenerating(makesFiles) {}
    ~HeaderGenerator();

    // `path` is where the document was read. Once for each generator.
    [[nodiscard]] bool Compile(PFileNode& document, const PString& path);

    const std::vector<EnumEntry>& Entries() const { return builder.Entries(); }
    EnumMapper& Mapper() { return builder.Mapper(); }
    // Null without a base.
    const HeaderGenerator* Base() const { return base.get(); }
    const PString& SourcePath() const { return sourcePath; }
    // There are numbers that the source does not know.
    bool MappingsChanged() const { return mappingsChanged; }

    // Each writes one file, if the source wants it. False when it cannot be written.
    [[nodiscard]] bool WriteTypeHeader() const;
    [[nodiscard]] bool WriteListHeader() const;
    [[nodiscard]] bool WriteScriptTypeImport() const;
    [[nodiscard]] bool WriteScriptListImport() const;
    // The numbers of all names, into the source itself.
    [[nodiscard]] bool WriteMappings() const;

private:
    struct Reader;
    struct Writer;
    // A path, a name or a module, and what the source says of it.
    struct Setting {
        PString text;
        PString comment;
    };

    const bool isGenerating;
    EnumMapperBuilder builder;
    std::unique_ptr<HeaderGenerator> base;
    const HeaderGenerator* derived = nullptr;  // whose base this is
    HeaderInfo info;
    PString sourcePath;
    PString documentComment;
    bool isAllCode = false;
    bool mappingsChanged = false;

    Setting typeHeader, listHeader, scriptTypeImport, scriptListImport;  // where they are written
    // What they lean on: a header or module by name, or by its path one that was generated for the base.
    Setting typeInclude{"debug/Debug.H", " To make sure uint32 is defined"}, baseListInclude;
    Setting scriptModule{"code.core.defs", " To make sure uint is defined"}, baseScriptListModule;
    Setting typeDefinition{"uint32", {}};
    bool isOwnTypedef = false;
    PString typeSpace;  // the namespace in which a header of ours defines the type
    Setting nameSpace;
    PString symbolPrefix, symbolSuffix;
    std::optional<PString> fundamentalPrefix, fundamentalSuffix;
};
