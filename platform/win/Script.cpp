/*
 * Plays a script of user actions against the program's own windows. Text is split into steps and
 * words, and each first word is looked up in a table of verbs. A window thread calls
 * PlayScriptStep again and again; it tries the next step and moves on when the verb is done. Verbs
 * find windows by number or title and submit input events as a user's devices would. The steps,
 * the place in them and the followed file are shared by all threads under the player's lock, which
 * is held while a verb runs.
 */
#include "platform/win/Script.h"

#include <cstdio>
#include <cstdlib>
#include <map>
#include <mutex>
#include <utility>
#include <vector>

#include "platform/Clock.h"
#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/Number.h"
#include "platform/Text.h"
#include "platform/win/Controls.h"
#include "platform/win/KeyNames.h"
#include "platform/win/Keys.h"
#include "platform/win/Screen.h"
#include "platform/win/ScriptPlayer.h"
#include "platform/win/WindowThread.h"

namespace platform {

namespace {

constexpr uint32_t Patience = 10000;  // milliseconds that a step may take

struct Step;
// NotYet leaves the step in place, and its verb is later called again from the beginning. A verb
// therefore looks for what it needs before it submits input, or the input would be repeated.
enum class Progress : uint8_t { Done, NotYet, Wrong };
using Verb = Progress (*)(const Step& step, uint32_t begun);

// Quotes decide the meaning: 12 is a control's number, while "12" is a window's title. They also
// allow an empty word.
struct Word {
    std::string text;
    bool isQuoted = false;
    bool IsNumber() const { return !isQuoted && !text.empty() && text.find_first_not_of("-0123456789") == text.npos; }
    int32_t Number() const { return ParseInt32(text.c_str()); }
    std::u16string Wide() const { return FromUtf8(text); }
};

struct Step {
    Verb verb;
    std::vector<Word> words;  // without the verb
    std::string line;
    // Verbs get a constant step, yet Pause has to remember that it was called before.
    mutable bool isBegun = false;  // for steps that take their time
};

// Finding

Window FindControl(Window around, int32_t id) {
    // Searches depth first, and the first match wins. A hidden child is passed over with all that
    // it contains.
    if (around.Id() == id && around.IsVisible()) return around;
    for (const Window child : around.Children()) {
        if (!(child.Style() & style::Visible)) continue;
        if (const Window found = FindControl(child, id)) return found;
    }
    return {};
}

// A number is looked for among the controls of each visible window, a text only among the titles
// of top-level windows, where it must match in full.
Window FindTarget(const Word& word) {
    std::vector<Window> places = TopLevelWindows();
    // The active window goes first, so that it wins if several windows have a control of the same
    // number.
    places.insert(places.begin(), ActiveWindow());
    for (const Window place : places) {
        if (!place.IsVisible()) continue;
        if (word.IsNumber()) {
            if (const Window found = FindControl(place, word.Number())) return found;
        } else if (place.Text() == word.Wide()) {
            return place;
        }
    }
    return {};
}

// Acting as the user does

void MoveMouse(Point point) {
    InputEvent event;
    event.kind = InputEvent::Kind::MouseMove;
    // Reckoned before the event is submitted, while the cursor's position is still the old one.
    event.motion = point - CursorPosition();
    event.point = point;
    SubmitInput(event);
}

constexpr uint8_t LeftButton = 0, RightButton = 1;

// Acts where the cursor is, so the mouse has to be moved there first.
void PressMouse(bool down, uint8_t button = LeftButton) {
    InputEvent event;
    event.kind = InputEvent::Kind::MouseButton;
    event.button = button;
    event.point = CursorPosition();
    event.down = down;
    SubmitInput(event);
}

void SetKey(uint32_t pressed, bool down) {
    InputEvent event;
    event.kind = InputEvent::Kind::Key;
    event.key = pressed;
    event.scanCode = key::ScanCode(pressed);
    event.down = down;
    SubmitInput(event);
}

void Strike(uint32_t pressed) {
    SetKey(pressed, true);
    SetKey(pressed, false);
}

void Type(std::u16string_view text) {
    for (size_t i = 0; i < text.size(); ++i) {
        // A character beyond 16 bits comes as two units, such as D83D DE00. Both go into one
        // event, and the loop then skips the second.
        const bool isPair = text[i] >= 0xD800 && text[i] <= 0xDBFF && i + 1 < text.size();
        const char16_t capital = ToUpper(text[i]);
        // Letters, digits and the space also press a key around their text, since their key codes
        // equal the capital's character. For "a", key A goes down, the text "a" follows, and A
        // goes up. Shift is not pressed; the text carries the case. Other characters come as text
        // alone.
        const bool hasKey = (capital >= u'A' && capital <= u'Z') || IsDigit(capital) || capital == u' ';
        if (hasKey) SetKey(capital, true);
        InputEvent event;
        event.kind = InputEvent::Kind::Text;
        event.text = text.substr(i, isPair ? 2 : 1);
        SubmitInput(event);
        if (hasKey) SetKey(capital, false);
        if (isPair) ++i;
    }
}

// Moves the mouse onto what a step names: a control, or a point of the active window.
Progress PointAt(const Step& step) {
    if (step.words.empty()) return Progress::Wrong;
    // Two words with a number in second place are a point within the active window, as in "click
    // 10 20".
    if (step.words.size() == 2 && step.words[1].IsNumber()) {
        MoveMouse(ActiveWindow().ToScreen({step.words[0].Number(), step.words[1].Number()}));
        return Progress::Done;
    }
    const Window target = FindTarget(step.words[0]);
    // A control that is disabled, or whose window is, may become usable later, so the step waits.
    if (!target || !target.IsEnabled() || !target.TopLevel().IsEnabled()) return Progress::NotYet;
    const PixelRect place = target.ScreenRect();
    MoveMouse({(place.left + place.right) / 2, (place.top + place.bottom) / 2});
    return Progress::Done;
}

// Being visible is enough here; the target need not be enabled, as it must be for a click.
Progress Wait(const Step& step, uint32_t) {
    if (step.words.size() != 1) return Progress::Wrong;
    return FindTarget(step.words[0]) ? Progress::Done : Progress::NotYet;
}

Progress Move(const Step& step, uint32_t) {
    return PointAt(step);
}

template <int Clicks, uint8_t Button = LeftButton>
Progress ClickTimes(const Step& step, uint32_t) {
    const Progress progress = PointAt(step);
    // Nothing is pressed unless the mouse has reached its target. With Clicks at 2, both pairs
    // come at once and in one place, which makes a double click.
    for (int i = 0; progress == Progress::Done && i < Clicks; ++i) {
        PressMouse(true, Button);
        PressMouse(false, Button);
    }
    return progress;
}

template <bool Down>
Progress HoldMouse(const Step& step, uint32_t) {
    // Without words the button changes where the mouse is, so "press 10 20; move 50 60; release"
    // drags.
    const Progress progress = step.words.empty() ? Progress::Done : PointAt(step);
    if (progress == Progress::Done) PressMouse(Down);
    return progress;
}

Progress TypeText(const Step& step, uint32_t begun) {
    if (step.words.empty() || step.words.size() > 2) return Progress::Wrong;
    if (step.words.size() == 2) {
        // Only the words of this step are used; the verb may be null because nobody calls it.
        const Step target{nullptr, {step.words[0]}, {}};
        const Progress progress = ClickTimes<1>(target, begun);
        if (progress != Progress::Done) return progress;
        // Selects what the field holds, so that the typed text replaces it. With a single word
        // there is no click, and the text goes to whatever has the focus.
        SetKey(key::Control, true);
        Strike('A');
        SetKey(key::Control, false);
    }
    Type(step.words.back().Wide());
    return Progress::Done;
}

// "Control+A". Empty when one of them is none.
std::vector<uint32_t> KeysOf(const Step& step) {
    std::vector<uint32_t> keys;
    if (step.words.size() != 1) return keys;
    for (std::string_view rest = step.words[0].text; !rest.empty();) {
        // The last name has no "+" behind it, so the end is held to the length. "Control+A" gives
        // Control with 7 characters, then A.
        const size_t end = std::min(rest.find('+'), rest.size());
        keys.push_back(key::FromName(rest.substr(0, end)));
        // One unknown name voids the whole step, so that no key is pressed and left down.
        if (keys.back() == 0) return {};
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return keys;
}

// Keys that "hold" presses stay down over the following steps until "drop" releases them.
template <bool Down>
Progress HoldKeys(const Step& step, uint32_t) {
    const std::vector<uint32_t> keys = KeysOf(step);
    for (const uint32_t each : keys)
        SetKey(each, Down);
    return keys.empty() ? Progress::Wrong : Progress::Done;
}

Progress StrikeKeys(const Step& step, uint32_t) {
    const std::vector<uint32_t> keys = KeysOf(step);
    for (const uint32_t pressed : keys)
        SetKey(pressed, true);
    // Releases in reverse, as fingers do: Control down, A down, A up, Control up.
    for (auto pressed = keys.rbegin(); pressed != keys.rend(); ++pressed)
        SetKey(*pressed, false);
    return keys.empty() ? Progress::Wrong : Progress::Done;
}

Progress TurnWheel(const Step& step, uint32_t) {
    if (step.words.size() != 1 || !step.words[0].IsNumber()) return Progress::Wrong;
    InputEvent event;
    event.kind = InputEvent::Kind::MouseWheel;
    event.point = CursorPosition();
    // A step of -2 sends -240.
    event.wheel = step.words[0].Number() * 120;
    SubmitInput(event);
    return Progress::Done;
}

Progress PickItem(const Step& step, uint32_t begun) {
    if (step.words.size() != 2) return Progress::Wrong;
    const Window list = FindTarget(step.words[0]);
    const std::u16string wanted = step.words[1].Wide();
    // A start of -1 searches the list from its beginning. The text must match an item in full,
    // though not in case.
    const intptr_t item =
        list.Send(combo_box::FindStringExact, static_cast<uintptr_t>(-1), reinterpret_cast<intptr_t>(wanted.c_str()));
    // The list may not be filled yet, so a missing item is waited for.
    if (!list || item < 0) return Progress::NotYet;
    const Progress progress = ClickTimes<1>(Step{nullptr, {step.words[0]}, {}}, begun);
    if (progress != Progress::Done) return progress;
    // Home gives a known start whatever was selected. The item at index 3 then takes three Downs,
    // and Return accepts it.
    Strike(key::Home);
    for (intptr_t i = 0; i < item; ++i)
        Strike(key::Down);
    Strike(key::Return);
    return Progress::Done;
}

// What the desktop does to the program's window. That may be small, or behind another's, and is not active then.
template <InputEvent::Kind Kind>
Progress WorkWindow(const Step& step, uint32_t) {
    const Window window = ActiveWindow() ? ActiveWindow() : TopLevelWindows().front();
    InputEvent event;
    event.kind = Kind;
    event.window = window;
    if (Kind == InputEvent::Kind::Moved) {
        if (step.words.size() != 2) return Progress::Wrong;
        // The words are a distance, not a place: "drag 50 0" moves the window 50 to the right.
        event.rect = window.ScreenRect() + Point{step.words[0].Number(), step.words[1].Number()};
    }
    SubmitInput(event);
    return Progress::Done;
}

Progress Leave(const Step&, uint32_t) {
    InputEvent event;
    // The event names no window, so the focus goes to none of the program's. "return" sends the
    // same kind with a window.
    event.kind = InputEvent::Kind::Focus;
    SubmitInput(event);
    return Progress::Done;
}

// Under the player's lock, as every step is.
std::function<void()>& Loss() {
    static auto* const loss = new std::function<void()>;
    return *loss;
}

Progress Lose(const Step&, uint32_t) {
    // Waits until SetScriptLoss has given a function. That function runs under the player's lock,
    // so it must not call StartScript, IsScriptRunning or SetScriptLoss.
    if (!Loss()) return Progress::NotYet;
    Loss()();
    return Progress::Done;
}

// However slow the machine is, the program comes round once meanwhile.
Progress Pause(const Step& step, uint32_t begun) {
    if (step.words.size() != 1 || !step.words[0].IsNumber()) return Progress::Wrong;
    // The unsigned difference stays right when the clock wraps: from FFFFFFF0 to 10 is 32. A pause
    // must not be longer than Patience, or the step counts as late first.
    const bool isOver = Ticks() - begun >= static_cast<uint32_t>(step.words[0].Number());
    // The exchange stands first so that it takes place on each call. The first call always answers
    // NotYet, even for "pause 0".
    return std::exchange(step.isBegun, true) && isOver ? Progress::Done : Progress::NotYet;
}

// Each text anew: behind where it was found before.
Progress Await(const Step& step, uint32_t) {
    static auto* const found = new std::map<std::string, size_t>;
    if (step.words.size() != 2) return Progress::Wrong;
    // Starts at 0 for a new pair of file and text. In "ready ready" the first search for "ready"
    // ends at 5, and the next finds the one at 6. The positions outlast a script.
    size_t& end = (*found)[step.words[0].text + "\n" + step.words[1].text];
    std::string text;
    // A file that cannot be read is treated like one without the text, so it may appear while the
    // step waits.
    const size_t place = ReadWholeFile(step.words[0].text, text) ? text.find(step.words[1].text, end) : text.npos;
    if (place == text.npos) return Progress::NotYet;
    end = place + step.words[1].text.size();
    return Progress::Done;
}

// Waits for the target but not for its text: a different text ends the program at once with code
// 1.
Progress Expect(const Step& step, uint32_t) {
    if (step.words.size() != 2) return Progress::Wrong;
    const Window target = FindTarget(step.words[0]);
    if (!target) return Progress::NotYet;
    const std::u16string text = target.Text();
    if (text == step.words[1].Wide()) return Progress::Done;
    std::fprintf(stderr, "%s: the text is \"%s\"\n", step.line.c_str(), ToUtf8(text).c_str());
    std::_Exit(1);
}

Progress Shoot(const Step& step, uint32_t) {
    // A picture that cannot be taken or saved is not tried again.
    return step.words.size() == 1 && SaveScreenPicture(step.words[0].text) ? Progress::Done : Progress::Wrong;
}

// Declared ahead because the table below needs it, while its body needs the player.
Progress Follow(const Step& step, uint32_t);

Progress Quit(const Step&, uint32_t) {
    // _Exit need not write out buffered output, so that is done first.
    std::fflush(nullptr);
    std::_Exit(0);
}

struct VerbName {
    const char* name;
    Verb verb;
};
// ReadScript compares names in full and does not stop at a match, so each name may stand here only
// once.
constexpr VerbName Verbs[] = {{"wait", Wait},
                              {"click", ClickTimes<1>},
                              {"double", ClickTimes<2>},
                              {"menu", ClickTimes<1, RightButton>},
                              {"press", HoldMouse<true>},
                              {"release", HoldMouse<false>},
                              {"move", Move},
                              {"type", TypeText},
                              {"key", StrikeKeys},
                              {"hold", HoldKeys<true>},
                              {"drop", HoldKeys<false>},
                              {"wheel", TurnWheel},
                              {"pick", PickItem},
                              {"close", WorkWindow<InputEvent::Kind::Close>},
                              {"minimize", WorkWindow<InputEvent::Kind::Minimized>},
                              {"restore", WorkWindow<InputEvent::Kind::Restored>},
                              {"drag", WorkWindow<InputEvent::Kind::Moved>},
                              {"leave", Leave},
                              {"return", WorkWindow<InputEvent::Kind::Focus>},
                              {"lose", Lose},
                              {"pause", Pause},
                              {"await", Await},
                              {"expect", Expect},
                              {"shot", Shoot},
                              {"follow", Follow},
                              {"quit", Quit}};

// Reading

// Splits a text into steps at line ends and ";", and each into words. Quotes keep a word together; "\n" in them is a
// line end.
std::vector<std::vector<Word>> SplitSteps(std::string_view text) {
    // Begins with one empty step, so that there is always a last one to add words to.
    std::vector<std::vector<Word>> steps{{}};
    bool inWord = false;
    bool inQuotes = false;
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        std::vector<Word>& words = steps.back();
        if (inQuotes) {
            if (c == '"') {
                inQuotes = false;
            } else if (c == '\\' && i + 1 < text.size()) {
                const char next = text[++i];
                words.back().text += next == 'n' ? '\n' : next;
            } else {
                words.back().text += c;
            }
        } else if (c == '"') {
            // A quote begins a new word even right behind a letter: ab"cd" is two words. The empty
            // word is added at once, so that "" counts.
            words.push_back({{}, true});
            inQuotes = true;
            inWord = false;
        } else if (c == '\n' || c == ';') {
            steps.emplace_back();
            inWord = false;
        } else if (c == '#') {
            // Steps back by one because the loop goes forward again. It then meets the line end,
            // which closes the step, or the end of the text.
            i = std::min(text.find('\n', i), text.size()) - 1;
        } else if (IsSpace(c)) {
            inWord = false;
        } else {
            if (!std::exchange(inWord, true)) words.emplace_back();
            words.back().text += c;
        }
    }
    // Blank lines and lines with only a remark leave empty steps. Without them, ReadScript can
    // rely on a first word.
    std::erase_if(steps, [](const std::vector<Word>& words) { return words.empty(); });
    return steps;
}

// Adds to `out` as it goes. After a failure the steps before the unknown one are still in it, and
// callers must not play them.
bool ReadScript(std::string_view text, std::vector<Step>& out) {
    for (std::vector<Word>& words : SplitSteps(text)) {
        Step step{nullptr, {}, {}};
        for (const Word& word : words)
            step.line += (step.line.empty() ? "" : " ") + word.text;
        for (const VerbName& entry : Verbs) {
            if (words[0].text == entry.name) step.verb = entry.verb;
        }
        if (!step.verb) {
            std::fprintf(stderr, "%s: there is no such step\n", step.line.c_str());
            return false;
        }
        step.words.assign(words.begin() + 1, words.end());
        out.push_back(std::move(step));
    }
    return true;
}

struct Player {
    std::mutex mutex;
    std::vector<Step> steps;
    size_t next = 0;
    uint32_t begun = 0;    // the step that is next
    std::string followed;  // the file that tells how it goes on
    size_t read = 0;       // so much of it is played already

