// Movements as strips of pictures: a row for each, over its cycle, or over values of motion parameters.
//
//     show animation walk.png villager.set walk.anm run.anm
//     show animation wave.png villager.set walk.anm,wave.anm                          # one over the other
//     show animation grid.png villager.set Ahead=0..4.6 Turn=-40..40 move.cube        # columns, and rows
//     show animation look.png villager.set look=-1,1,1.2 stand.anm,aim.amod           # at a point
//     show animation lean.png villager.set slope=0.3,0 stand.anm,lean.amod
//     show animation idle.png villager.set seconds=24 idle.amod
//
//     show animation face.png villager.set columns=1 from=30 closer=1.65,0.4 stand.anm          # so high, and so much
//
// The ground has a line each quarter of a metre. With speed=1.4 it goes by, and feet stay on their lines.

#include <cstdio>
#include <cstring>
#include <optional>

#include "client/data/EnumNames.h"
#include "client/render/frame/RenderFrame.h"
#include "client/render/meshes/Mesh.h"
#include "core/ids/Enumerations.h"
#include "tools/show/FigureView.h"
#include "tools/show/RenderStage.h"
#include "tools/show/Verb.h"
#include "tools/show/anim/PlayedFigure.h"

namespace {

// Draws one picture in which each movement from the command line becomes a strip of cells.
// ShowAnimation opens the data, and ReadRows turns the words into rows, each with its own copy of
// the wishes told so far. For each row Strip::Draw makes a new figure, lets its parameters settle,
// then plays it from column to column, or, for a grid, changes its parameters while the phase
// stays put. All rows must be read before the first is drawn, since their number decides the size
// of a cell.
constexpr uint32_t PictureWidth = 1020, PictureHeight = 760;  // which any display has
constexpr float StepTime = 1 / 60.0f;

// Two equal values hold the parameter still for the whole row; two different ones make the row a
// grid.
struct Range {
    uint32_t parameter = 0;
    float from = 0, to = 0;

    // Both ends are included: 0..4.6 over 8 columns gives 0, then about 0.66, and 4.6 in the last.
    // Taking at least 2 places keeps the divisor from zero, so a single column shows `from`.
    float At(uint32_t place, uint32_t places) const {
        return from + (to - from) * static_cast<float>(place) / static_cast<float>(std::max(places, 2u) - 1);
    }
};

// What is told on the way from left to right counts for the movements behind it.
struct Wishes {
    uint32_t columns = 8;
    uint32_t rows = 4;   // of a grid
    float heading = 90;  // of the camera: at the figure's right
    float seconds = 0;   // that a row takes; its cycle, when it is not told
    float phase = 0.1f;  // of a grid
    PlayedFigure::Situation situation;
    std::optional<Vector> lookedAt;
    float closeHeight = 0, closeSize = 0;  // of the part that is looked at; the whole figure without a size
    std::vector<Range> ranges;             // with a second value, over the columns and then over the rows
};

// The names may be several with commas between, for one figure. `gridRow` counts within the rows
// that one argument has made, not within the picture.
struct Row {
    std::string names;
    Wishes wishes;
    uint32_t gridRow = 0;
};

// Cells of one size, as large as they can be: a row may need several lines.
struct Layout {
    uint32_t lines = 1;  // of a row
    uint32_t across = 1;
    uint32_t width = 0, height = 0;

