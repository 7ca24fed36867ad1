// Plays a user into layouts of the interface, with the client's own window, devices and frame, and prints what the
// elements say.

#include <cstdio>
#include <map>

#include "client/app/MainWindow.h"
#include "client/data/ClientDatabase.h"
#include "client/data/FetchData.h"
#include "client/data/names/DIDNameService.h"
#include "client/data/text/StringTableInfo.h"
#include "client/input/InputActionDispatcher.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/body/SceneFigures.h"
#include "client/sound/SoundSystem.h"
#include "client/ui/UIScreen.h"
#include "client/ui/elements/UIText.h"
#include "core/GameClock.h"
#include "core/config/BoolOption.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "core/config/PreferencesFile.h"
#include "core/ids/Languages.h"
#include "core/ids/Layouts.h"
#include "core/ids/Maps.h"
#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/graphics/GraphicsAdapter.h"
#include "platform/win/Display.h"
#include "platform/win/MessageBox.h"
#include "platform/win/Script.h"
#include "tools/show/Verb.h"

namespace {

// Shows elements of one layout in a window of its own, plays a file of steps into them and prints
// each message that they send. ShowInterface first puts its own display, adapters and answers to
// message boxes in place, then opens the Stage, which owns data, window, frame and interface. An
// observer turns each message into a line, with names from Words, and hands it to LogOnScreen as
// well. After that the script and the frames run side by side until the script ends or somebody
// quits.
constexpr char DataFile[] = "vantor.dat";
constexpr char SampleLayouts[] = "sample/data/local_English/ui/";

// The words that stand for the numbers: all of the layout's source, and those of the elements themselves.
class Words {
public:
    // UIName makes a number from a word, and messages carry only numbers. So each run of letters,
    // digits and underscores in the source is turned into its number, and the table read the other
    // way.
    explicit Words(const std::string& source) {
        std::string text;
        (void)platform::ReadWholeFile(source, text);
        std::string word;
        // The added space ends a last word that reaches to the end of the text.
        for (const char each : text + " ") {
            // The cast is needed because isalnum is not defined for negative chars, which bytes
            // beyond ASCII may be.
            if (std::isalnum(static_cast<unsigned char>(each)) || each == '_') {
                word += each;
            } else if (!word.empty()) {
                Add(std::exchange(word, {}));
            }
        }
        for (const char* each : {"mouse_press",
                                 "mouse_press_top",
                                 "mouse_release",
                                 "mouse_release_top",
                                 "mouse_release_on",
                                 "mouse_release_off",
                                 "mouse_over",
                                 "mouse_over_top",
                                 "hot_click",
                                 "highlight_state_change",
                                 "opened",
                                 "closed",
                                 "start_drag_item",
                                 "stop_drag_item",
                                 "not_dragable",
                                 "location_changed",
                                 "set_show_state",
                                 "new_selection",
                                 "new_view",
                                 "new_position",
                                 "widget_press",
                                 "widget_release",
                                 "activated",
                                 "deactivated",
                                 "character_input",
                                 "key_input",
                                 "download_done",
                                 "display_selection",
                                 "update",
                                 "draw_start",
                                 "draw_done",
                                 "vertical_line_increment",
                                 "vertical_line_decrement",
                                 "vertical_page_increment",
                                 "vertical_page_decrement",
                                 "mouse_move",
                                 "mouse_move_top"})
            Add(each);
    }
    // A number that no known word gives is printed in hex with eight digits: 31 becomes 0000001f.
    std::string Of(uint32_t number) const {
        const auto found = words.find(number);
        return found == words.end() ? platform::Format("%08x", number) : found->second;
    }

private:
    // When two words give the same number the first one stays, so the source's words go before the
    // fixed ones.
    void Add(const std::string& word) { words.emplace(UIName(word), word); }

