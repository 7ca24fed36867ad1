/*
 * Shows the tall things of far land blocks as upright cards, with pictures taken of the things
 * themselves. Update comes first in a frame: it follows the centre block, learns within a time
 * limit what stands around, rebuilds the cards when something has changed and takes pictures.
 * TakeOver may then add cards for single objects, and Draw shows both sorts; the next Update drops
 * what TakeOver gathered. FollowLight asks for new pictures when the light changes. A kind's
 * number ties it all together: it fixes the cells that TakePicture fills and AddCard reads.
 */
#include "client/scene/picture/FarThings.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "client/data/FetchData.h"
#include "client/render/RenderDevice.h"
#include "client/render/geometry/Quads.h"
#include "client/scene/terrain/LandVertices.h"
#include "core/GameClock.h"

namespace {

constexpr float Tall = 3.5f;  // metres; what is lower is hardly seen from so far
// The whole texture is 1024 by 1024 points, and 256 cells with four to a kind leave room for 64
// kinds. Over the five levels a cell shrinks from 64 points to 4, so its edges still fall between
// points.
constexpr uint32_t Cell = 64, Columns = 16, Rows = 16, Sides = 4, Levels = 5;  // of the pictures; a kind has four cells
constexpr uint32_t MostKinds = Columns * Rows / Sides;
constexpr float Covered = 0.4f;  // of a point of a picture, for it to be drawn. Where nothing is, the alpha is a half
constexpr double Appearing = 1;  // seconds until things that have come near are seen whole
// Of a frame. The end of a journey hides more than the open land does.
constexpr double MostInSight = 0.0015, MostHidden = 0.02;

// The farther a wood is, the fewer trees make it: half of them at last. Which of them stay does not depend on the
// distance.
bool IsLeftOut(size_t number, int32_t x, int32_t y) {
    // Nothing goes up to 3.5 blocks away, a quarter at 5.5 and half from 7.5 on. Number 0 has rank
    // 0 and goes first; number 2 has rank 0.236 and goes at about 5.4 blocks; number 1, with
    // 0.618, stays. As a rank is fixed, a tree that is gone at one distance is gone at all greater
    // ones.
    constexpr float Everything = 3.5f, LostByBlock = 0.125f, Golden = 0.61803399f;  // which spreads numbers evenly
    const float lost = (std::hypot(static_cast<float>(x), static_cast<float>(y)) - Everything) * LostByBlock;
    const float rank = static_cast<float>(number) * Golden;
    return rank - std::floor(rank) < std::min(lost, 0.5f);
}

MaterialLayer MakeLayer(const LandShade& shade, uint32_t cloudSet) {
    using Argument = platform::TextureArgument;
    using Operation = platform::TextureOperation;
    MaterialLayer layer;
    TextureRef& stage = layer.stages.emplace_back();
    // The corner's colour tints the picture, while the alpha comes from the picture alone, so that
    // a tint cannot change the outline.
    stage.SetColor(Operation::Modulate, Argument::Texture, Argument::Diffuse);
    stage.SetAlpha(Operation::SelectArgument1, Argument::Texture, Argument::Diffuse);
    stage.SetAddress(platform::TextureAddress::Clamp);
    layer.hasAlphaTest = 1;
    // Coverage from 0 to 1 lies in the alpha from 0.5 to 1, so 0.4 becomes a threshold of 0.7.
    layer.alphaWave = Waveform(0.5f + 0.5f * Covered);
    layer.cullMode = platform::CullMode::None;
    shade.AddClouds(layer, cloudSet);
    return layer;
}

}  // namespace

// Forgets where things stand but keeps the kinds and their pictures, which serve elsewhere too. A
// centre of 0 makes the next Update treat the place as newly reached.
void FarThings::Clear() {
    blocks.clear();
    growth = {};
    nearBlocks.clear();
    knowsAll = false;
    centre = 0;
}

// --- what stands where ----------------------------------------------------------------------------------------------