    // Tries every number of lines and keeps the one with the highest cells. One row of 8 columns
    // with shape 2: one line gives cells of 127x254, two lines give 255x380, three give only 253
    // in height, so two lines of four win.
    Layout(uint32_t rows, uint32_t columns, float shape) {
        for (uint32_t tried = 1; tried <= columns; tried++) {
            // Rounded up, so that no column is left without a cell: 8 columns on 3 lines need 3
            // cells a line.
            const uint32_t cells = (columns + tried - 1) / tried;
            const uint32_t wide = PictureWidth / cells;
            const uint32_t high =
                std::min(PictureHeight / (rows * tried), static_cast<uint32_t>(static_cast<float>(wide) * shape));
            // Only a real gain counts, so that of equal heights the one with fewer lines stays.
            if (high > height) {
                lines = tried;
                across = cells;
                width = wide;
                height = high;
            }
        }
    }
};

// "slope=0.3,0", or "Ahead=0..4.6"
bool ReadWish(const std::string& name, const char* text, Wishes& wishes) {
    // Numbers are read before the name is looked at, so every wish shares one way of writing them.
    // Text that is no number counts as 0.
    const char* const dots = std::strstr(text, "..");
    std::vector<float> numbers;
    for (const char* rest = text; rest; rest = std::strchr(rest, ',') ? std::strchr(rest, ',') + 1 : nullptr)
        numbers.push_back(std::strtof(std::string(rest, dots ? dots : rest + std::strlen(rest)).c_str(), nullptr));
    if (dots) numbers.push_back(std::strtof(dots + 2, nullptr));
    // Numbers that were not told become 0, so the branches below can use three without asking:
    // "slope=0.3" is the same as "slope=0.3,0".
    numbers.resize(3);
    const float first = numbers[0], second = numbers[1];
    // At least 1, because times and cells are divided by these.
    if (name == "columns" || name == "rows") {
        (name == "rows" ? wishes.rows : wishes.columns) = static_cast<uint32_t>(std::clamp(first, 1.0f, 24.0f));
    } else if (name == "from") {
        wishes.heading = first;
    } else if (name == "seconds") {
        wishes.seconds = first;
    } else if (name == "phase") {
        wishes.phase = first;
    } else if (name == "speed") {
        // Ahead is told first but is y in the vector: "speed=1.4" gives {0, 1.4, 0}.
        wishes.situation.velocity = {second, first, 0};
    } else if (name == "turn") {
        wishes.situation.turn = first;
    } else if (name == "look") {
        wishes.lookedAt = Vector{first, second, numbers[2]};
    } else if (name == "closer") {
        wishes.closeHeight = first;
        wishes.closeSize = second;
    } else if (name == "slope") {
        // Told as the rise per metre ahead and to the right, kept as the normal of the plane. With
        // 0.3,0 the normal leans back along -y, and the ground is 0.3 higher a metre ahead.
        wishes.situation.ground = Vector{-second, -first, 1}.Normalized();
    } else {
        // Any other word has to be the name of a motion parameter. Without dots both ends get the
        // same value, which holds it fixed.
        Range range{0, first, dots ? second : first};
        if (!EnumNameToValue(enumeration::MotionParameters, name.c_str(), range.parameter)) return false;
        // A parameter that is told again loses its old range and goes to the end. The order
        // matters: the first range that spreads takes the columns.
        std::erase_if(wishes.ranges, [&](const Range& each) { return each.parameter == range.parameter; });
        wishes.ranges.push_back(range);
    }
    return true;
}

// Words with "=" change the wishes, all others are movements and take a copy of them, so a later
// wish leaves earlier rows alone.
bool ReadRows(Verb::Arguments arguments, std::vector<Row>& rows) {
    Wishes wishes;
    for (const char* const argument : arguments) {
        const char* const equals = std::strchr(argument, '=');
        if (equals) {
            if (ReadWish(std::string(argument, equals), equals + 1, wishes)) continue;
            std::fprintf(stderr, "%s makes no sense\n", argument);
            return false;
        }
        // Only a second spreading range needs more rows. Ahead=0..4.6 with Turn=-40..40 makes 4
        // rows of one movement by default; Ahead alone makes one.
        const auto spread =
            std::ranges::count_if(wishes.ranges, [](const Range& each) { return each.from != each.to; });
        for (uint32_t i = 0; i < (spread > 1 ? wishes.rows : 1); i++)
            rows.push_back({argument, wishes, i});
    }
    // Wishes without a movement behind them show nothing, which counts as misuse.
    return !rows.empty();
}

std::optional<PlayedFigure> MakeFigure(const RefHandle<SetupData>& setup, const std::string& names) {
    std::vector<RefHandle<AnimData>> animations;
    for (size_t start = 0; start <= names.size();) {
        // Behind the last comma `find` gives npos, which is cut to the size; `start` then lies
        // beyond the end and the loop stops.
        const size_t end = std::min(names.find(',', start), names.size());
        const std::string name = names.substr(start, end - start);
        animations.push_back(FetchData<AnimData>(FindDataIDByNameOfType(name.c_str(), AnimData::Type)));
        if (!animations.back()) {
            std::fprintf(stderr, "there is no %s\n", name.c_str());
            return {};
        }
        start = end + 1;
    }
    // Built in place, because the figure's context is made from `*this` and the figure should stay
    // where it was built.
    return std::optional<PlayedFigure>(std::in_place, setup, std::move(animations));
}

class Strip {
public:
    // Takes the first part of the setup, so the caller must have seen that there is one. Device
    // and frame are only referred to and must outlive the strip.
    Strip(D3DRenderDevice& toDevice, RenderFrame& inFrame, const RefHandle<SetupData>& ofSetup, uint32_t rowCount)
        : device(toDevice), frame(inFrame), setup(ofSetup), mesh(GetMeshData(setup->parts.at(0))), rows(rowCount) {
        mesh->GetSavedBounds(box);
    }

