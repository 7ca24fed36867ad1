// What the interface costs: a log of chat as long as one can be, and a screen on which nothing happens. The peer lays
// out the same text, in a font of the system.

#include <cstdlib>
#include <pango/pangoft2.h>

#include "bench/Bench.h"
#include "client/render/RenderDriver.h"
#include "client/render/StandInFont.h"
#include "client/ui/UIScreen.h"
#include "client/ui/elements/UIText.h"
#include "core/GameClock.h"
#include "tests/support/MemoryDatabase.h"

namespace {

// Both sides break their lines at this width: UITextDocument takes it as it is, Pango in its own
// units. The element in MeasureOneMoreLine is as wide.
constexpr int32_t Width = 400;
constexpr int LinesAdded = 200;

// The squares of i, modulo seven, pick the words in a fixed round of places 0, 1, 4, 2, 2, 4, 1,
// so the log is the same on every run. Every 23rd word ends a line instead of being followed by a
// space.
std::u16string MakeLog() {
    constexpr std::u16string_view words[] = {u"the", u"miller", u"says:", u"bring", u"me", u"flour,", u"please"};
    std::u16string log;
    for (uint32_t i = 0; log.size() < UITextDocument::MostChars; i++) {
        log += words[i * i % std::size(words)];
        log += i % 23 == 22 ? u'\n' : u' ';
    }
    // The last word usually goes past the limit. What is over is cut, so that the text is exactly
    // as long as it may be.
    log.resize(UITextDocument::MostChars);
    return log;
}

void MeasureLayout(const std::u16string& log, const UITextStyle& style) {
    // Pango reads UTF-8. Taking each UTF-16 unit as one char is right only because the words are
    // plain ASCII.
    const std::string narrow(log.begin(), log.end());
    // Font map, context and layout are made outside the measured functions, so that only the
    // laying out of text is compared.
    PangoFontMap* const fonts = pango_ft2_font_map_new();
    PangoContext* const context = pango_font_map_create_context(fonts);
    PangoLayout* const layout = pango_layout_new(context);
    PangoFontDescription* const font = pango_font_description_from_string("monospace 12px");
    pango_layout_set_font_description(layout, font);
    pango_layout_set_width(layout, Width * PANGO_SCALE);
    bench::Compare(
        "a text of 65,535 characters laid out",
        [&] {
            // A new document each time, so that no run can use lines which an earlier one laid
            // out.
            UITextDocument text;
            text.Insert(0, log, style);
            text.LayOut({.width = Width});
            bench::Keep(text.Height());
        },
        [&] {
            // Pango lays out only when something asks for the result. Setting the text drops the
            // old lines, and asking for their count makes the new ones.
            pango_layout_set_text(layout, narrow.data(), static_cast<int>(narrow.size()));
            bench::Keep(pango_layout_get_line_count(layout));
        });
    pango_font_description_free(font);
    g_object_unref(layout);
    g_object_unref(context);
    g_object_unref(fonts);
}

// The times are in seconds and must not be empty; the limit is in milliseconds already. A limit
// that is passed is only printed and does not end the program.
void PrintLimit(const char* name, std::vector<double> times, double most) {
    std::printf("%-44s %12.4f ms %12.4f ms at most, the slowest %.4f\n", name, bench::Median(times) * 1e3, most,
                *std::max_element(times.begin(), times.end()) * 1e3);
}

// The corners of a rect belong to it, hence the minus one: x 0 and width 400 give 0 to 399. The
// one state added here is what callers reach as states[0].
UIElementDesc Describe(uint32_t id, const char* type, int16_t x, int16_t y, int16_t width, int16_t height) {
    UIElementDesc made;
    made.id = id;
    made.type = UIName(type);
    made.rect = {x, y, static_cast<int16_t>(x + width - 1), static_cast<int16_t>(y + height - 1), 0};
    made.states.emplace_back().id = ui_state::Stateless;
    return made;
}

// What the elements need to be on a screen.
struct Stage {
    Stage() {
        layout.designWidth = 1024;
        layout.designHeight = 768;
    }
    // The layout is put into the database at each call, so what is to be shown must be in it
    // before. The id has to be that of an element at its top.
    UIElement& Show(uint32_t id) {
        database.Put(LayoutId, layout);
        UIElement* const made = screen.CreateLayoutElement(LayoutId, UIName(id));
        platform::Require(made, "the layout has the element");
        return *made;
    }
    // The clock moves on before the measuring starts; the seconds returned are those of the
    // manager's update alone.
    double RunFrame() {
        GameClock::Update();
        return bench::Seconds([this] { manager.Update(); });
    }