// Two houses from one setup have their own pictures, and any others those of whoever stands more like them. What grows
// turns as its pictures do.
const FarThings::Kind* FarThings::KindOf(DataID setup, bool isGrown, float heading) {
    // Picks the known kind of this setup whose heading is nearest, and makes another when that one
    // will not do. Things keep the pointer, which stays good as kinds are added, since a multimap
    // does not move its elements.
    constexpr ptrdiff_t MostTurns = 2;
    constexpr float Alike = 15;  // degrees
    const auto [first, end] = kinds.equal_range(setup);
    // The remainder lies between -180 and 180, so headings of 350 and 10 degrees are 20 apart and
    // not 340.
    const auto turned = [heading](const auto& each) {
        return std::fabs(std::remainder(each.second.heading - heading, 360.0f));
    };
    const auto known = std::ranges::min_element(first, end, {}, turned);
    if (known != end) {
        const Kind& kind = known->second;
        // A kind without an object marks a setup that was turned down before.
        if (!kind.object) return nullptr;
        // With houses known at 0 and 100 degrees, a third at 200 takes the pictures of the second,
        // which is 100 degrees off where the first is 160.
        if (isGrown || kind.isGrown || turned(*known) < Alike || std::distance(first, end) >= MostTurns ||
            kindCount == MostKinds)
            return &kind;
    }
    // Stored before the checks, so that a setup that fails them is remembered and its object is
    // not created again for the next thing.
    Kind& kind = kinds.emplace(setup, Kind())->second;
    if (kindCount == MostKinds || TypeOfDataID(setup) != SetupData::Type) return nullptr;
    auto object = LooseBody::Create(setup, {1, 1, 1});
    const BBox box = object ? object->GetScaledBox() : BBox();
    if (!object || box.max.z <= Tall) return nullptr;
    // Twice the farthest corner's distance from the origin, so that the thing fits from every side
    // with its origin in the middle. A box from -1 to 3 and from -2 to 2 gives about 7.2.
    for (const float x : {box.min.x, box.max.x}) {
        for (const float y : {box.min.y, box.max.y})
            kind.wide = std::max(kind.wide, 2 * std::hypot(x, y));
    }
    kind.high = box.max.z;
    kind.heading = heading;
    // Counted here, after the checks, so that a setup that was turned down takes up no cells.
    kind.number = kindCount++;
    kind.isGrown = isGrown;
    kind.object = std::move(object);
    wantsPictures = true;
    return &kind;
}

// True when all is known that stands on the block.
bool FarThings::GrowSome(DataID id) {
    // The block at work is kept in growth from call to call, and another id starts afresh. A call
    // generates one column of scenery; when no column is left, the next call turns the instances
    // into things. A block whose land cannot be fetched is entered as empty at once, so that
    // LookAround passes it by.
    if (growth.id != id) {
        growth = {.id = id, .land = FetchData<LandBlock>(id), .info = {}, .scenery = {}};
        if (growth.land) growth.land->PrepareScenes();
        if (growth.land && growth.land->blockInfoId) growth.info = FetchData<LandBlockInfo>(growth.land->blockInfoId);
        if (growth.info) growth.scenery.CreateInfoInstances(*growth.info);
    }
    if (growth.land && growth.columns < LandDefs::VerticesPerBlockSide()) {
        growth.scenery.GenerateScenery(*growth.land, growth.columns++);
        return false;
    }
    blocks.emplace(id, TallThings());
    growth = {};
    return true;
}

FarThings::Block FarThings::TallThings() {
    Block block;
    for (const SceneryInstance& each : growth.scenery.Instances()) {
        if (each.isPlacementRecord || (each.desc && each.desc->kind != LandBlockInfo::Static)) continue;
        if (!each.frame.IsValid() || !LandDefs::IsWithinReach(each.frame.origin)) continue;
        const auto& [x, y, z] = each.frame.origin;
        // What is generated counts as unturned, so that a whole wood shares one kind.
        const float heading = each.isGenerated ? 0 : each.frame.GetHeading().GetDegrees();
        const DataID setup = each.desc ? each.desc->sourceId : each.objectId;
        if (each.isGenerated) plants.insert(setup);
        const Kind* const kind = KindOf(setup, each.isGenerated, heading);
        if (!kind) continue;
        Thing& thing = block.things.emplace_back(Thing{kind, x, y, 0, each.scale.z, kind->heading});
        if (each.isGenerated) continue;
        // Kept as a height above the finest ground, because Build sets the thing on coarser
        // ground. At 25 over ground at 20 it stands 5 above, and comes to 23 where the coarse
        // ground is at 18.
        thing.above = z - LandBlockRenderer::FarHeightAt(*growth.land, 1, x, y);
        // A house keeps its own heading, which may differ from that of its pictures; AddCard picks
        // the side by it. What grows keeps the heading of the pictures.
        if (!kind->isGrown) thing.heading = heading;
    }
    return block;
}

