// A figure that does what it is told, by its behaviour table: a strip of pictures, and a log of its states, of how its
// requests end, and of its effects.
//
//     show motions day.png traveller.vd 1 ahead=1.45 2 turn=60 1 ahead=4.4 1 mode=Air 1 mode=Ground 1 play=Greet 3
//
// A number lets so many seconds go by. `ahead`, `right`, `up` and `turn` tell how it moves; `mode` and `element` where
// it is to get, at once with `force`; `play` and `stop` name motions, and `end` lets a loop come to its end. With
// `every=0.1` there is a picture each tenth of a second, and `from=20` looks from another side.

#include <cstdio>
#include <cstring>

#include "client/anim/AnimationEffectQueue.h"
#include "client/anim/MotionSequencer.h"
#include "client/data/EnumNames.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/body/VisualObjectCache.h"
#include "core/ids/Enumerations.h"
#include "core/ids/MotionStates.h"
#include "tools/show/FigureView.h"
#include "tools/show/RenderStage.h"
#include "tools/show/Verb.h"

namespace {

constexpr uint32_t PictureWidth = 1020, PictureHeight = 760;  // which any display has
constexpr float StepTime = 1 / 60.0f;

// A value without a name is told as its decimal number, so the log never loses it.
std::string NameOf(uint32_t group, uint32_t value) {
    PString name;
    return EnumValueToName(group, value, name) ? std::string(name.AsView()) : std::to_string(value);
}

// The figure owns its body and answers its questions: Do sets pace and turn, which the body reads
// through GetReportedVelocity and GetOmega, while effects and the ends of requests come back
// through GetHookQueue and ReportMotionStatus. Go lets time pass and logs what came of it.
class ToldFigure final : public IBodyOwner {
public:
    // False when there is none that moves by itself.
    [[nodiscard]] bool Init(DataID description) {
        body = bodies.GetVisualObject(this, description, false);
        // All of these are needed, for TellStates later uses the sequencer without asking again.
        return body && body->Setup() && body->GetSequencer() && body->GetSequencer()->Table();
    }
    ~ToldFigure() {
        // `body` is declared before the queue and the requests, so it outlives them in
        // destruction. Without this it could still turn to an owner whose members are gone.
        if (body) body->SetOwner(nullptr);
    }

    template <class... Arguments>
    void Tell(const char* format, const Arguments&... arguments) const {
        std::printf("%6.2f s  ", time);
        std::printf(format, arguments...);
        std::printf("\n");
    }

    void Go(float seconds) {
        // Time moves first, so whatever is reported from within Animate bears the time at the end
        // of the step.
        time += static_cast<double>(seconds);
        body->Animate(seconds, true);
        TellStates();
        TellEffects();
    }

    // "mode=Air"; false when that makes no sense.
    bool Do(const std::string& word, const char* value) {
        // The lookup is part of each condition below, so an unknown name falls through to the last
        // branch and is refused like an unknown word.
        const auto numberOf = [value](uint32_t group, uint32_t& out) { return EnumNameToValue(group, value, out); };
        const auto number = static_cast<float>(std::atof(value));
        uint32_t id = 0;
        if (word == "ahead") {
            pace.y = number;
        } else if (word == "right") {
            pace.x = number;
        } else if (word == "up") {
            pace.z = number;
        } else if (word == "turn") {
            turn = number;
        } else if (word == "mode" && numberOf(enumeration::MotionModes, id)) {
            // A mode that cannot be reached is only logged. Do still returns true, because the
            // word itself made sense.
            Tell("mode %s%s", value, body->SetMode(0, id) ? "" : ": there is no way");
        } else if (word == "force" && numberOf(enumeration::MotionModes, id)) {
            body->ForceMode(id);
        } else if (word == "element" && numberOf(enumeration::MotionElements, id)) {
            Tell("element %s%s", value, body->SetElement(id) ? "" : ": there is no way");
        } else if (word == "play" && numberOf(enumeration::Motions, id)) {
            BehaviorParams request(id);
            // The request is entered before the motion is played, so that its text is there even
            // if the end is reported from within PlayMotion.
            request.requestId = NewRequest(word, value);
            (void)body->PlayMotion(request);
        } else if (word == "stop" && numberOf(enumeration::Motions, id)) {
            Tell("stop %s: status %u", value, body->StopMotion(id));
        } else if (word == "end" && numberOf(enumeration::Motions, id)) {
            BehaviorParams last;
            last.requestId = NewRequest(word, value);
            body->FinishLoop(id, last);
        } else {
            return false;
        }
        return true;
    }