    // Takes the next line, once it is written whole.
    void ReadOn() {
        std::string text;
        // Nothing is read unless a file is followed and has grown beyond what was played.
        if (followed.empty() || !ReadWholeFile(followed, text) || text.size() <= read) return;
        // With "click 1" and a line end, followed by "wait 2", the first call takes "click 1" and
        // sets `read` to 8. "wait 2" stays until its own line end is written.
        const size_t end = text.find('\n', read);
        if (end == text.npos) return;
        steps.clear();
        next = 0;
        begun = Ticks();
        // A line with an unknown verb is dropped whole, yet `read` moves past it, so the lines
        // behind it can still be played.
        if (!ReadScript(std::string_view(text).substr(read, end - read), steps)) steps.clear();
        read = end + 1;
    }

    // Without PLATFORM_SCRIPT the player is idle. A script that is named but cannot be read ends
    // the program, so that a run does not pass without playing it.
    Player() {
        std::string path;
        std::string text;
        if (!ReadEnvironment("PLATFORM_SCRIPT", path)) return;
        if (!ReadWholeFile(path, text) || !ReadScript(text, steps)) {
            std::fprintf(stderr, "%s cannot be played\n", path.c_str());
            std::_Exit(1);
        }
        begun = Ticks();
    }
};

Player& ThePlayer() {
    static Player* const player = new Player;
    return *player;
}

Progress Follow(const Step& step, uint32_t) {
    if (step.words.size() != 1) return Progress::Wrong;
    // Takes no lock, since PlayScriptStep holds it already. Steps left in the present script are
    // played first; the file is read once they run out.
    ThePlayer().followed = step.words[0].text;
    ThePlayer().read = 0;
    return Progress::Done;
}

}  // namespace

bool StartScript(std::string_view text) {
    std::vector<Step> steps;
    // Read before the lock is taken, and a text with an unknown step leaves the running script as
    // it was.
    if (!ReadScript(text, steps)) return false;
    Player& player = ThePlayer();
    const std::lock_guard lock(player.mutex);
    player.steps = std::move(steps);
    player.next = 0;
    player.begun = Ticks();
    player.followed.clear();
    return true;
}

bool IsScriptRunning() {
    Player& player = ThePlayer();
    const std::lock_guard lock(player.mutex);
    // A followed file may always grow, so this stays true until StartScript ends the following.
    return player.next < player.steps.size() || !player.followed.empty();
}

void SetScriptLoss(std::function<void()> lose) {
    const std::lock_guard lock(ThePlayer().mutex);
    Loss() = std::move(lose);
}

// True when the script has moved on by one step, false when there is none, it still waits, or it
// is for another thread.
bool PlayScriptStep(WindowThread& thread) {
    Player& player = ThePlayer();
    const std::lock_guard lock(player.mutex);
    if (player.next >= player.steps.size()) player.ReadOn();
    if (player.next >= player.steps.size()) return false;
    // Another thread's windows are its own to play with. Where there are none at all, the step waits in vain.
    const bool hasWindow = !thread.topLevels.empty();
    // Leaves the step to the threads that have windows, and does so before its lateness is judged.
    if (!hasWindow && Screen::Get().HasWindows()) return false;
    const Step& step = player.steps[player.next];
    // Without any window the verb is not called, but its time runs on.
    const Progress progress = hasWindow ? step.verb(step, player.begun) : Progress::NotYet;
    // Await gets 60 seconds, the other verbs 10.
    const uint32_t patience = step.verb == Await ? 6 * Patience : Patience;
    const bool isLate = progress == Progress::NotYet && Ticks() - player.begun > patience;
    if (progress == Progress::Wrong || isLate) {
        std::fprintf(stderr, "%s: %s\n", step.line.c_str(), isLate ? "waited in vain" : "cannot be done");
        // A script of its own ends the program with code 1 at the first failure. While a file is
        // followed, the failed step is only reported and passed over.
        if (player.followed.empty()) std::_Exit(1);
    } else if (progress == Progress::NotYet) {
        return false;
    }
    ++player.next;
    // Each step's patience counts from when it became the next one, not from the script's start.
    player.begun = Ticks();
    return true;
}

}  // namespace platform