    // False when a movement is missing; the row's cells then stay empty.
    bool Draw(const Row& row, uint32_t place) {
        std::optional<PlayedFigure> figure = MakeFigure(setup, row.names);
        if (!figure) return false;
        figure->situation = row.wishes.situation;
        const Wishes& wishes = row.wishes;
        bool isGrid = false;
        for (const Range& range : wishes.ranges) {
            // Fixed parameters get their value here for good, spreading ones their start, from
            // which the figure settles.
            figure->parameters.SetValue(0, range.parameter, range.from, 0);
            isGrid |= range.from != range.to;
        }
        if (wishes.lookedAt) LookAt(*figure, *wishes.lookedAt);
        // Until parameters have come to rest.
        for (float time = 0; time < 1; time += StepTime) {
            figure->Blend();
            figure->Step(StepTime, false);
        }
        // Settling has moved the phases on, so the strip is set back to the start, and blended to
        // give the first cell its pose.
        figure->GoTo(0);
        figure->Blend();
        // Asked only after the steps above, for it is Step that finds out the durations.
        const float seconds = wishes.seconds > 0 ? wishes.seconds : figure->Duration();
        for (uint32_t column = 0; column < wishes.columns; column++) {
            // The end of the time is not drawn, as it would repeat the start of a cycle: 8 columns
            // over 2 s show 0, 0.25 and so on up to 1.75.
            const float time = seconds * static_cast<float>(column) / static_cast<float>(wishes.columns);
            if (isGrid) {
                SpreadParameters(*figure, row, column);
                // Each cell of a grid shows the same phase, so that cells differ by their
                // parameters alone.
                figure->GoTo(wishes.phase);
                figure->Blend();
            }
            DrawCell(*figure, row, place, column, isGrid ? wishes.phase * seconds : time);
            const float next = seconds * static_cast<float>(column + 1) / static_cast<float>(wishes.columns);
            // Plays on to the next column's time, with the last step cut to fit. A grid does not
            // play, so it tells no hooks.
            for (float now = time; now < next - StepTime / 2 && !isGrid; now += StepTime) {
                figure->Step(std::min(StepTime, next - now), true);
                figure->Blend();
            }
        }
        return true;
    }

private:
    // Measured from a point at 92 percent of the height of the box. The pitch is a slope, height
    // over distance, while the heading is an angle in radians, positive to the left: the point
    // -1,1 gives about 0.79.
    void LookAt(PlayedFigure& figure, const Vector& point) const {
        const Vector way = point - Vector{0, 0, box.max.z * 0.92f};
        figure.parameters.SetValue(0, motion_parameter::LookPitch, way.z / way.HorizontalLength(), 0);
        figure.parameters.SetValue(0, motion_parameter::LookHeading, -std::atan2(way.x, way.y), 0);
    }

    static void SpreadParameters(PlayedFigure& figure, const Row& row, uint32_t column) {
        bool isFirst = true;
        for (const Range& range : row.wishes.ranges) {
            if (range.from == range.to) continue;
            // The first spreading range follows the column, those behind it follow the grid's row
            // together.
            const float value = std::exchange(isFirst, false) ? range.At(column, row.wishes.columns)
                                                              : range.At(row.gridRow, row.wishes.rows);
            figure.parameters.SetValue(0, range.parameter, value, 0);
        }
    }

    void SetCamera(const Wishes& wishes, uint32_t place, uint32_t column) {
        // Arms and legs reach farther than they do at rest.
        const Vector half = box.GetHalfSize();
        // These are half sizes. A narrow figure still gets a width of 0.55 of its height, before
        // the margins.
        const float wide = std::max({half.x, half.y, half.z * 0.55f}) * 1.2f, high = half.z * 1.3f;
        const Layout layout(rows, wishes.columns, high / wide);
        // With 2 lines of 4 cells, column 5 of the second row is the second cell on the picture's
        // fourth line.
        device.SetViewport(column % layout.across * layout.width,
                           (place * layout.lines + column / layout.across) * layout.height, layout.width,
                           layout.height);
        const bool isClose = wishes.closeSize > 0;
        // When the cell is narrower than the shape asked for, more height is shown, so that the
        // width still fits.
        const float whole = std::max(high, wide * static_cast<float>(layout.height) / static_cast<float>(layout.width));
        const float size = isClose ? wishes.closeSize / 2 : whole;
        LookAtFigure(frame, device, isClose ? wishes.closeHeight : box.GetCenter().z * 0.97f, size, wishes.heading);
    }

