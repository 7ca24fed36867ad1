/*
 * Ties the engine's script types to a fixed list of numbers and names. On construction the list is
 * compared with the types that have really registered, and a different name stops the program's
 * requirement check. Later TypeName uses the list to name numbers that have no registered type,
 * and VersionCheck compares the stamp of a compiled library with the engine's own.
 */
#include "client/glue/EngineGlue.h"

#include <algorithm>

#include "platform/Require.h"

namespace {

// clang-format off
constexpr EngineGlue::TypeRow Types[] = {
    {0, "Undef"}, {1, "AAHash"}, {2, "AAHashIter"}, {3, "AAMultiHash"}, {4, "AAMultiHashIter"},
    {5, "AArray"}, {6, "AHashSet"}, {7, "AHashSetIter"}, {8, "ALHash"}, {9, "ALHashIter"},
    {10, "AList"}, {11, "AListIter"}, {12, "ALMultiHash"}, {13, "ALMultiHashIter"}, {14, "AppearanceTableAdaptor"},
    {15, "AppInfoHash"}, {16, "AppliedAppearanceKey"}, {17, "ARHash"}, {18, "ARHashIter"}, {19, "ARMultiHash"},
    {20, "ARMultiHashIter"}, {22, "BaseProperty"}, {23, "BehaviorParams"}, {24, "CDBForm"}, {25, "CollideProperty"},
    {26, "CollisionParameters"}, {27, "CollisionProfile"}, {29, "DetectionParameters"}, {30, "DetectionProfile"}, {31, "DetectionReportType"},
    {34, "EntityDesc"}, {36, "EtherealPhysicsType"}, {37, "EtherealWeenieType"}, {40, "PFileNode"}, {41, "PFileParser"},
    {42, "Frame"}, {43, "FXAndBehaviorInfo"}, {44, "GameTime"}, {45, "Heading"}, {46, "IconDesc"},
    {50, "LAHash"}, {51, "LAHashIter"}, {52, "LAMultiHash"}, {53, "LAMultiHashIter"}, {55, "LArray"},
    {56, "LinkRequirements"}, {57, "LLHash"}, {58, "LLHashIter"}, {59, "LList"}, {60, "LListIter"},
    {61, "LLMultiHash"}, {62, "LLMultiHashIter"}, {63, "LOSParameters"}, {64, "LRHash"}, {65, "LRHashIter"},
    {66, "LRMultiHash"}, {67, "LRMultiHashIter"}, {69, "MissileInfo"}, {70, "MissileParameters"}, {71, "MissileTargetingParameters"},
    {72, "MotionValues"}, {73, "MovementParameters"}, {74, "MovementReturn"}, {75, "NAHash"}, {76, "NAHashIter"},
    {77, "NRHash"}, {78, "NRHashIter"}, {79, "ObjCollisionProfile"}, {80, "PackBuffer"}, {81, "Path"},
    {83, "PathFinder_Normal"}, {84, "PathNodeData"}, {87, "PhysicsStory"}, {88, "PlacesTable"}, {89, "Plane"},
    {90, "Position"}, {91, "PropertyCollection"}, {92, "PropertyGroup"}, {94, "QualifiedDataIDArray"}, {96, "RandomSelectionTable_Int"},
    {97, "RArray"}, {98, "Ray"}, {100, "RGBAColor"}, {101, "RList"}, {102, "RListIter"},
    {103, "SetPositionStruct"}, {104, "Sphere"}, {105, "StoryHookData"}, {106, "StringInfo"}, {107, "TabooTableAdaptor"},
    {111, "UISaveLocations"}, {112, "Vector"}, {113, "VisualDesc"}, {115, "VMData"}, {118, "wpstring"},
    {6851, "AAMultiMap"}, {6852, "AAMultiMapIter"}, {6853, "ALMultiMap"}, {6854, "ALMultiMapIter"}, {6855, "EntityLinkDesc"},
    {6856, "LAHashSet"}, {6857, "LAHashSetIter"}, {6858, "LAMultiMap"}, {6859, "LAMultiMapIter"}, {6860, "LLMultiMap"},
    {6861, "LLMultiMapIter"}, {6863, "CaseInsensitiveWPString"},
};
// clang-format on

}  // namespace

// The span looks into a constant table that lasts as long as the program, so callers may keep it.
std::span<const EngineGlue::TypeRow> EngineGlue::AllTypes() {
    return Types;
}

// A type that joins under a name or number of its own was written down wrongly.
EngineGlue::EngineGlue() {
    for (const TypeRow& row : Types) {
        PString name;
        // GlueTable's own lookup is asked, which knows the registered types. Numbers without one
        // are passed over; only a registered type under another name is a failure.
        if (!GlueTable::TypeName(row.id, name) || name == row.name) continue;
        PString fault;
        fault.Format("the script type %u is called %s, not %s", row.id, row.name, name);
        platform::FailRequirement(fault.Text(), std::source_location::current());
    }
}

bool EngineGlue::TypeName(uint32_t type, PString& name) const {
    // A registered type goes before the list, which serves only as the fallback.
    if (GlueTable::TypeName(type, name)) return true;
    // The binary search needs the rows of Types in ascending order of id, so a new row must go in
    // its place and not at the end. It finds the first row that is not below the number: 21 lands
    // on row 22, whose id differs, so the type is unknown. A number above the last row gives the
    // end, which is tested before the row is read.
    const auto row = std::ranges::lower_bound(Types, type, {}, &TypeRow::id);
    const bool isKnown = row != std::end(Types) && row->id == type;
    if (isKnown) name = row->name;
    return isKnown;
}

bool EngineGlue::VersionCheck(const PString& module, const PString& stamp, PString& message) {
    // Stamps of modules with another name are not judged here and pass; a derived class can check
    // its own. The message is written only on refusal.
    if (module != ModuleName || stamp == BuildStamp) return true;
    message.Format("Bindforge engine-glue version mismatch. My version is:\n\n%s\n\nBut the file's version is:\n\n%s",
                   BuildStamp, stamp);
    return false;
}