// A few blocks at a time, the nearest first. True when the last one has become known.
bool FarThings::LookAround() {
    constexpr size_t JustArrived = 30;
    // Until 30 blocks are known a call may take 20 milliseconds, afterwards 1.5.
    const double end = GameClock::Now() + (blocks.size() < JustArrived ? MostHidden : MostInSight);
    for (int32_t ring = 0; ring <= reach; ring++) {
        for (int32_t x = -ring; x <= ring; x++) {
            // Walks the rim of the ring alone: both outer columns in full, and the two ends of
            // those between. Ring 2 gives 5 + 5 + 3 * 2 = 16 blocks.
            for (int32_t y = -ring; y <= ring; y += std::abs(x) == ring ? 1 : std::max(2 * ring, 1)) {
                const DataID id = LandDefs::LandBlockIdAtOffset(centre, x, y);
                if (!id || blocks.contains(id)) continue;
                // The clock is read after a step, so even a late call gets one column further.
                // What is unfinished waits in growth.
                while (!GrowSome(id)) {
                    if (GameClock::Now() > end) return false;
                }
            }
        }
    }
    knowsAll = true;
    return true;
}

bool FarThings::IsNear(DataID block, int32_t radius) const {
    // Measured along the axes, so the near blocks form a square. The half block keeps the
    // comparison off the exact distances: radius 1 takes in offsets of one block and leaves out
    // those of two.
    const Vector away = LandDefs::BlockOffset(centre, block);
    return std::max(std::fabs(away.x), std::fabs(away.y)) <
           (static_cast<float>(radius) + 0.5f) * LandDefs::BlockLength();
}

// Who has just arrived sees no cards around him, whatever has to come still.
void FarThings::Arrive(int32_t radius) {
    nearBlocks.clear();
    for (int32_t x = -radius; x <= radius; x++) {
        // The time is set back by two seconds, so the one second of appearing is already over and
        // Build leaves out the cards of these blocks at once.
        for (int32_t y = -radius; y <= radius; y++)
            nearBlocks.emplace(LandDefs::LandBlockIdAtOffset(centre, x, y), GameClock::GameTime() - 2 * Appearing);
    }
}

// True when others than before are drawn themselves.
bool FarThings::FollowNearBlocks(const LandscapeDrawObject& land) {
    const double now = GameClock::GameTime();
    const size_t gone = std::erase_if(nearBlocks, [&](const auto& each) { return !IsNear(each.first, land.Radius()); });
    for (const LandscapeBlock* const block : land.Window()) {
        // A block that is already known keeps its first time, or its second of appearing would
        // begin anew with every frame.
        if (block && block->IsPrepared()) nearBlocks.try_emplace(block->BlockId() | LandDefs::LandBlockIndex, now);
    }
    const auto count = static_cast<size_t>(
        std::ranges::count_if(nearBlocks, [now](const auto& each) { return now > each.second + Appearing; }));
    // The count alone does not suffice: when one block leaves as another has fully appeared, it
    // stays the same though the cards must change.
    return std::exchange(leftOut, count) != count || gone > 0;
}

