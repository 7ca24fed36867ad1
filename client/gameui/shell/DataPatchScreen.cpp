/*
 * Starts the connection while it is being built, and then only reacts: network events change the
 * line that tells the step, statistics change the rate, and download notices change the byte
 * counts behind the meter. A failed connection goes on to the disconnected screen with a composed
 * reason, whether it fails at once or later. A change of the context counts as the end of the
 * download, and there it is decided whether the characters or the game come next.
 */
#include "client/gameui/shell/DataPatchScreen.h"

#include <algorithm>

#include "client/data/DataDownload.h"
#include "client/gameui/shell/ShellNames.h"
#include "client/net/ClientNet.h"
#include "client/net/GlueMessages.h"
#include "client/net/PacketController.h"
#include "client/services/IProgram.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/elements/UIMeter.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName PatchField("DataPatchField"), StepText("ErrorText"), ProgressText("PatchText"), RateText("RateText"),
    Progress("PatchProgress");
constexpr uint32_t Quit = UIName("QuitButton"), Flow = UIName("AnimateMe"), Animate = UIName("animate");
constexpr double Kilobyte = 1024;

}  // namespace

DataPatchScreen::DataPatchScreen(UIScreenManager& screens, IProgram& ofProgram, DataDownload& download)
    : UIScreen(screens), program(ofProgram) {
    field = FindElement(layout::DataPatch, PatchField);
    // Without the field all these links stay null. Each use checks its own, so connecting and
    // loading go on with nothing to show.
    if (field) {
        stepText = field->NeedDescendant(StepText);
        progressText = field->NeedDescendant(ProgressText);
        rateText = field->NeedDescendant(RateText);
        meter = field->NeedDescendant(Progress);
        if (meter) flow = meter->FindDescendantById(Flow);
    }
    ListenToElement(Quit, MouseReleaseOn);
    Tell(InterfaceText("ID_DataPatch_ConnectingVask"));
    const NetErrorRecord error = program.Connect();
    // A failure known at once takes the same way as one that the network reports later. Nothing
    // has been listened to yet, and net stays null for the destructor.
    if (!error.IsSuccess()) {
        OnConnectFailed(error);
        return;
    }
    if (PacketController* const packets = PacketController::Get()) {
        net = &packets->GetNet();
        net->AddListener(*this);
        download.AddObserver(*this);
    }
}

// The network may be gone, with another one in its place.
DataPatchScreen::~DataPatchScreen() {
    PacketController* const packets = PacketController::Get();
    // The kept pointer is only compared until it proves to be the network of today; one that has
    // gone is never touched.
    if (net && packets && &packets->GetNet() == net) net->RemoveListener(*this);
}

void DataPatchScreen::Tell(const StringInfo& step) {
    if (stepText) stepText->SetText(step);
}

void DataPatchScreen::SetArgument(const wpstring& text) {
    Tell(LiteralText(text));
}

// The quit button is the only element listened to, so the id need not be looked at.
void DataPatchScreen::OnElementMessage(uint32_t, UIElement*, uint32_t, uintptr_t) {
    program.Quit();
}

// --- the connection -------------------------------------------------------------------------------------------------

void DataPatchScreen::OnNetEvent(NetEvent event, uint32_t a, uint32_t b, const NetErrorRecord& why) {
    // The two numbers have a meaning here only for LoginSent, and the error only for
    // ConnectFailed.
    switch (event) {
        case NetEvent::LoginSent: {
            StringInfo text = InterfaceText("ID_DataPatch_Connecting1");
            text.SetVariableUInt(StringHash("so_far"), a);
            text.SetVariableUInt(StringHash("total"), b);
            return Tell(text);
        }
        case NetEvent::ConfirmationSent: return Tell(InterfaceText("ID_DataPatch_Connecting2"));
        case NetEvent::Connected: return Tell(InterfaceText("ID_DataPatch_Connected"));
        case NetEvent::ConnectFailed: return OnConnectFailed(why);
        case NetEvent::ServerLeft: return;  // the whole game hears that
    }
}

// Builds one text inside another: the reason, with host, port and error code filled in, becomes
// the "error" of the sentence that the next screen shows.
void DataPatchScreen::OnConnectFailed(const NetErrorRecord& why) {
    StringInfo reason;
    // A bad address has words of its own. A failure that names no real error gets the general
    // ones, and any other brings its own token and table.
    if (why == net_error::BadServerAddress) {
        reason = InterfaceText("ID_NetErr_ResolveHostname");
    } else if (why == net_error::Generic || why.IsSuccess()) {
        reason = InterfaceText("ID_NetErr_Error");
    } else {
        reason.Set(why.token, why.table);
    }
    // The table may have no text for that token.
    if (!reason.IsValid()) reason = InterfaceText("ID_NetErr_Error");
    const std::u16string_view named = program.GetHost().AsView();
    // Only the first of several hosts is named. From "one:9001,two" comes "one:9001", then host
    // "one" and port "9001". Without a comma or colon the search finds nothing and substr takes
    // all there is.
    const std::u16string_view host = named.substr(0, named.find(u','));
    const size_t colon = host.find(u':');  // behind which it brings a port of its own
    reason.SetVariableLiteral(StringHash("HOST"), wpstring(host.substr(0, colon)));
    reason.SetVariableIntFormatted(StringHash("port"), program.GetPort(), false, 10);
    // Comes after the program's port, to replace it.
    if (colon != host.npos) reason.SetVariableLiteral(StringHash("port"), wpstring(host.substr(colon + 1)));
    reason.SetVariableUInt(StringHash("error"), program.GetCryptoErrorCode());
    StringInfo text = InterfaceText("ID_DataPatch_ConnectFailed");
    text.SetVariableStringInfo(StringHash("error"), reason);
    GetScreenManager()->RequestScreen(screen_name::Disconnected, text.ToString());
}

