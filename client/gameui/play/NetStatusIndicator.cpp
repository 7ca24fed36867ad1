/*
 * Shows the state of the connection from the statistics that the network object reports. Each
 * report goes through OnStatistics, which refreshes the hint, adds a column to the graph if the
 * player's options want one, and picks the sign's state from the time since something was last
 * received. The graph is not painted there: the sign is invalidated, and DrawGraph runs when it
 * tells that it has been drawn. Without a sign the constructor registers for nothing.
 */
#include "client/gameui/play/NetStatusIndicator.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/TellPlayer.h"
#include "client/glue/calls/OptionCalls.h"
#include "client/net/ClientNet.h"
#include "client/net/PacketController.h"
#include "client/render/SurfaceRect.h"
#include "client/ui/UITexts.h"

namespace {

constexpr UIName Sign("NetStatusField"), Good("good"), Bad("bad"), Ugly("ugly"), BorderPixels("border_pixels");
constexpr int32_t LargestSide = 32;

ClientNet* FindNet() {
    PacketController* const packets = PacketController::Get();
    return packets ? &packets->GetNet() : nullptr;
}

// The four parts are properties of the sign, named by a prefix and the colour: for "sent" they are
// r_sent, g_sent, b_sent and a_sent.
RGBAColor ColorOf(const UIElement& sign, const char* name) {
    const auto part = [&](const char* which) {
        return sign.GetFloatProperty(UIName(PString::Concat(which, name).AsView()));
    };
    return {part("r_"), part("g_"), part("b_"), part("a_")};
}

RGBAColor Mix(const RGBAColor& a, const RGBAColor& b, float share) {
    return {std::lerp(a.r, b.r, share), std::lerp(a.g, b.g, share), std::lerp(a.b, b.b, share),
            std::lerp(a.a, b.a, share)};
}

}  // namespace

void NetGraph::SetWidth(size_t columns) {
    if (columns > width) history.clear();
    // The newest columns stand at the end, so the front is cut. With 30 columns and a new width of
    // 20, the first 10 go.
    if (columns < history.size()) history.erase(history.begin(), history.end() - static_cast<ptrdiff_t>(columns));
    width = columns;
}

void NetGraph::Add(const Column& column) {
    if (width == 0) return;
    // SetWidth never leaves more than `width` columns, so dropping one is enough to make room.
    if (history.size() == width) history.erase(history.begin());
    history.push_back(column);
}

// A pixel more for each doubling, from 8 bytes a second on; the last one is as bright as the way to the next doubling
// is long.
void NetGraph::Draw(SurfaceRect& picture, const Colors& colors) const {
    // With 1000 bytes a second, count is 125 and doublings is 6, so rows 0 to 6 are filled. The
    // share is 125 / 64 - 1, about 0.95, and the eighth pixel gets 95 percent of the colour.
    constexpr uint32_t Least = 8;
    picture.Fill(colors.back);
    // Each direction keeps to its own half. A picture 32 high gives 15, so a full bar covers rows
    // 0 to 15 and ends where the one from the other side does.
    const auto height = static_cast<int32_t>(picture.Height()), highest = std::max(height / 2 - 1, 0);
    int32_t x = 0;
    const auto draw = [&](uint32_t value, const RGBAColor& color, bool isFromBelow) {
        if (value < Least) return;
        const uint32_t count = value / Least;
        // The test above makes count at least 1, so bit_width is at least 1 and doublings cannot
        // be negative.
        const auto doublings = static_cast<int32_t>(std::bit_width(count)) - 1;
        const int32_t full = std::min(doublings, highest);
        const auto fill = [&](int32_t from, int32_t to, const RGBAColor& with) {
            isFromBelow ? picture.FillRect(with, {x, height - to, x + 1, height - from})
                        : picture.FillRect(with, {x, from, x + 1, to});
        };
        fill(0, full + 1, color);
        // A bar that has reached its limit gets no partial pixel, which would reach into the other
        // half.
        if (full == highest) return;
        const float share = static_cast<float>(count) / static_cast<float>(1u << doublings) - 1;
        fill(full + 1, full + 2, Mix(colors.back, color, share));
    };
    for (const Column& column : history) {
        draw(column.sent, colors.sent, false);
        draw(column.received, colors.received, true);
        x++;
    }
}

NetStatusIndicator::NetStatusIndicator(UIController& parentController, UIElement& bar)
    : UIPanelController(parentController),
      sign(bar.NeedDescendant(Sign)),
      good(sign ? sign->GetFloatProperty(Good) : 0),
      bad(sign ? sign->GetFloatProperty(Bad) : 0),
      ugly(sign ? sign->GetFloatProperty(Ugly) : 0) {
    if (!sign) return;
    if (WeenieObject* const player = PlayerWeenie()) {
        player->Events().Register(game_event::OptionsLoaded, *this);
        player->Events().Register(game_event::OptionsChanged, *this);
    }
    // The sign has to report its drawing, because DrawGraph is run by the message that is listened
    // for on the next line.
    sign->SetBoolProperty(ui_property::NotifyOnDraw, true);
    ListenToElement(Sign, ui_message::DrawDone);
    if (ClientNet* const net = FindNet()) net->AddListener(*this);
}