    static constexpr DataID LayoutId = 0x22000001;
    struct NoModels final : SceneModelMaker {
        std::unique_ptr<SceneModel> CreateModel(DataID, InstanceID) override { return nullptr; }
    } models;
    MemoryDatabase database;
    UILayout layout;
    OverlayList overlay;
    Cursor cursor;
    // The manager is built from the three members above and so must stand below them. The screen,
    // as the last one, is destroyed first.
    UIManager manager{{overlay, cursor, models}};
    UIScreen screen;
};

void MeasureOneMoreLine(const std::u16string& log) {
    Stage stage;
    UIElementDesc& description = stage.layout.elements.emplace_back(Describe(1, "text", 0, 0, Width, 300));
    description.states[0].properties.push_back({UIName("trim_from_top"), UIPropertyRecord::Kind::Bool, 1, {}});
    UIText& text = *stage.Show(1).AsText();
    text.SetTextString(wpstring(log));
    text.ScrollToBottom();
    // One frame goes by unmeasured, so that the first drawing of the whole log does not count
    // among those below.
    stage.RunFrame();
    std::vector<double> times, drawn;
    for (int i = 0; i < LinesAdded; i++) {
        times.push_back(bench::Seconds([&] {
            // The text is at its limit of characters from the start, so every line added has to
            // push out old text at the top.
            text.AppendTextString(u"\nWidow Marl says: the weir is open, and the millrace runs again.");
            text.ScrollToBottom();
        }));
        drawn.push_back(stage.RunFrame());
    }
    PrintLimit("one more line in it, trimmed from the top", times, 0.2);
    std::printf("%-44s %12.4f ms\n", "and the 14 lines that are seen drawn anew", bench::Median(drawn) * 1e3);
}

// Windows with labels, buttons, lists and bars: 500 elements in all.
void MeasureIdleScreen() {
    // 20 windows with 24 elements each are 480, and the windows themselves make it 500.
    constexpr uint32_t Windows = 20, InEach = 24;
    constexpr int Frames = 500;
    constexpr const char* types[] = {"text", "button", "field", "scrollbar", "meter", "listbox"};
    Stage stage;
    for (uint32_t i = 0; i < Windows; i++) {
        UIElementDesc& window = stage.layout.elements.emplace_back(Describe(i + 1, "field", 0, 0, 200, 200));
        for (uint32_t j = 0; j < InEach; j++) {
            // Ids from 1000 to 1479 cannot meet those of the windows, 1 to 20. The elements stand
            // five to a row, 40 apart and 38 wide: the last, j = 23, is at 120, 160 and still
            // inside its window of 200.
            window.states[0].children.push_back(Describe(1000 + i * InEach + j, types[j % std::size(types)],
                                                         static_cast<int16_t>(j % 5 * 40),
                                                         static_cast<int16_t>(j / 5 * 40), 38, 38));
        }
    }
    for (uint32_t i = 0; i < Windows; i++)
        stage.Show(i + 1);
    for (int i = 0; i < 10; i++)  // in which they appear
        stage.RunFrame();
    std::vector<double> times;
    for (int i = 0; i < Frames; i++)
        times.push_back(stage.RunFrame());
    PrintLimit("500 elements, nothing changes: a frame", times, 0.05);
}

}  // namespace

int main() {
    // The zero keeps a driver that the environment already names. This has to come before the
    // device is created, since SDL reads the variable when its video starts.
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    platform::Require(RenderDriver::Create({}) && RenderDevice::Create({.width = 1024, .height = 768}, {}),
                      "there is a device to draw with");
    const std::u16string log = MakeLog();
    MeasureLayout(log, {MakeStandInFont(), {}});
    MeasureOneMoreLine(log);
    MeasureIdleScreen();
}