void FarThings::Update(RenderFrame& frame, const LandscapeDrawObject& land) {
    takenOver.clear();
    if (!land.Center()) return;
    const uint32_t middle = land.Center() | LandDefs::LandBlockIndex;
    const uint32_t before = std::exchange(centre, middle);
    const int32_t seen = land.FineRadius() + land.Radius();
    // The exchange stands first, so that reach is set even when the block has changed too.
    bool isNew = std::exchange(reach, seen) != seen || before != middle;
    if (isNew) knowsAll = false;
    // A step into a neighbouring block is walking, and the cards give way gradually; anything
    // farther, or no centre before, is an arrival.
    if (!before || !IsNear(before, 1)) Arrive(land.Radius());
    // LookAround answers true at the last block, so newly learnt blocks do not each cause a
    // rebuild.
    if (!knowsAll) isNew |= LookAround();
    isNew |= FollowNearBlocks(land);
    const LandShade& shade = land.Shade();
    // The corners carry their places in the clouds, so new clouds need new cards as well as a new
    // material.
    if (std::exchange(clouds, shade.clouds) != shade.clouds) {
        isNew = true;
        if (pictures) MakeMaterial(shade);
    }
    if (isNew) Build(land);
    // Once the device has released one of the textures, all are dropped. Draw then shows nothing
    // until a full round of pictures has been taken.
    const bool isLost = target && (target->IsReleased() || depth->IsReleased() || (pictures && pictures->IsReleased()));
    if (isLost) target = pictures = {};
    wantsPictures |= isLost;
    if (wantsPictures || isTakingPictures) TakePictures(frame, shade);
}

// --- cards ----------------------------------------------------------------------------------------------------------

void FarThings::Build(const LandscapeDrawObject& land) {
    // The cards are parted by direction, so that Draw can pass over those out of sight.
    for (auto& sector : sectors)
        sector = std::make_unique<Sector>();
    cards.clear();
    const double now = GameClock::GameTime();
    const Vector middle{LandDefs::BlockLength() / 2, LandDefs::BlockLength() / 2, 0};
    std::erase_if(blocks, [&](const auto& each) {
        const Vector away = LandDefs::BlockOffset(centre, each.first) / LandDefs::BlockLength();
        const float distance = std::max(std::fabs(away.x), std::fabs(away.y));
        // Blocks are kept to twice the reach, so that walking to and fro does not mean growing
        // them again. With a reach of 10, those more than 20 blocks away go.
        return distance > static_cast<float>(2 * reach);
    });
    for (int32_t x = -reach; x <= reach; x++) {
        for (int32_t y = -reach; y <= reach; y++) {
            const DataID id = LandDefs::LandBlockIdAtOffset(centre, x, y);
            const auto known = blocks.find(id);
            const auto close = nearBlocks.find(id);
            // During its second of appearing a near block still has its cards, so that no gap
            // shows before the things themselves are whole.
            if (known == blocks.end() || (close != nearBlocks.end() && now > close->second + Appearing)) continue;
            const auto ground = known->second.things.empty() ? RefHandle<LandBlock>() : FetchData<LandBlock>(id);
            if (!ground) continue;
            const Vector offset = LandDefs::BlockOffset(centre, id);
            const int32_t step = land.VertexStep(x, y);
            size_t count = 0;
            for (const Thing& each : known->second.things) {
                // The number counts what grows and is not left to shift with the houses, which all
                // stay.
                if (each.kind->isGrown && IsLeftOut(count++, x, y)) continue;
                // The ground's height is taken at the coarseness in which the land is drawn there,
                // or the card would float or sink.
                const float height = LandBlockRenderer::FarHeightAt(*ground, step, each.x, each.y) + each.above;
                const Vector place = offset + Vector{each.x, each.y, height};
                const auto first = static_cast<uint32_t>(cards.size());
                // The card faces the middle of the centre block and not the viewer, so it can stay
                // as it is until the centre changes.
                const float heading = AddCard(land, each, place, (place - middle).Horizontal().Normalized(), {}, cards);
                // The remainder brings a heading of exactly 360 back to sector 0.
                Sector& sector = *sectors[static_cast<size_t>(heading / 360 * SectorCount) % SectorCount];
                for (uint32_t corner = first; corner < first + 4; corner++)
                    sector.bounds.AddPoint(cards[corner].position);
                sector.corners.insert(sector.corners.end(), {first, first + 1, first + 2, first, first + 2, first + 3});
            }
        }
    }
    // Without sectors Draw skips the far cards, so the old vertices are not drawn with indices
    // that no longer fit.
    if (cards.empty() || !vertices.Init(static_cast<uint32_t>(cards.size()), CardVertex::Format)) {
        std::ranges::fill(sectors, nullptr);
        return;
    }
    std::memcpy(vertices.LockVertices(0, vertices.Count()), cards.data(), cards.size() * sizeof(CardVertex));
    vertices.UnlockVertices(true);
    for (const auto& sector : sectors)
        FillIndices(sector->indices, std::exchange(sector->corners, {}), cards.size());
}