// A new connection may have a network object of its own.
NetStatusIndicator::~NetStatusIndicator() {
    if (ClientNet* const net = FindNet()) net->RemoveListener(*this);
}

void NetStatusIndicator::OnOptionsLoaded(WeenieObject& source) {
    hasGraph = weenie_call::ShowsLatencyGraph(&source);
    // Drawing the sign again makes the graph appear or vanish with the option, without waiting for
    // the next report.
    if (sign) sign->Invalidate();
}

// --- what the connection says ---------------------------------------------------------------------------------------

void NetStatusIndicator::OnStatistics(const transport::NetStatistics& statistics) {
    if (!sign) return;
    const transport::NetStatSample& last = statistics.Last();
    const auto rate = [&last](uint32_t bytes) {
        // A sample that covers no time counts as a rate of 0, which also avoids the division by
        // zero.
        return last.interval > 0 ? static_cast<float>(bytes) / last.interval : 0;
    };
    const float sent = rate(last.bytesSent), received = rate(last.bytesReceived);
    ShowFigures(statistics, sent, received);
    if (hasGraph) {
        // A sign narrower than its two borders has a negative inner width. It is raised to 0
        // before the cast, which would otherwise make it huge; with a width of 0 the graph keeps
        // nothing.
        graph.SetWidth(static_cast<size_t>(std::max(GetInside().Width(), 0)));
        graph.Add({static_cast<uint32_t>(sent), static_cast<uint32_t>(received)});
        sign->Invalidate();
    }
    const float delay = last.sinceReceived;
    // The exchange keeps the last answer, so the player is told when the silence begins or ends
    // and not at each report. A delay of exactly `bad` already counts as silent.
    const bool wasSilent = std::exchange(isSilent, delay >= bad);
    if (isSilent != wasSilent) TellPlayer(InterfaceText(isSilent ? "ID_Connection_Silent" : "ID_Connection_Answers"));
    // The longest limit is tested first. If good, bad and ugly were 1, 5 and 10, a delay of 6
    // would give Bad, and one of 0.5 would leave the sign stateless.
    const uint32_t state = delay >= ugly ? Ugly : delay >= bad ? Bad : delay >= good ? Good : ui_state::Stateless;
    if (sign->GetStateId() != state) sign->SetState(state);
}

void NetStatusIndicator::ShowFigures(const transport::NetStatistics& statistics, float sent, float received) {
    // A latency of 0.085 is shown as 85, and a resend ratio of 0.02 as 2.
    constexpr double Thousandths = 1000, Percent = 100;
    StringInfo hint = InterfaceText(hasGraph ? "ID_Indicator_TT_NetStatusBW" : "ID_Indicator_TT_NetStatus");
    hint.SetVariableFloat(StringHash("latency"), statistics.Latency() * Thousandths, 1);
    hint.SetVariableFloat(StringHash("loss"), statistics.ResendRatio() * Percent, 1);
    if (hasGraph) {
        hint.SetVariableFloat(StringHash("BytesIn"), double{received}, 1);
        hint.SetVariableFloat(StringHash("BytesOut"), double{sent}, 1);
    }
    sign->SetTooltipText(hint);
}

// --- the graph ------------------------------------------------------------------------------------------------------

// Told from the sign's corner.
platform::PixelRect NetStatusIndicator::GetInside() const {
    const int32_t border = sign->GetIntProperty(BorderPixels);
    // The border is taken off both sides before the limit applies. A sign 40 wide with a border of
    // 2 leaves 36, which is cut to 32, so the columns run from 2 to 34.
    return {border, border, border + std::min(sign->GetWidth() - 2 * border, LargestSide),
            border + std::min(sign->GetHeight() - 2 * border, LargestSide)};
}

void NetStatusIndicator::DrawGraph() const {
    const platform::PixelRect inside = GetInside();
    UILayer* const layer = sign->GetRootLayer();
    Surface* const surface = layer ? layer->Picture() : nullptr;
    if (!surface || inside.IsEmpty()) return;
    // The inside is counted from the sign, but the surface belongs to the root layer, so the
    // sign's place in that layer is added.
    SurfaceRect picture(*surface, inside + sign->GetRootRelativePlace());
    graph.Draw(picture, {ColorOf(*sign, "back"), ColorOf(*sign, "sent"), ColorOf(*sign, "recv")});
}

void NetStatusIndicator::OnElementMessage(uint32_t, UIElement* sender, uint32_t, uintptr_t) {
    if (sender == sign && hasGraph) DrawGraph();
}