    std::map<uint32_t, std::string> words;
};

// Everything that layouts need, and nothing of the game.
class Stage {
public:
    // Goes from the data to the window, the frame and then the interface, as each needs those
    // before it. False at the first thing that cannot go on.
    bool Open(platform::Size size) {
        if (!database.OpenDatFiles(DataFile, true)) {
            std::fprintf(stderr, "PROJECT_DAT names no folder with data files\n");
            return false;
        }
        DatFileLocation location;
        // The file of names may be missing; opening goes on without it.
        if (DatFile::Locate(location, DIDNameService::FileName, {}, true))
            (void)names.Read(PString::Concat(location.directory, DIDNameService::FileName));
        if (!database.OpenLocalDat(language::English) || !LoadStringTableInfo()) return false;
        window = MainWindow::CreateMainWindow("Interface");
        if (!window) return false;
        BoolOption fullScreen(OptionNamed("FullScreen"));  // which has sizes of its own
        fullScreen.SetValue(false);
        window->SetResolutionOverride(size);
        frame = std::make_unique<RenderFrame>();
        if (!frame->Init() || !InputActionDispatcher::Create(nullptr)) return false;
        frame->SetClearColor({0.33f, 0.42f, 0.40f, 0});
        // The interface is built on the frame's overlay and cursor and on the models, so the frame
        // has to exist before it and be released after it.
        interface = std::make_unique<UIManager>(UIStage{frame->overlay, frame->cursor, models});
        // A bare pointer: the dispatcher does not own the interface, and so must go first at the
        // end.
        InputActionDispatcher::Get()->SetInterface(interface.get());
        interface->SetCursor({MapDataID(layout::Cursor, id_map::Layouts), 0, 0}, true);
        return true;
    }
    // Takes down in the reverse order: the dispatcher that points to the interface, the interface
    // that stands on the frame, then frame and window. The caches are flushed last, when nothing
    // here uses their data any more.
    ~Stage() {
        InputActionDispatcher::Destroy();
        interface.reset();
        frame.reset();
        window.reset();
        UnloadStringTableInfo();
        database.FlushCaches();
    }