float FarThings::AddCard(const LandscapeDrawObject& land, const Thing& thing, const Vector& place, const Vector& way,
                         const RGBAColor& light, std::vector<CardVertex>& out) const {
    constexpr float Turn = 360, Sunk = 0.2f;
    const float heading = Heading::FromOffset(way).GetDegrees();
    // Two whole turns are added so that the number is not negative when it is cast. Seen along 80
    // degrees, an unturned thing gives 800 / 90, rounded to 9, and so side 1, which was taken
    // along 90.
    const float side = std::round((heading - thing.heading + 2 * Turn) / (Turn / Sides));
    // Kind 18 has column 2 and rows 4 to 7; its side 1 is in row 5.
    const uint32_t column = thing.kind->number % Columns,
                   row = thing.kind->number / Columns * Sides + static_cast<uint32_t>(side) % Sides;

    // No two trees of a wood are alike.
    const float chance = std::sin(thing.x * 12.9f + thing.y * 78.2f) * 0.5f + 0.5f;
    // The chance comes from the place alone, so a thing keeps its shade when the cards are
    // rebuilt. At a chance of 0 blue falls to 0.74 and green to 0.86, which shifts the hue as well
    // as the brightness.
    const auto shade = [chance](float least) { return least + (1 - least) * chance; };
    const uint32_t color = PackClamped({light.r * shade(0.84f), light.g * shade(0.86f), light.b * shade(0.74f), 1});

    const Vector right = Vector{way.y, -way.x, 0} * (thing.kind->wide * thing.size / 2);
    for (uint32_t corner = 0; corner < 4; corner++) {
        // The corners run low left, low right, high right, high left, which is the order the
        // triangles in Build count on.
        const bool isHigh = corner >> 1, isRight = isHigh != (corner & 1);  // around it
        // The foot goes 0.2 metres into the ground, so that no gap shows beneath it on a slope.
        const Vector at =
            place + right * (isRight ? 1 : -1) + Vector{0, 0, isHigh ? thing.kind->high * thing.size : -Sunk};
        // Rows count downwards in the texture, so the low corners take the cell's lower edge.
        out.push_back({at, color, static_cast<float>(column + isRight) / Columns,
                       static_cast<float>(row + !isHigh) / Rows, land.GetCloudPlace(Position(centre, Frame(at, {})))});
    }
    return heading;
}

bool FarThings::TakeOver(RenderFrame& frame, const LandscapeDrawObject& land, const IDrawnObject& object,
                         float distance) {
    // Answers true when a card has been added for the object. That needs finished pictures, a
    // grown kind and room in the buffer, whose size the limit on takenOver matches.
    constexpr float Sharp = 0.2f;  // of half the viewport: up to there, a picture of a cell's pixels is no less sharp
    const IDrawnObject::Likeness thing = object.GetLikeness();
    if (!pictures || !thing.setup || takenOver.size() >= 4 * MostTakenOver) return false;
    const auto known = kinds.find(thing.setup);
    if (known == kinds.end() || !known->second.isGrown) return false;
    const Kind& kind = known->second;
    // For a thing 10 metres in its greater measure and a magnification of 1, the card serves from
    // 50 metres on.
    if (distance * Sharp < frame.Magnification() * thing.size * std::max(kind.wide, kind.high)) return false;
    const Position& position = object.GetWorldPosition();
    const auto& [x, y, z] = position.frame.origin;
    // These cards are made anew for the frame, so they can face the viewer himself; their places
    // still count from the centre block, as Draw expects.
    const Vector way = position.frame.origin + LandDefs::BlockOffset(frame.Viewer().cellId, position.cellId) -
                       frame.Viewer().frame.origin;
    AddCard(land, {&kind, x, y, 0, thing.size}, position.frame.origin + LandDefs::BlockOffset(centre, position.cellId),
            way.Horizontal().Normalized(), object.ColorIn(frame), takenOver);
    return true;
}