void DataPatchScreen::OnStatistics(const transport::NetStatistics& statistics) {
    const double rate = statistics.ReceiveRate();
    const uint32_t state = rate > 0 ? Animate : ui_state::Stateless;
    // Reports keep coming, but the state is set only when the flow starts or stops.
    if (flow && flow->GetStateId() != state) flow->SetState(state);
    StringInfo text = InterfaceText("ID_DataPatch_PatchRate");
    // A rate of 1536 is shown as 1.5, with two decimals.
    text.SetVariableFloat(StringHash("rate"), rate / Kilobyte, 2);
    if (rateText) rateText->SetText(text);
}

// --- the data -------------------------------------------------------------------------------------------------------

void DataPatchScreen::OnNotify(DownloadStep step, uint32_t value) {
    switch (step) {
        case DownloadStep::Announced:
            // Once the total is known, a late announcement must not put the waiting text back over
            // the progress.
            if (!isTotalKnown) {
                StringInfo text = InterfaceText("ID_DataPatch_Waiting");
                text.SetVariableUInt(StringHash("total"), value);
                Tell(text);
            }
            break;
        case DownloadStep::Remaining:
            // The value is what is still to come. With 3000 bytes received and 7000 remaining the
            // total is 10000, and the meter stands at 30 percent.
            total = done + value;  // some of it may have come before
            isTotalKnown = true;
            Tell(InterfaceText("ID_DataPatch_Patching"));
            break;
        case DownloadStep::Finished:
            isTotalKnown = true;
            // Fills the meter even if the files did not add up to the total.
            done = total;
            Tell(InterfaceText("ID_DataPatch_PatchingDone"));
            break;
        // Counted also before the total is known, for Remaining builds upon it.
        case DownloadStep::FileReceived: done += value; break;
    }
    ShowProgress();
}

void DataPatchScreen::ShowProgress() {
    if (!isTotalKnown) return;
    // With nothing to load the share is 1, which also avoids dividing by zero. More bytes than
    // expected do not push it past the end.
    const double share = total ? std::min(static_cast<double>(done) / static_cast<double>(total), 1.0) : 1;
    if (meter) meter->SetFloatProperty(ui_meter::GoalPosition, static_cast<float>(share));
    StringInfo text = InterfaceText("ID_DataPatch_PatchProgress");
    // Cut off, not rounded: 99.9 percent is shown as 99, so that 100 means done.
    text.SetVariableInt(StringHash("percent"), static_cast<int32_t>(share * 100));
    text.SetVariableUInt64(StringHash("total"), static_cast<uint64_t>(static_cast<double>(total) / Kilobyte));
    if (progressText) progressText->SetText(text);
}

// --- and on ---------------------------------------------------------------------------------------------------------

const CharacterEntry* DataPatchScreen::FindNamedCharacter() const {
    const wpstring name = program.TakeCharacterName();
    if (name.IsEmpty()) return nullptr;
    // Those who may do more than others bear a sign before their names.
    const wpstring marked = wpstring::Concat(u"+", name);
    // The result points into this set, so it is good only while the entries stay as they are.
    for (const CharacterEntry& each : GetScreenContext()->GetCharacterSet().entries) {
        const bool isNamed = each.name.CompareCase(name, false) == 0 || each.name.CompareCase(marked, false) == 0;
        // An entry without an id cannot enter the game; the search goes on past it.
        if (isNamed && each.id != InstanceID::Null) return &each;
    }
    return nullptr;
}

void DataPatchScreen::OnContextChanged() {
    // Whatever the counts say, the meter ends full, if a total was ever known.
    done = total;
    ShowProgress();
    const CharacterEntry* const character = FindNamedCharacter();
    if (character) GetScreenContext()->Select(character->id);  // also for when he comes back from the land
    // If the request cannot be sent, the player gets the list of characters, as he does when no
    // name was given or none fits.
    const bool isEntering = character && SendEnterWorld(character->id, GetScreenContext()->GetAccount());
    GetScreenManager()->RequestScreen(isEntering ? screen_name::Play : screen_name::Characters);
}
