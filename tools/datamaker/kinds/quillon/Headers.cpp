// Writes the headers and script imports of enumerations. Their bases are found in the folder "emp" in which they lie.

#include <cstdio>

#include "client/data/names/DIDNameService.h"
#include "core/Paths.h"
#include "tools/datamaker/Command.h"
#include "tools/datamaker/DataMaker.h"
#include "tools/quillon/HeaderGenerator.h"

namespace {

bool WriteHeaders(const std::string& source) {
    PString path;
    if (!FullPath(PString(source), path)) return false;
    const size_t typeFolder = path.AsView().rfind("/emp/");
    const PString root = path.AsView().substr(0, typeFolder == path.AsView().npos ? 0 : typeFolder + 1);
    SetDataRootFolders(root, root);
    DIDNameService names;
    names.FindSourceFiles();

    PFileNode document;
    HeaderGenerator generator(true);
    const bool isCompiled = PFileParser().ParseFile(document, path) && generator.Compile(document, path);
    if (!TellReports(document) || !isCompiled) return false;
    // First the numbers themselves: no header may tell one that is not kept.
    const bool isWritten = (!generator.MappingsChanged() || generator.WriteMappings()) && generator.WriteTypeHeader() &&
                           generator.WriteListHeader() && generator.WriteScriptTypeImport() &&
                           generator.WriteScriptListImport();
    if (!isWritten) std::fprintf(stderr, "%s: a file of it cannot be written\n", source.c_str());
    return isWritten;
}

const Command headers("headers", "SOURCE...", "writes the headers and script imports of enumerations", 1,
                      [](const Arguments& sources) {
                          bool isGood = true;
                          for (const std::string& source : sources)
                              isGood &= WriteHeaders(source);
                          return isGood;
                      });

}  // namespace
