// Takes what the game tells the player from a text (sample/messages/lantern.txt), packs each record, reads it back, and
// shows what arrived: as developers read it, and where it is a text for the player, as he does.

#include <cstring>

#include "client/qualities/records/CharacterTexts.h"
#include "client/qualities/records/ExaminationProfile.h"
#include "client/qualities/records/GameplayOptionsProfile.h"
#include "client/qualities/records/gmActInfo.h"
#include "client/qualities/records/gmCharGenResult.h"
#include "client/qualities/records/gmQuestInfo.h"
#include "tools/datamaker/RecordText.h"
#include "tools/show/Verb.h"
#include "tools/show/qualities/Delivery.h"
#include "tools/show/qualities/RecordPrinter.h"
#include "tools/show/qualities/Stage.h"

namespace {

// What each block's function gets: the reader that fills records from nodes, and the language
// against which a character's name is checked.
struct Teller {
    const RecordText text;
    const uint32_t language;
};

void Print(const wpstring& text) {
    std::printf("%s\n", platform::ToUtf8(text.AsView()).c_str());
}

// Each child node is one quest. It enters the log through AddOrUpdate rather than straight into
// the list, as a quest that the game reports would.
bool ShowQuests(const Teller& teller, const PFileNode& block) {
    gmQuestInfoList log, arrived;
    for (const RefHandle<PFileNode>& node : block.Children()) {
        gmQuestInfo quest;
        teller.text.Read(*node, quest);
        log.AddOrUpdate(quest);
    }
    if (!Deliver("the quest log", log, arrived)) return false;
    Print(arrived.Dump());
    for (const gmQuestInfo& quest : arrived) {
        StringInfo status;
        // A quest without a status text appears in the dump above but not in this part, which is
        // what the player reads.
        if (!quest.GetStatusText(status)) continue;
        Print(quest.name.ToString());
        Print(status.ToString());
        std::printf("\n");
    }
    return true;
}

// Entries come into their order, and those that nobody asked for are left out.
bool ShowExamination(const Teller& teller, const PFileNode& block) {
    // The entries are read into one profile and then added one by one to another, because reading
    // fills the list just as the text has it. The request is copied first, since what was asked
    // for decides which entries belong.
    ExaminationProfile told, profile, arrived;
    teller.text.Read(block, told);
    profile.request = told.request;
    for (const ExaminationProperty& entry : told.properties)
        profile.Add(entry);
    if (!Deliver("an examination", profile, arrived)) return false;
    RecordPrinter::Print(arrived);
    return true;
}

// The scene's own name in the text is the one that the data have for it.
gmSceneInfo ReadScene(const RecordText& text, PFileNode& node) {
    gmSceneInfo scene;
    text.Read(node, scene);
    // A name that is not found becomes an error of the node, and reading goes on. The error shows
    // up when the whole document is judged at the end.
    if (!scene.SetIdFromName(node.GetWideString())) node.ReportError("no scene is called \"%s\"", node.GetString());
    // The keyframes as read are moved out, which leaves the scene with none, and are then put back
    // through AddKeyframe. Adding to the same list that the loop walks would change it underfoot.
    const List<gmKeyframe> keyframes = std::exchange(scene.keyframes, {});
    for (const gmKeyframe& keyframe : keyframes)
        scene.AddKeyframe(keyframe);
    return scene;
}

bool ShowAct(const Teller& teller, const PFileNode& block) {
    gmActInfo act, arrived;
    for (const RefHandle<PFileNode>& node : block.Children()) {
        if (!node->ValueIs("scenes")) {
            // Whatever is not the list of scenes is taken as a member of the act itself.
            teller.text.ReadMember(*node, act);
            continue;
        }
        for (const RefHandle<PFileNode>& scene : node->Children())
            act.AddScene(ReadScene(teller.text, *scene));
    }
    // The scenes get the act's id only after all nodes are read, because the text may give the id
    // below the scenes.
    for (gmSceneInfo& scene : act.scenes)
        scene.actId = act.actId;
    if (!Deliver("an act", act, arrived)) return false;
    Print(arrived.Dump());
    wpstring lacks;
    for (const gmSceneInfo& scene : arrived.scenes) {
        // One string gathers the complaints of all scenes. A scene that fails its check is named
        // in a line of its own, and a string that stays empty means that nothing is lacking.
        if (!scene.Verify(lacks)) lacks.AppendFormat(u"# ... in \"%s\"\n", scene.name.ToString());
    }
    Print(lacks.IsEmpty() ? u"# it lacks nothing\n" : lacks);
    return true;
}

bool ShowEffects(const Teller& teller, const PFileNode& block) {
    // Each effect is packed and delivered by itself, so the sizes are told one by one. The first
    // that cannot be read back ends the block.
    for (const RefHandle<PFileNode>& node : block.Children()) {
        EffectUINode effect, arrived;
        teller.text.Read(*node, effect);
        if (!Deliver("an effect", effect, arrived)) return false;
        RecordPrinter::Print(arrived);
    }
    return true;
}

bool ShowCharacter(const Teller& teller, const PFileNode& block) {
    gmCharGenResult choices, arrived;
    teller.text.Read(block, choices);
    if (!Deliver("a character's choices", choices, arrived)) return false;
    RecordPrinter::Print(arrived);
    Print(RaceAndSexStringId(arrived.race, arrived.sex).ToString());
    // The name is checked as it arrived, against the letters of the language chosen on the command
    // line. A name that fails is only told of; it does not make the block fail.
    const bool isWritten =
        TabooTable::CheckCharacters(arrived.name, false, NameCharacters(teller.language)) == TabooResult::Fine;
    std::printf("# the language %s the letters of the name\n\n", isWritten ? "has" : "does not have");
    return true;
}

bool ShowProfile(const Teller& teller, const PFileNode& block) {
    // The aliases are listed from the copy that arrived, so they show that these too survived the
    // packing.
    GameplayOptionsProfile profile, arrived;
    teller.text.Read(block, profile);
    if (!Deliver("a player's profile", profile, arrived)) return false;
    RecordPrinter::Print(arrived);
    Print(arrived.ListAliases());
    return true;
}

// Ties the name of a top-level block to the function that shows it. A new kind of block needs a
// function with this signature and a row here.
constexpr struct {
    const char* name;
    bool (*show)(const Teller& teller, const PFileNode& block);
} Blocks[] = {{"quests", ShowQuests},   {"examination", ShowExamination}, {"act", ShowAct},
              {"effects", ShowEffects}, {"character", ShowCharacter},     {"profile", ShowProfile}};

int ShowTale(Verb::Arguments arguments) {
    // A fourth argument is accepted only if it is exactly "German"; any other, even "german",
    // counts as misuse.
    const bool isGerman = arguments.size() == 4 && std::strcmp(arguments[3], "German") == 0;
    if (arguments.size() != 3 && !isGerman) return Verb::Misused;
    const uint32_t language = isGerman ? language::German : language::English;
    const Stage stage(arguments[1], arguments[2], language);
    PFileNode document;
    if (!stage.IsReady() || !PFileParser().ParseFile(document, arguments[0])) return 1;

    // The lambda refers to the stage, which is declared earlier and so outlives the teller.
    const Teller teller{RecordText([&](std::string_view name) { return stage.IdOf(name); }), language};
    bool isWhole = true;
    for (const RefHandle<PFileNode>& node : document.Children()) {
        bool isKnown = false;
        for (const auto& block : Blocks) {
            if (!node->ValueIs(block.name)) continue;
            isKnown = true;
            // The function stands on the right of &=, which does not short-circuit: after a block
            // has failed, the later ones are still shown, and the failure is remembered.
            isWhole &= block.show(teller, *node);
        }
        if (!isKnown) node->ReportError("\"%s\" has no meaning here", node->GetString());
    }
    // The document is judged first, so its errors are told even if a delivery failed. Unlike a
    // failed delivery, an error in the text is told only after the blocks have been shown.
    return IsSound(document) && isWhole ? 0 : 1;
}

const Verb tale("tale", "TEXT DATA SOURCES [German]: what the game tells the player, as it arrives", ShowTale);

}  // namespace