    const Position& GetPosition() const override { return position; }
    Vector GetReportedVelocity() const override { return pace; }
    Vector GetOmega() const override { return {0, 0, turn}; }
    // Init hands this object over as owner while `body` is still null, so the question may come
    // before there is an answer.
    bool HasContact() const override { return body && body->GetTargetMode() == motion_state::Ground; }
    Plane GetContactPlane() const override { return {{0, 0, 1}, 0}; }
    AnimationEffectQueue* GetHookQueue() override { return &effects; }
    void ReportMotionStatus(uint32_t request, uint32_t status) override {
        Tell("%s ends with status %u", requests.at(request).c_str(), status);
    }

    RefHandle<VisualObject> body;
    double time = 0;

private:
    uint32_t NewRequest(const std::string& word, const char* value) {
        // Entry 0 is the empty text from the start, so the first request gets number 1, and a
        // status for number 0 finds an entry too.
        requests.push_back(word + " " + value);
        Tell("%s", requests.back().c_str());
        return static_cast<uint32_t>(requests.size()) - 1;
    }

    static std::string NameOfLayer(const MotionState* layer) {
        return layer ? NameOf(enumeration::MotionModes, layer->GetState().mode) : "";
    }
    void TellStates() {
        const MotionSequencer& sequencer = *body->GetSequencer();
        std::string now = NameOfLayer(sequencer.Current());
        if (sequencer.Next()) now += " to " + NameOfLayer(sequencer.Next());
        // During a change the motions of the state being entered are listed, not those of the one
        // being left.
        MotionState* const layer = sequencer.Next() ? sequencer.Next() : sequencer.Current();
        std::string plays;
        for (const auto& [motion, entry] : layer->Playing())
            plays += " " + NameOf(enumeration::Motions, motion) + (entry.fadingOut ? " (ends)" : "");
        now += ":" + plays;
        // Compared with the last line told, so a state that lasts is logged once and not sixty
        // times a second.
        if (now != told) Tell("%s", now.c_str());
        told = now;
    }
    void TellEffects() {
        for (const auto& [effect, hook] : effects.started) {
            if (hook.last) Tell("begins %s, %.2f", NameOf(enumeration::Effects, effect).c_str(), hook.intensity);
        }
        // Keys that are no names of effects are passed over in silence.
        for (const auto& [key, hook] : effects.animationKeys) {
            PString name;
            if (EnumValueToName(enumeration::Effects, key, name)) Tell("begins %s", name.Text());
        }
        for (const auto& [effect, hook] : effects.stopped)
            Tell("ends %s", NameOf(enumeration::Effects, effect).c_str());
        for (const Impulse& impulse : effects.impulses)
            Tell("is pushed %s", impulse.jump ? "up" : "along");
        // Emptied after telling, or the next step would tell the same again.
        effects.animationKeys.Clear();
        effects.Flush();
    }

    VisualObjectCache bodies;
    AnimationEffectQueue effects;
    const Position position{0x10100001, Frame({12, 12, 0}, {})};
    Vector pace;  // metres a second: to the right, ahead and up
    float turn = 0;
    std::string told;
    std::vector<std::string> requests{""};  // by their numbers
};

// Lays the pictures out as a grid within one image, left to right and then down. The constructor
// chooses the cells, and each Draw fills the next one, so there should be no more calls than the
// pictures announced.
class Strip {
public:
    Strip(D3DRenderDevice& toDevice, RenderFrame& inFrame, VisualObject& figure, uint32_t pictures, float fromHeading)
        : device(toDevice), frame(inFrame), body(figure), heading(fromHeading), box(figure.GetBoundingBox()) {
        const Vector half = box.GetHalfSize();
        // Both x and y count, as the heading may show either side. The share of the height keeps a
        // thin figure's cell from becoming a mere slit.
        wide = std::max({half.x, half.y, half.z * 0.6f}) * 1.25f;
        high = half.z * 1.4f;
        // Tries each number of columns and keeps the one with the tallest cells; on a tie the
        // fewer columns stay. For 5 pictures of a figure as wide as high, 2 columns give a height
        // of 253, 3 give 340 and 4 give 255, so it is 3 columns in 2 rows.
        for (uint32_t columns = 1; columns <= pictures; columns++) {
            const uint32_t rows = (pictures + columns - 1) / columns, width = PictureWidth / columns;
            const uint32_t height = std::min(PictureHeight / rows, static_cast<uint32_t>(float(width) * high / wide));
            if (height <= cellHeight) continue;
            across = columns, cellWidth = width, cellHeight = height;
        }
    }