void FarThings::DrawTakenOver() {
    // Four corners make a card and a card two triangles: 12 corners give 6 triangles and a highest
    // index of 11.
    const auto count = static_cast<uint32_t>(takenOver.size());
    if (count == 0) return;
    // The buffer is made at its full size on first use and filled again from the start later.
    if (takenOverVertices.Count() == 0) {
        if (!takenOverVertices.Init(4 * MostTakenOver, CardVertex::Format, false)) return;
        FillQuads(quads, MostTakenOver);
    }
    std::memcpy(takenOverVertices.LockVertices(0, count), takenOver.data(), count * sizeof(CardVertex));
    takenOverVertices.UnlockVertices(false);
    takenOver.clear();
    (void)takenOverVertices.DrawIndexedRange(quads, 0, count / 2, {.material = material, .highestIndex = count - 1});
}

void FarThings::Draw(RenderFrame& frame) {
    if (!pictures) return;
    // The cards' places count from the centre block, so it has to be the origin, with no further
    // transformation.
    frame.SetOriginCell(centre);
    frame.SetWorldMatrix({});
    ClipPoint least, most;
    for (const auto& sector : sectors) {
        if (sector && sector->indices.Count() && frame.IsBoxVisible(sector->bounds, least, most))
            vertices.DrawIndexed(sector->indices, {.material = material});
    }
    DrawTakenOver();
}

// --- pictures -------------------------------------------------------------------------------------------------------

void FarThings::FollowLight(const LightingEnvironment& environment) {
    constexpr float Unnoticed = 0.02f, AtOnce = 0.15f;  // as when somebody sets the clock
    const LightRecord& light = environment.Light();
    RGBAColor newSun = light.sunColor;
    for (const auto channel : {&RGBAColor::r, &RGBAColor::g, &RGBAColor::b})
        newSun.*channel *= light.sunIntensity;
    const RGBAColor newAmbient = environment.GetAmbient();
    const Vector newRays = environment.Sun().Normalized();
    const auto difference = [](const RGBAColor& a, const RGBAColor& b) {
        return std::max({std::fabs(a.r - b.r), std::fabs(a.g - b.g), std::fabs(a.b - b.b)});
    };
    // Opposite rays differ by 2, so half of that puts their change on the scale of the colours.
    const float change =
        std::max({difference(ambient, newAmbient), difference(sun, newSun), (rays - newRays).Length() / 2});
    // The stored light stays as it was, so slow changes add up until they count.
    if (change < Unnoticed) return;
    // A great change breaks off the round at work and has the next one done in one go. A smaller
    // one lets the round finish, and wantsPictures then starts another.
    if (change > AtOnce) {
        isHurried = true;
        isTakingPictures = false;  // of the light before
    }
    ambient = newAmbient;
    sun = newSun;
    rays = newRays;
    wantsPictures = true;
}

