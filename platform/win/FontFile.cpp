/*
 * Finds an installed outline font for a FontSpec by asking fontconfig. FindFontFile turns the face
 * into a family name, builds a pattern from it, and checks the match before it fills `out`. All
 * searches share one configuration, which is loaded on first use and kept.
 */
#include "platform/win/FontFile.h"

#include <fontconfig/fontconfig.h>

#ifdef ADDRESS_SANITIZER
#include <sanitizer/lsan_interface.h>
#endif

#include "platform/File.h"
#include "platform/Text.h"

namespace platform {

namespace {

// Texts and templates ask by names of other systems too. What is unknown is written without serifs.
struct FamilyName {
    const char* name;
    const char* family;
};
constexpr FamilyName FamilyNames[] = {{"Times New Roman", "Liberation Serif"}, {"Times", "Liberation Serif"},
                                      {"Georgia", "Liberation Serif"},         {"Courier New", "Liberation Mono"},
                                      {"Courier", "Liberation Mono"},          {"Fixedsys", "Liberation Mono"}};
constexpr const char* UsualFamily = "Liberation Sans";

// The result may point into `face`, which must outlive its use. Names outside the table pass
// unchanged; fontconfig then looks for something near.
const char* FamilyOf(const std::string& face) {
    for (const FamilyName& entry : FamilyNames) {
        if (CompareNoCase(entry.name, face.c_str()) == 0) return entry.family;
    }
    return face.empty() ? UsualFamily : face.c_str();
}

const FcChar8* Utf8(const char* text) {
    return reinterpret_cast<const FcChar8*>(text);
}

// Fonts beside the program count as installed.
FcConfig* Configuration() {
    static FcConfig* const configuration = [] {
#ifdef ADDRESS_SANITIZER
        const __lsan::ScopedDisabler itsPartsPointByOffsets;  // and would count as leaked
#endif
        FcConfig* const made = FcInitLoadConfigAndFonts();
        const std::string program = ProgramPath();
        // For a program at /usr/bin/app this is /usr/bin/fonts.
        const std::string own = program.substr(0, program.rfind('/')) + "/fonts";
        if (IsFolder(own)) FcConfigAppFontAddDir(made, Utf8(own.c_str()));
        return made;
    }();
    return configuration;
}

}  // namespace

bool FindFontFile(const FontSpec& spec, char32_t character, FontFile& out) {
    FcPattern* const wanted = FcPatternCreate();
    FcPatternAddString(wanted, FC_FAMILY, Utf8(FamilyOf(spec.face)));
    // Families count in the order they are added, so this one is the fallback behind the wanted
    // one.
    FcPatternAddString(wanted, FC_FAMILY, Utf8(UsualFamily));
    // There are just two weights here: 599 is still regular, 600 is bold.
    FcPatternAddInteger(wanted, FC_WEIGHT, spec.weight >= 600 ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(wanted, FC_SLANT, spec.italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcPatternAddBool(wanted, FC_OUTLINE, FcTrue);  // others do not come in every size
    FcCharSet* const characters = FcCharSetCreate();
    // Character 0 stands for no wish, and the pattern then carries no character set.
    if (character != 0) {
        FcCharSetAddChar(characters, character);
        FcPatternAddCharSet(wanted, FC_CHARSET, characters);
    }
    // FcFontMatch expects both substitutions to have been made on the pattern, the configured ones
    // before the defaults.
    FcConfigSubstitute(Configuration(), wanted, FcMatchPattern);
    FcDefaultSubstitute(wanted);
    FcResult result{};
    FcPattern* const found = FcFontMatch(Configuration(), wanted, &result);

    FcChar8* path = nullptr;
    FcBool isOutline = FcFalse;
    FcCharSet* has = nullptr;
    int slant = FC_SLANT_ROMAN;
    // A match is merely the nearest font. It may lack the character or an outline, so both are
    // checked here; without this a caller would get a font that cannot write what it asked for.
    const bool fits = found && FcPatternGetString(found, FC_FILE, 0, &path) == FcResultMatch &&
                      FcPatternGetBool(found, FC_OUTLINE, 0, &isOutline) == FcResultMatch && isOutline &&
                      (character == 0 || (FcPatternGetCharSet(found, FC_CHARSET, 0, &has) == FcResultMatch &&
                                          FcCharSetHasChar(has, character)));
    if (fits) {
        FcPatternGetInteger(found, FC_INDEX, 0, &out.index);
        // A font that names no slant keeps the value set above and counts as upright.
        FcPatternGetInteger(found, FC_SLANT, 0, &slant);
        // `path` belongs to `found`, so it is copied before the pattern is destroyed below.
        out.path = reinterpret_cast<const char*>(path);
        out.isUpright = slant == FC_SLANT_ROMAN;
    }
    if (found) FcPatternDestroy(found);
    FcPatternDestroy(wanted);
    FcCharSetDestroy(characters);
    return fits;
}

}  // namespace platform