    // A line each quarter of a metre, the ones at whole metres dark. They go by as the figure goes on.
    void DrawGround(const PlayedFigure::Situation& situation, float time) {
        const Vector up = situation.ground;
        // The height of the plane through the origin with normal `up`, lowered by 2 mm. The lines
        // are lifted 4 mm from there, so that the field does not cover them.
        const auto onGround = [&](float x, float y) { return Vector{x, y, -(up.x * x + up.y * y) / up.z - 0.002f}; };
        const float reach = 1.5f, wide = 0.7f, gone = situation.velocity.y * time;
        const Vector field[] = {onGround(-wide, -reach), onGround(wide, -reach), onGround(wide, reach),
                                onGround(-wide, reach)};
        (void)frame.painter.DrawPolygon(field, {0.55f, 0.56f, 0.42f, 1}, true);
        // Lines are numbered in quarters of a metre along the way: at the start from -6 to 5,
        // later only those within reach.
        for (int line = static_cast<int>(std::ceil((gone - reach) * 4)); static_cast<float>(line) < (gone + reach) * 4;
             line++) {
            // At speed 1.4 after half a second, 0.7 m are gone, and the line of the first metre
            // stands at 0.3.
            const float y = static_cast<float>(line) / 4 - gone;
            const float dark = line % 4 == 0 ? 0.2f : 0.42f;
            (void)frame.DrawLine(onGround(-wide, y) + Vector{0, 0, 0.004f}, onGround(wide, y) + Vector{0, 0, 0.004f},
                                 {dark, dark, dark, 1}, true);
        }
    }

    void DrawCell(PlayedFigure& figure, const Row& row, uint32_t place, uint32_t column, float time) {
        SetCamera(row.wishes, place, column);
        DrawGround(row.wishes.situation, time);
        // Ties the figure's skin matrices to the draw that follows, under a new number for each
        // cell. It is taken back before anything else is drawn.
        device.SetCurrentDrawId({++drawn, figure.pose.SkinMatrices().data(), figure.pose.Count()});
        (void)mesh->SelectLod(frame, {}, {});
        device.SetCurrentDrawId({});
        if (!row.wishes.lookedAt) return;
        for (const Vector& arm : {Vector{0.05f, 0, 0}, {0, 0.05f, 0}, {0, 0, 0.05f}})
            (void)frame.DrawLine(*row.wishes.lookedAt - arm, *row.wishes.lookedAt + arm, {0.8f, 0.1f, 0.1f, 1}, true);
    }

    D3DRenderDevice& device;
    RenderFrame& frame;
    // Must stay before `mesh`, which is initialized from it.
    const RefHandle<SetupData> setup;
    const RefHandle<Mesh> mesh;
    const uint32_t rows;
    BBox box;
    uint32_t drawn = 0;
};

int ShowAnimation(Verb::Arguments arguments) {
    if (arguments.size() < 3) return Verb::Misused;
    RenderStage stage;
    if (!stage.OpenData()) return 1;
    const RefHandle<SetupData> setup = FetchData<SetupData>(FindDataIDByNameOfType(arguments[1], SetupData::Type));
    if (!setup || setup->parts.empty()) {
        std::fprintf(stderr, "there is no %s\n", arguments[1]);
        return 1;
    }
    std::vector<Row> rows;
    if (!ReadRows(arguments.subspan(2), rows)) return Verb::Misused;
    if (!stage.CreateDevice(PictureWidth, PictureHeight)) return 1;
    // A row that fails does not stop the others: the picture is saved all the same, but the exit
    // code is 1.
    bool isGood = true;
    {
        // Frame and strip end with this block, before the picture is saved and before the stage
        // goes.
        RenderFrame frame;
        if (!frame.Init()) return 1;
        frame.SetClearColor({0.78f, 0.8f, 0.8f, 0});
        frame.BeginFrame(RenderFrame::ClearAll);
        Strip strip(*RenderDevice::Get()->AsD3DDevice(), frame, setup, static_cast<uint32_t>(rows.size()));
        for (uint32_t i = 0; i < rows.size(); i++)
            isGood &= strip.Draw(rows[i], i);
        (void)frame.EndFrame();
    }
    return stage.SavePicture(arguments[0]) && isGood ? 0 : 1;
}

const Verb animation("animation", "PICTURE FIGURE.set [WORD=VALUE...] MOVEMENT[,MOVEMENT...]...: movements as strips",
                     ShowAnimation);

}  // namespace