// The old ones serve until all new ones are there.
void FarThings::TakePictures(RenderFrame& frame, const LandShade& shade) {
    constexpr RGBAColor Nothing{0.2f, 0.21f, 0.15f, 1};  // as dark as leaves, for their edges
    RenderDevice* const device = RenderDevice::Get();
    if (!device || !device->Capabilities().renderTextures || kindCount == 0) return;
    if (!target) {
        // A new target holds nothing, so a round that was under way must begin again.
        isTakingPictures = false;
        target = device->CreateTexture();
        const auto code = static_cast<uint32_t>(device->Formats().alpha);
        depth = device->CreateDepthSurface(Cell * Columns, Cell * Rows);
        if (!depth || !target->Create2D(Cell * Columns, Cell * Rows, 1, code, Texture::RenderTarget)) {
            target = {};
            return;
        }
    }
    const bool isBeginning = !std::exchange(isTakingPictures, true);
    if (isBeginning) {
        // Cleared at the beginning and not at the end, so that a wish that comes up during the
        // round leads to another.
        wantsPictures = false;
        for (auto& [id, kind] : kinds)
            kind.isPictured = false;
    }
    // The target is cleared at the beginning of a round alone; later calls add to what is already
    // there.
    if (!frame.BeginTexture(*target, depth.Get(), isBeginning ? &Nothing : nullptr)) return;
    constexpr uint32_t Colors = 7, All = 15;
    constexpr double AllOfThem = 1000;  // woods would shine as by day in the night
    device->SetFog(false, {}, 0, 1000);
    // The alpha must be written too, as the cards' outline is cut by it. It is switched off again
    // below for what is drawn afterwards.
    device->SetColorWriteEnable(All);
    const double end = GameClock::Now() + (!pictures ? MostHidden : isHurried ? AllOfThem : MostInSight);
    isTakingPictures = false;
    for (auto& [id, kind] : kinds) {
        if (!kind.object || kind.isPictured) continue;
        // Stays true when time runs out before a picture that is still due, and is false after the
        // loop when the round is complete.
        isTakingPictures = GameClock::Now() > end;
        if (isTakingPictures) break;
        TakePicture(frame, kind);
    }
    device->SetColorWriteEnable(Colors);
    frame.EndTexture();
    if (isTakingPictures) return;
    isHurried = false;
    // Draw reads the copy and not the target, which is why a half-finished round is not seen.
    if (!CopyPictures()) pictures = {};
    MakeMaterial(shade);
}

void FarThings::MakeMaterial(const LandShade& shade) {
    material.layers = {MakeLayer(shade, CardVertex::CloudSet)};
    // The material holds the texture, so it must be set again after pictures has been replaced or
    // dropped.
    material.layers[0].stages[0].SetTexture(pictures);
}

void FarThings::TakePicture(RenderFrame& frame, Kind& kind) const {
    constexpr float Depth = 60;
    const uint32_t outdoors = (centre & LandDefs::BlockMask) | LandDefs::FirstOutdoorCell;
    for (uint32_t side = 0; side < Sides; side++) {
        // Side 1 of kind 18 goes to the cell at 128, 320: the same column and row that AddCard
        // works out.
        RenderDevice::Get()->SetViewport(kind.number % Columns * Cell, (kind.number / Columns * Sides + side) * Cell,
                                         Cell, Cell);
        Frame eye;
        // The eye turns by a quarter for each side while the thing keeps its heading.
        eye.SetHeading(Heading(kind.heading + static_cast<float>(side) * 360 / Sides));
        CameraView camera;
        camera.isOrthographic = true;
        camera.current = Position(outdoors, eye);
        frame.SetCamera(camera);
        // Width and height are those of the card, so the picture is not distorted on it. The eye
        // stands at the thing's own origin, and the box therefore reaches 60 metres behind it as
        // well as ahead.
        frame.SetOrthographicBox({-kind.wide / 2, 0, -Depth}, {kind.wide / 2, kind.high, Depth});
        Frame place;
        place.SetHeading(Heading(kind.heading));
        kind.object->SetPosition(Position(outdoors, place));
        kind.object->Draw(frame);
    }
    kind.isPictured = true;
}

// With levels, for what is far away.
bool FarThings::CopyPictures() {
    const auto code = static_cast<uint32_t>(RenderDevice::Get()->Formats().alpha);
    Texture staging;
    RefHandle<Surface> from = target->GetLevelSurface(0);
    if (!from || !staging.Create2D(Cell * Columns, Cell * Rows, Levels, code, Texture::InMemory)) return false;
    // Each level is made from the one before it, the first from the target.
    for (uint32_t level = 0; level < Levels; level++) {
        const RefHandle<Surface> to = staging.GetLevelSurface(level);
        if (!to || !to->CopyFrom(*from)) return false;
        from = to;
    }
    // The texture is created once and then refilled. Should creating it fail, the caller drops it.
    if (!pictures) {
        pictures = RenderDevice::Get()->CreateTexture();
        if (!pictures->Create2D(Cell * Columns, Cell * Rows, Levels, code, 0)) return false;
    }
    return pictures->UpdateFrom(staging);
}
