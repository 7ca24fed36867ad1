// Where things of the made land stand, in metres from the corner of the land that one can enter, and their headings.

#include "tools/place/LandPlaces.h"
#include "tools/show/Verb.h"
#include "tools/show/land/RegionReader.h"

// Prints origin and heading of the named places, or of every place read when only the data folder
// is given. The data is opened and region 1 made current before the first look-up. An unknown name
// is reported and makes the result 1, but the other names are still told.
static int Where(Verb::Arguments arguments) {
    ClientDatabase database;
    if (arguments.empty()) return Verb::Misused;
    if (!OpenData(database, arguments[0]) || !RgnData::SetCurrentByNumber(1)) return 1;
    bool areAllThere = true;
    const auto tell = [](const std::string& name, const Frame& place) {
        const Vector& at = place.origin;
        std::printf("%-20s %7.1f %7.1f %6.1f  %3.0f\n", name.c_str(), at.x, at.y, at.z,
                    place.GetHeading().GetDegrees());
    };
    for (const char* const name : arguments.subspan(1)) {
        const Frame* const place = FindPlace(name);
        if (place) tell(name, *place);
        if (!place) std::fprintf(stderr, "nothing in the land is called \"%s\"\n", name);
        areAllThere &= place != nullptr;
    }
    // DATA itself counts, so a size of one means that no name was given.
    if (arguments.size() == 1) {
        for (const auto& [name, place] : land_places::ReadAll())
            tell(name, place);
    }
    return areAllThere ? 0 : 1;
}

static const Verb where("where", "DATA [NAME...]: where \"hall\" and other things of the land stand", Where);