    // One turn of the program: time and data first, then input, so that the interface's update
    // comes after it, and then the picture. Window messages are taken last.
    void RunFrame() {
        GameClock::Update();
        database.Service();
        InputActionDispatcher::Get()->Update();
        interface->Update();
        frame->BeginFrame(RenderFrame::ClearAll);
        (void)frame->EndFrame();
        window->MessagePump();
    }

private:
    ClientDatabase database;
    DIDNameService names;
    SceneFigures models;
    std::unique_ptr<MainWindow> window;
    std::unique_ptr<RenderFrame> frame;
    std::unique_ptr<UIManager> interface;
};

// Takes `elements` by value because it is eaten up from the front. False at the first element that
// cannot be made.
bool ShowElements(const std::string& layout, std::string elements, UIScreen& screen) {
    const DataID id = FindDataIDByNameOfType(PString(layout), UILayout::Type);
    if (!id) return std::fprintf(stderr, "the data files have no %s\n", layout.c_str()), false;
    for (size_t comma = 0; comma != elements.npos;) {
        comma = elements.find(',');
        const std::string each = elements.substr(0, comma);
        // From "a,b" the first turn leaves "b"; the second finds no comma, clears the rest and
        // ends the loop.
        elements.erase(0, comma == elements.npos ? comma : comma + 1);
        if (!screen.CreateLayoutElement(id, UIName(each)))
            return std::fprintf(stderr, "%s shows no \"%s\"\n", layout.c_str(), each.c_str()), false;
    }
    return true;
}

// What elements say stands in the layout's text "log", too, if it has one.
class LogOnScreen {
public:
    void Add(uint32_t element, uint32_t message, const std::string& line) {
        // Writing to the log makes the log itself speak. If those lines were written too, each
        // would bring forth new ones without end.
        const bool isOwn = element == UIName("log") || element == UIName("log_bar");
        if (!isOwn && message != ui_message::SetShowState) lines.push_back(line);
    }
    // Called between frames and not from the observer, so the log is not changed while an element
    // is still sending.
    void Write() {
        UIElement* const element = UIManager::Get()->FindElement(UIName("log"));
        UIText* const log = element ? element->AsText() : nullptr;
        // The lines are taken out before the first is appended: messages that come meanwhile go
        // into the empty list and wait. It also empties the list when the layout has no log.
        const std::vector<std::string> written = std::exchange(lines, {});
        if (!log || written.empty()) return;
        for (const std::string& line : written) {
            StringInfo text;
            text.SetLiteral(wpstring(platform::FromUtf8(line + "\n")), true);
            // The count goes on from call to call, so that neighbouring lines keep alternating
            // between 0 and 1.
            log->AppendStyledText(text, 0, count++ % 2);
        }
        log->ScrollToBottom();
    }

private:
    std::vector<std::string> lines;
    uint32_t count = 0;
};

int ShowInterface(Verb::Arguments arguments) {
    if (arguments.size() < 3 || arguments.size() > 5) return Verb::Misused;
    platform::Size size{1024, 768};
    // Both numbers must be there: "800x600" will do, "800" is misuse.
    if (arguments.size() > 3 && std::sscanf(arguments[3], "%dx%d", &size.width, &size.height) != 2)
        return Verb::Misused;
    std::string steps;
    if (!platform::ReadWholeFile(arguments[2], steps)) return std::fprintf(stderr, "%s?\n", arguments[2]), 1;
    // Larger than the size asked for, 1040x816 for 1024x768. Like the adapters below, it has to be
    // in place before the stage makes its window.
    platform::UsePictureDisplay({size.width + 16, size.height + 48});
    std::vector<platform::GraphicsAdapter> adapters = platform::GraphicsAdapters();
    for (platform::GraphicsAdapter& each : adapters) {
        each.desktop.width = static_cast<uint32_t>(size.width);
        each.desktop.height = static_cast<uint32_t>(size.height);
    }
    platform::SetGraphicsAdapters(std::move(adapters));
    // Nobody is there to press a button, so each box is answered with Ok, and its text goes to the
    // error output.
    platform::SetBoxAnswerer([](std::u16string_view text, std::u16string_view, uint32_t) {
        std::fprintf(stderr, "%s\n", platform::ToUtf8(text).c_str());
        return platform::BoxAnswer::Ok;
    });
    GameClock::Init();
    Preferences::Create();
    if (!PreferencesFile::Create({})) return 1;
    // The observer refers to `log` and `words`. Both are made before the stage and so outlive it,
    // for elements may still speak while it is taken down.
    LogOnScreen log;
    const Words words(arguments.size() > 4 ? arguments[4] : std::string(SampleLayouts) + arguments[0]);
    Stage stage;
    if (!stage.Open(size)) return 1;
    // Set before the elements are made, so that what they say on opening is heard too.
    UIManager::Get()->SetObserver([&](uint32_t element, uint32_t message, uintptr_t data) {
        if (message == ui_message::MouseMove || message == ui_message::MouseMoveTop) return;
        // A value beyond 32 bits is taken for the address of a record, and only "(record)" is
        // printed for it. Small ones are shown in hex, 26 as 1a, and zero not at all.
        const bool isSmall = data <= UINT32_MAX;
        const std::string line = words.Of(element) + ": " + words.Of(message) +
                                 (isSmall ? data ? platform::Format(" %x", data) : "" : " (record)");
        std::printf("%s\n", line.c_str());
        log.Add(element, message, line);
    });
    // Made after the stage and so destroyed before it, while the interface is still there.
    UIScreen screen;
    if (!ShowElements(arguments[0], arguments[1], screen)) return 1;
    // The elements get three frames to themselves before the first step is played.
    for (int i = 0; i < 3; i++)
        stage.RunFrame();
    if (!platform::StartScript(steps)) return 1;
    while (platform::IsScriptRunning() && !IsQuitRequested()) {
        // Written before the frame, so that what the last frame brought is seen in the next
        // picture.
        log.Write();
        stage.RunFrame();
    }
    return 0;
}

const Verb interface("interface",
                     "LAYOUT ELEMENT,... STEPS [WIDTHxHEIGHT [SOURCE]]: plays a file of steps into a layout of "
                     "PROJECT_DAT (platform/win/Script.h), and prints what its elements say",
                     ShowInterface);

}  // namespace