    void Draw() {
        device.EndScene();  // skins move once a frame
        // No clearing here, or the pictures already in the other cells would be lost. ShowMotions
        // clears once at the beginning.
        frame.BeginFrame(0);
        // With 3 cells across, place 4 is the second column of the second row.
        device.SetViewport(place % across * cellWidth, place / across * cellHeight, cellWidth, cellHeight);
        place++;
        // The larger of the two, so that the figure fits its cell in height as well as in width.
        const float size = std::max(high, wide * static_cast<float>(cellHeight) / static_cast<float>(cellWidth));
        LookAtFigure(frame, device, box.GetCenter().z, size, heading);
        const float far = wide * 8;
        const Vector field[] = {{-far, -far, 0}, {far, -far, 0}, {far, far, 0}, {-far, far, 0}};
        (void)frame.painter.DrawPolygon(field, {0.55f, 0.56f, 0.42f, 1}, true);
        (void)body.Draw(frame, {.position = Position(body.GetPosition().cellId, {}), .distance = 1, .isDynamic = true});
    }

private:
    D3DRenderDevice& device;
    RenderFrame& frame;
    VisualObject& body;
    const float heading;
    const BBox box;
    float wide = 0, high = 0;
    uint32_t across = 1, cellWidth = 0, cellHeight = 0, place = 0;
};

struct Telling {
    std::vector<std::pair<std::string, std::string>> words;  // a number stands alone
    float every = 0.25f, heading = 60, seconds = 0;

    // Keeps words and seconds in their order, as "1 turn=60 2" becomes three entries and 3 seconds
    // in all. `every` and `from` hold for the whole strip wherever they stand. False when no time
    // would pass.
    bool Read(Verb::Arguments arguments) {
        for (const char* const argument : arguments) {
            const char* const equals = std::strchr(argument, '=');
            if (!equals) {
                seconds += static_cast<float>(std::atof(argument));
                words.emplace_back("", argument);
                continue;
            }
            const std::string word(argument, equals);
            if (word == "every") {
                // Pictures are taken at most once a step, and Pictures divides by this, so it must
                // not reach zero.
                every = std::max(static_cast<float>(std::atof(equals + 1)), StepTime);
            } else if (word == "from") {
                heading = static_cast<float>(std::atof(equals + 1));
            } else {
                words.emplace_back(word, equals + 1);
            }
        }
        return seconds > 0;
    }
    // One at the beginning and one for each interval: 3 seconds at 0.25 make 13.
    uint32_t Pictures() const { return static_cast<uint32_t>(seconds / every + 0.5f) + 1; }
};

int ShowMotions(Verb::Arguments arguments) {
    Telling telling;
    if (arguments.size() < 3 || !telling.Read(arguments.subspan(2))) return Verb::Misused;
    RenderStage stage;
    if (!stage.OpenData()) return 1;
    (void)(LandDefs::SetMeasures({}) && LandDefs::SetWorldSize(255, 255));  // it stands somewhere
    if (!stage.CreateDevice(PictureWidth, PictureHeight)) return 1;
    ToldFigure figure;
    if (!figure.Init(FindDataIDByNameOfType(arguments[1], VisualDesc::Type))) {
        std::fprintf(stderr, "%s is no figure that moves by itself\n", arguments[1]);
        return 1;
    }
    {
        // Frame and strip live in a block of their own, so they are gone before the picture is
        // saved and before the figure they draw.
        RenderFrame frame;
        if (!frame.Init()) return 1;
        frame.SetClearColor({0.78f, 0.8f, 0.8f, 0});
        frame.BeginFrame(RenderFrame::ClearAll);
        Strip strip(*RenderDevice::Get()->AsD3DDevice(), frame, *figure.body, telling.Pictures(), telling.heading);
        float next = 0;
        for (const auto& [word, value] : telling.words) {
            // A word takes no time; what it does shows in the steps of the next number.
            if (!word.empty()) {
                if (figure.Do(word, value.c_str())) continue;
                std::fprintf(stderr, "%s=%s makes no sense\n", word.c_str(), value.c_str());
                return 1;
            }
            // Stopping at half a step rounds to the nearest number of steps and swallows float
            // errors: 0.02 s is one step, 0.03 s is two.
            for (float left = static_cast<float>(std::atof(value.c_str())); left > StepTime / 2; left -= StepTime) {
                figure.Go(StepTime);
                if (figure.time < static_cast<double>(next)) continue;
                strip.Draw();
                // Counted on from the planned moment, not from the time reached, so the lateness
                // of one picture does not add to the next.
                next += telling.every;
            }
        }
        (void)frame.EndFrame();
    }
    return stage.SavePicture(arguments[0]) ? 0 : 1;
}

const Verb motions("motions", "PICTURE FIGURE.vd WORD=VALUE|SECONDS...: who does as told", ShowMotions);

}  // namespace
