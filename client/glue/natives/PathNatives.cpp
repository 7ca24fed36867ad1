// Scripts look for ways, and are told where somebody goes one after the other.

#include "client/glue/containers/ScriptList.h"
#include "client/physics/paths/PathCache.h"

// What all finders have in common, of the one kind that scripts make.
template <>
struct NativeClass<PathFinder> {
    // The base finder borrows the type id of PathFinder_Normal, so functions written for
    // PathFinder accept the objects scripts really hold. It is the address of the id that is kept,
    // not its value.
    static constexpr const uint32_t* Id = &GlueIdOf<PathFinder_Normal>;
    // The record is read as a PathFinder_Normal first and the pointer then converted to its base.
    // Reading it as a PathFinder directly would skip that conversion.
    static PathFinder* From(const OrnObjectRecord& record) { return NativeClass<PathFinder_Normal>::From(record); }
};

namespace {

// One cache serves the FindPath calls of all scripts, so its search memory is shared between them.
// The other natives of the cache use static functions and don't touch this object.
PathCache paths;  // its search keeps what memory it needed

// The numbers start at 3, so an entry's number isn't its place in the array.
constexpr NativeMethod PathMethods[] = {
    {3, "Find", Plain<[](OrnContext& context, const Path& path, OrnReferred<RList> out) {
         // The positions are worked out before the script's list is touched. A path that yields
         // none leaves that list empty and returns 0.
         std::vector<Position> places;
         path.ToPositions(places);
         // Without this the places of an earlier call would stay in front of the new ones.
         out->Clear();
         for (const Position& each : places)
             out->Append(NativeCall::NewObject(context.Machine(), each));
         return static_cast<int32_t>(!places.empty());
     }>},
    {4, "GetLength", Plain<[](const Path& path) { return static_cast<uint32_t>(path.nodes.size()); }>},
    {5, "IsEmpty", Plain<[](const Path& path) { return path.nodes.empty(); }>},
    {6, "GetStartNode", Getter<&Path::startNode>},
    {7, "GetEndNode", Getter<&Path::endNode>},
    {8, "GetID", Plain<[](const Path& path) { return static_cast<int64_t>(path.id); }>},
    {9, "SetStartNode", Setter<&Path::startNode>},
    {10, "SetEndNode", Setter<&Path::endNode>},
    {11, "SetID", Plain<[](Path& path, int64_t id) { path.id = static_cast<uint64_t>(id); }>},
    {12, "ToText", Plain<[](const Path& path) {
         PString text;
         path.Describe(text);
         return text.ToWide();
     }>},
};

// The field is a template argument, so one set of functions serves three fields of the finder. Set
// replaces the bits and Add keeps the old ones: 5 with 2 added is 7. Test returns the bits in
// common rather than true or false, so 6 tested with 3 gives 2.
template <uint32_t PathFinder::*flags>
struct FlagsOf {
    static constexpr NativeFunction Set = Setter<flags>;
    static constexpr NativeFunction Add = Plain<[](PathFinder& finder, uint32_t bits) { finder.*flags |= bits; }>;
    static constexpr NativeFunction Test =
        Plain<[](const PathFinder& finder, uint32_t bits) { return finder.*flags & bits; }>;
};
using ResultKinds = FlagsOf<&PathFinder::resultKinds>;
using Reserved = FlagsOf<&PathFinder::reserved>;
using CandidateFilter = FlagsOf<&PathFinder::candidateFilter>;

// Setters for what each finder has, to be called before PathCache's FindPath. GetFilterEntry
// belongs after it, since it reads the results that the search left in the finder.
constexpr NativeMethod FinderMethods[] = {
    {1, "SetStartNode", Member<&PathFinder::SetStartNode>},
    {2, "SetStartPosition", Member<&PathFinder::SetStart>},
    {3, "SetEndNode", Member<&PathFinder::SetGoalNode>},
    {4, "SetEndPosition", Member<&PathFinder::SetGoal>},
    // What the last search found, by its kind.
    {5, "GetFilterEntry", Plain<[](const PathFinder& finder, uint32_t kind, OrnReferred<Path> out) {
         // When there is no path of that kind, the script's path keeps what it held and the answer
         // is false. Otherwise it gets a copy, not a view into the finder's results.
         const Path* const found = finder.Results().Find(kind);
         if (found) *out = *found;
         return found != nullptr;
     }>},
    {6, "SetFlags1", ResultKinds::Set},
    {7, "AddFlags1", ResultKinds::Add},
    {8, "TestFlags1", ResultKinds::Test},
    {9, "SetFlags2", Reserved::Set},
    {10, "AddFlags2", Reserved::Add},
    {11, "TestFlags1", ResultKinds::Test},
    {12, "SetFlags3", CandidateFilter::Set},
    {13, "AddFlags3", CandidateFilter::Add},
    {14, "Touch", Plain<[](const PathFinder&) {}>},
};

constexpr NativeMethod NormalMethods[] = {
    {1, "SetN2", Setter<&PathFinder_Normal::costLimit>},
    {2, "SetN1", Setter<&PathFinder_Normal::distanceLimit>},
    {3, "SetN3", Setter<&PathFinder_Normal::maxNodeClass>},
    {4, "SetLandblock", Plain<[](PathFinder_Normal& finder, uint32_t cellId) {
         // The restriction is switched on together with the block it refers to. Nothing in this
         // table switches it off again.
         finder.restrictBlock = 1;
         // Dividing by this power of two drops the low bits of the cell id, so any cell of a block
         // gives the same number.
         finder.block = cellId / (1 << LandDefs::BlockShift);
     }>},
    {5, "SetN4", Setter<&PathFinder_Normal::checkClearance>},
    {6, "SetN5", Setter<&PathFinder_Normal::heedsGuards>},
    {7, "SetFloat", Setter<&PathFinder_Normal::randomFactor>},
    {8, "SetN6", Setter<&PathFinder_Normal::inverted>},
    {9, "SetLimit1", Plain<[](PathFinder_Normal& finder, float metres) { finder.SetAgentHeight(metres); }>},
    {10, "SetLimit2", Plain<[](PathFinder_Normal& finder, float metres) { finder.SetAgentWidth(metres); }>},
};

// GetNodeID returns no id that GetNodeData could take. With class 3 and a flagA of 1 it gives 3 +
// 65536 = 65539. The two other entries turn their fields into plain numbers.
constexpr NativeMethod PathNodeMethods[] = {
    // Its class, and a flag in the upper half.
    {1, "GetNodeID", Plain<[](const PathNodeData& node) { return uint32_t{node.nodeClass} | node.flagA << 16u; }>},
    {2, "GetValue1", Plain<[](const PathNodeData& node) { return uint32_t{node.isGuarded}; }>},
    {3, "GetValue2", Plain<[](const PathNodeData& node) { return uint32_t{node.isNarrow}; }>},
};

// StaticReceiver stands where the object would be, since scripts call these without one. FindPath
// takes the script's own finder by reference, so what the search leaves there can be read from the
// finder afterwards.
constexpr NativeMethod CacheMethods[] = {
    {1, "FindPath", Plain<[](StaticReceiver, OrnReferred<PathFinder> finder) { return paths.FindPath(*finder); }>},
    {2, "FindNode", Plain<[](StaticReceiver, const Position& place) { return PathCache::NodeIdAtPosition(place); }>},
    {3, "GetNodeDataFor", Plain<[](StaticReceiver, const Position& place, OrnReferred<PathNodeData> out) {
         // The id found for the place goes straight into the lookup, so the answer is that of
         // GetNodeData alone.
         return PathCache::GetNodeData(PathCache::NodeIdAtPosition(place), *out);
     }>},
    {4, "GetNodeData", Plain<[](StaticReceiver, uint32_t id, OrnReferred<PathNodeData> out) {
         return PathCache::GetNodeData(id, *out);
     }>},
    {5, "GetNodePosition", Plain<[](StaticReceiver, uint32_t id, OrnReferred<Position> out) {
         CellOrigin place;
         // Leaves before anything is written, so the script's position stays as it was when the
         // node has no placement.
         if (!PathCache::GetNodePlacement(id, place)) return false;
         *out = place.ToPosition();
         return true;
     }>},
    {6, "GetStatsText", Plain<[](StaticReceiver, OrnReferred<wpstring> out) { *out = u"PathCache: "; }>},
    {7, "GetDebugText", Plain<[](StaticReceiver, OrnReferred<wpstring> out) { out->Clear(); }>},
    {8, "GetNodeText", Plain<[](StaticReceiver, uint32_t id, OrnReferred<wpstring> out) {
         PString text;
         // Kept apart because the text can only be converted after this call has filled it. The
         // text is handed over even when the answer is 0, unlike the position in GetNodePosition.
         const bool isThere = PathCache::DumpMap(id, text);
         *out = text.ToWide();
         return static_cast<int32_t>(isThere);
     }>},
    {9, "GetLandblockBase", Plain<[](StaticReceiver, uint32_t cellId) { return cellId | LandDefs::LandBlockIndex; }>},
};

// Objects at namespace scope are built from top to bottom within a file, so the three types come
// before the functions that belong to them.
const GlueType<Path> path(81, "Path");
const GlueType<PathFinder_Normal> finder(83, "PathFinder_Normal");
const GlueType<PathNodeData> node(84, "PathNodeData");
const NativesOf<Path> pathNatives(PathMethods);
// The finder's functions are split over two families with the same name: 82 for what PathFinder
// has and 83 for PathFinder_Normal. Both tables count from 1, so they can't simply be joined into
// one.
const NativeType pathSettings(82, "PathFinder_Normal", FinderMethods);  // called like the finder's own
const NativesOf<PathFinder_Normal> finderNatives(NormalMethods);
const NativesOf<PathNodeData> nodeNatives(PathNodeMethods);
// Scripts hold no PathCache objects, so the family gets its number and name here instead of from a
// GlueType.
const NativeType PathCacheFamily(85, "PathCache", CacheMethods);

}  // namespace
