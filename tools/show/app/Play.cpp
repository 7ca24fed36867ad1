// Plays the game without a window and a server, and prints what its panels ask of the player's scripts:
//
//     PROJECT_DAT=build/quick/data build/quick/bin/show play FOLDER sample/sessions/panels.play [1024x768 [German]]
//
// The player has come into the world (sample/messages/player.txt). Then goes, one after the other:
//
//     says [ sample/messages/guard.txt ]                      # the server; or what it says itself:
//     says [ 0x10069 [ property [ 262 ] value [ 3 ] ] ]
//     calls [ 0x00B40002 7 ]                                  # a function of the player's script, with numbers
//     press [ SKILLS ]                                        # a key, by its action; `hold` and `release` for longer
//     point [ 700 730 ]  click [ 700 730 ]  menu [ 700 730 ]  # the mouse; menu is its right button
//     wait [ 0.5 ]                                            # seconds
//     screen [ avatarselection ]                              # another one of the game
//     picture [ skills ]                                      # to FOLDER/skills.png

#include <cstdio>

#include "client/data/EnumMapper.h"
#include "client/gameui/common/Player.h"
#include "client/input/KeyMap.h"
#include "client/objects/WeenieObject.h"
#include "client/script/PackBuffer.h"
#include "client/script/ScriptHost.h"
#include "client/services/ReportFile.h"
#include "core/document/PFileParser.h"
#include "platform/File.h"
#include "tools/show/LogReader.h"
#include "tools/show/Verb.h"
#include "tools/show/app/PlayStage.h"
#include "tools/show/qualities/Delivery.h"

namespace {

class Steps {
public:
    Steps(PlayStage& where, const char* pictures) : stage(where), folder(pictures), actions(FetchActionNames()) {}

    // False when it makes no sense.
    bool Do(const PFileNode& step) {
        const PFileNode* const what = step.GetChild(0);
        const auto number = [&step](uint32_t index) {
            float value = 0;
            if (step.GetChild(index)) (void)step.GetChild(index)->GetFloat(value);
            return value;
        };
        const platform::Point place{static_cast<int32_t>(number(0)), static_cast<int32_t>(number(1))};
        if (!what) {
            return false;
        } else if (step.ValueIs("says")) {
            return what->ChildCount() ? stage.Say(step) : stage.Say(step.GetChildString(0).Text());
        } else if (step.ValueIs("calls")) {
            return Call(step);
        } else if (step.ValueIs("press") || step.ValueIs("hold") || step.ValueIs("release")) {
            uint32_t action = 0;
            if (!actions || !actions->NameToValue(step.GetChildString(0), action)) return false;
            if (step.ValueIs("press")) stage.Strike(action);
            if (step.ValueIs("hold")) PlayStage::Press(action);
            if (step.ValueIs("release")) PlayStage::Release(action);
        } else if (step.ValueIs("point")) {
            PlayStage::Point(place);
            stage.RunFrame();
        } else if (step.ValueIs("click") || step.ValueIs("menu")) {
            stage.Click(place, step.ValueIs("click") ? action::CLICK_LEFT : action::CLICK_RIGHT);
        } else if (step.ValueIs("wait")) {
            stage.Pass(static_cast<double>(number(0)));
        } else if (step.ValueIs("screen")) {
            stage.Screens().RequestScreen(UIName(step.GetChildString(0).Text()));
            stage.Pass(1);
        } else if (step.ValueIs("picture")) {
            stage.RunFrame();
            return PlayStage::SavePicture(folder + "/" + step.GetChildString(0).Text() + ".png");
        } else {
            return false;
        }
        return true;
    }

private:
    static bool Call(const PFileNode& step) {
        uint32_t function = 0;
        WeenieObject* const player = PlayerWeenie();
        if (!player || !step.GetChild(0)->GetUInt(function)) return false;
        PackBuffer arguments;
        for (uint32_t i = 1; i < step.ChildCount(); i++) {
            uint32_t number = 0;
            if (!step.GetChild(i)->GetUInt(number) || !arguments.Append(static_cast<int32_t>(number))) return false;
        }
        player->CallScriptFunction(function, arguments);
        return true;
    }

    PlayStage& stage;
    const std::string folder;
    const RefHandle<EnumMapper> actions;
};

int Play(Verb::Arguments arguments) {
    if (arguments.size() < 2 || arguments.size() > 4) return Verb::Misused;
    platform::Size size{1024, 768};
    if (arguments.size() > 2 && std::sscanf(arguments[2], "%dx%d", &size.width, &size.height) != 2)
        return Verb::Misused;
    const bool isGerman = arguments.size() > 3 && std::string_view(arguments[3]) == "German";
    LogReader log;
    PFileNode document;
    PlayStage stage;
    if (!PFileParser().ParseFile(document, arguments[1]) ||
        !stage.Open(size, isGerman ? language::German : language::English)) {
        return 1;
    }
    ScriptHost::Machine()->logsCalls = true;
    if (!stage.Enter()) return 1;
    stage.Pass(1);
    Steps steps(stage, arguments[0]);
    for (const RefHandle<PFileNode>& step : document.Children()) {
        log.Show();
        std::printf("--- %s\n", step->GetString().Text());
        if (!steps.Do(*step)) step->ReportError("\"%s\" cannot be done", step->GetString());
    }
    return IsSound(document) ? 0 : 1;
}

const Verb play("play",
                "FOLDER STEPS [WIDTHxHEIGHT [German]]: the play screen, with what a server says and a player does",
                Play);

}  // namespace
