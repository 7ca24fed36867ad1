#include "launcher/app/pages/LPAuthenticate.h"

#include <algorithm>
#include <cstdlib>

#include "launcher/app/agent/LSettings.h"
#include "launcher/winlib/TWinApp.h"
#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/Format.h"
#include "platform/Text.h"

namespace launcher {

using namespace login_page;

namespace {

constexpr std::u16string_view None = u"~";
constexpr uint32_t LongestName = 256, LongestPassword = 32;
constexpr size_t LongestCenter = 511;

// Addresses of the log-in service that have moved. All have another port now, and the first has a name.
constexpr const char16_t* MovedServers[] = {u"203.0.113.10", u"login1.brasken.example", u"login2.brasken.example",
                                            u"login3.brasken.example", u"login4.brasken.example"};
constexpr int32_t MovedPort = 5001, PresentPort = 5002;
constexpr std::u16string_view NewName = u"login.%s.brasken.example";

bool IsSame(const char16_t* a, const std::u16string& b) {
    return platform::CompareNoCase(a, b.c_str()) == 0;
}

// Answers whether anything has changed.
bool Correct(std::u16string& address, int32_t& port, std::u16string product) {
    const bool isMoved = std::ranges::any_of(MovedServers, [&](const char16_t* each) { return IsSame(each, address); });
    const bool hasOldPort = isMoved && port == MovedPort;
    if (hasOldPort) port = PresentPort;
    if (!IsSame(MovedServers[0], address)) return hasOldPort;
    std::ranges::transform(product, product.begin(), [](char16_t c) { return platform::ToLower(c); });
    address = NewName;
    address.replace(address.find(u"%s"), 2, product);
    return true;
}

std::u16string Number(int32_t number) {
    return platform::FromUtf8(platform::Format("%d", number));
}

}  // namespace

LPAuthenticate::LPAuthenticate(TWin* parent, LauncherHost& host)
    : LPhase(parent, host, Dialog),
      userName(this, UserName),
      password(this, Password),
      centerList(this, DataCenters),
      continentList(this, Continents),
      next(this, login_page::Next),
      newPlayer(this, NewPlayer),
      forgot(this, Forgot),
      maintain(this, Maintain) {}

bool LPAuthenticate::LoadProperties(LAgent& agent) {
    const auto read = [&agent](const LProperty& wanted, int32_t& out) {
        const LValue* const value = agent.GetProperty(wanted);
        if (value) out = static_cast<int32_t>(LValue::OfText(value->GetText()).GetInt64());
    };
    if (agent.GetProperty(property::Username)) userName.SetText(agent.GetText(property::Username));
    if (agent.GetProperty(property::Password)) password.SetText(agent.GetText(property::Password));
    read(property::LXDataCenter, center);
    read(property::LXFauxDataCenter, continent);
    if (agent.IsSet(property::SkipLogin)) RequestNext();
    return true;
}

void LPAuthenticate::Show() {
    isIn = false;
    userName.Hwnd().Send(platform::edit::LimitText, LongestName);
    password.Hwnd().Send(platform::edit::LimitText, LongestPassword);
    LoadDataCenters();
    FillLists();
    if (userName.GetWideText().empty()) {
        const std::u16string last = LSettings::GetText("DefaultUsername", None);
        if (last != None) userName.SetText(last);
    }
    SetBusy(false);
    ShowWin();
    const bool wantsPassword = !userName.GetWideText().empty() && password.GetWideText().empty();
    (wantsPassword ? password : userName).Hwnd().Focus();
    UpdateNext();
}

void LPAuthenticate::LoadDataCenters() {
    constexpr int32_t Most = 1000;
    const std::string none = platform::ToUtf8(None);
    centers.clear();
    for (int32_t i = 0; i < Most; ++i) {
        const std::string section = platform::Format("DataCenter_%d", i);
        std::u16string name = LSettings::GetText(section.c_str(), "Name", None, LongestCenter);
        std::u16string address = LSettings::GetText(section.c_str(), "ServerAddress", None, LongestCenter);
        int32_t port = LSettings::GetInt("ServerPort", -1, section.c_str());
        if (name == None || address == None || port == -1) break;
        if (Correct(address, port, host.Strings().SornProduct()))
            static_cast<void>(LSettings::Write({{"ServerAddress", address}, {"ServerPort", Number(port)}}, section));
        centers.push_back({std::move(name), std::move(address), port});
    }
    if (centers.empty()) {
        const std::u16string file = platform::FromUtf8(platform::FullPath(LSettings::File));
        host.ReportMessage(LauncherHost::Severity::Failure, CorruptFile, file);
        std::_Exit(-1);
    }
    if (center == -1) center = LSettings::GetInt("DefaultDataCenter", 0);
    if (center < 0 || static_cast<size_t>(center) >= centers.size()) center = 0;
    if (continent == -1) continent = LSettings::GetInt("DefaultFauxDataCenter", 0);
    if (continent < 0 || continent > 2) continent = 0;
}

void LPAuthenticate::FillLists() {
    centerList.ResetContent();
    for (const TDataCenterInfo& each : centers)
        centerList.AddString(each.name);
    centerList.SetCurSel(center);
    ApplyDataCenter();

    continentList.ResetContent();
    for (const TextId id : {AmericaText, EuropeText})
        continentList.AddString(Text(id));
    if (LSettings::GetInt("IsShadowVisible", 0) != 0) continentList.AddString(Text(ShadowText));
    continentList.SetCurSel(continent < continentList.GetCount() ? continent : 0);
}

void LPAuthenticate::ApplyDataCenter() {
    const int32_t chosen = centerList.GetCurSel();
    if (chosen < 0 || static_cast<size_t>(chosen) >= centers.size()) return;
    const TDataCenterInfo& wanted = centers[static_cast<size_t>(chosen)];
    host.SornInfo() = {platform::Narrow(wanted.address), static_cast<uint32_t>(wanted.port)};
}

void LPAuthenticate::SetBusy(bool busy) {
    isBusy = busy;
    for (TWin* const each : std::initializer_list<TWin*>{&userName, &password, &next, &newPlayer, &forgot, &maintain})
        busy ? each->DisableWin() : each->EnableWin();
    const bool hasContinents = !IsSame(u"ZR1", host.Strings().SornProduct());
    continentList.Hwnd().Enable(!busy && hasContinents);
    hwnd.Item(Status).SetText(busy ? Text(LoggingIn) : std::u16string());
}

// Whoever is in may go on; else the service is asked, and tells it as an event.
bool LPAuthenticate::Commit(LAgent& agent) {
    if (isBusy) return isIn;
    const ZR2SornInfo& server = host.SornInfo();
    if (!agent.Login(userName.GetWideText(), password.GetWideText(), server.host, server.port)) {
        ShowFailure(NoAuthenticationServer);
        return false;
    }
    SetBusy(true);
    DisableNext();
    return false;
}

bool LPAuthenticate::Hide() {
    HideWin();
    return true;
}

void LPAuthenticate::SaveProperties(LAgent& agent) {
    const std::u16string name = userName.GetWideText();
    const int32_t chosenCenter = centerList.GetCurSel(), chosenContinent = continentList.GetCurSel();
    agent.SetProperty(property::Username, LValue::OfText(name));
    agent.SetProperty(property::Password, LValue::OfText(password.GetWideText()));
    agent.SetProperty(property::SkipLogin, LValue::OfBool(true));
    agent.SetProperty(property::LXDataCenter, LValue::OfInt64(chosenCenter));
    agent.SetProperty(property::LXFauxDataCenter, LValue::OfInt64(chosenContinent));
    std::vector<LSettings::Change> changes;
    if (!name.empty()) changes.push_back({"DefaultUsername", name});
    if (chosenCenter >= 0) changes.push_back({"DefaultDataCenter", Number(chosenCenter)});
    if (chosenContinent >= 0) changes.push_back({"DefaultFauxDataCenter", Number(chosenContinent)});
    static_cast<void>(LSettings::Write(changes));  // then they are typed again the next time
}

bool LPAuthenticate::HandleEvent(const LEvent& event) {
    if (event.category != LEvent::Navigation || event.code != navigation::Go) return LPhase::HandleEvent(event);
    isIn = event.value.GetBool();
    if (isIn) {
        RequestNext();
    } else {
        SetBusy(false);
        UpdateNext();
        password.Hwnd().Focus();
        password.SetSel({0, UINT32_MAX});
    }
    return isIn;
}

void LPAuthenticate::DisableNext() {
    next.DisableWin();
    LPhase::DisableNext();
}

void LPAuthenticate::EnableNext() {
    ApplyDataCenter();
    next.EnableWin();
    LPhase::EnableNext();
}

void LPAuthenticate::UpdateNext() {
    if (isBusy || !hwnd.IsVisible()) return;
    const bool isComplete = !userName.GetWideText().empty() && !password.GetWideText().empty();
    isComplete&& centerList.GetCurSel() >= 0 ? EnableNext() : DisableNext();
}

bool LPAuthenticate::OnCommand(int32_t id) {
    constexpr int32_t CreateAccountUrl = 134, PasswordResetUrl = 135, MaintainAccountUrl = 1001;
    switch (id) {
        case login_page::Next: RequestNext(); return true;
        case NewPlayer: host.OpenUrl(CreateAccountUrl); return true;
        case Forgot: host.OpenUrl(PasswordResetUrl); return true;
        case Maintain: host.OpenUrl(MaintainAccountUrl); return true;
        default: return false;
    }
}

bool LPAuthenticate::OnControlCommand(int32_t id, platform::Window control, uint32_t code) {
    const bool isEdited = (id == UserName || id == Password) && code == platform::edit::Changed;
    const bool isChosen = id == DataCenters && code == platform::combo_box::SelectionChanged;
    if (!isEdited && !isChosen) return LPhase::OnControlCommand(id, control, code);
    UpdateNext();
    return true;
}

}  // namespace launcher
