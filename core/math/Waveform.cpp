/*
 * Evaluates a wave at a given time, and reads and writes it as text. One table of member pointers,
 * TextFields, drives parsing, writing and comparison: its order is that of the text, and a number
 * missing from it would be neither saved nor compared. Evaluate lets the numbers grow by their
 * velocities, then forms an angle that several kinds share.
 */
#include "core/math/Waveform.h"

#include <algorithm>
#include <numbers>

#include "core/Random.h"
#include "core/document/PFileNode.h"
#include "core/math/Noise.h"
#include "core/math/Scalar.h"

namespace {

// From None on.
constexpr const char* KindNames[] = {"None",   "Speed",  "Noise",   "Sine",     "Square",
                                     "Bounce", "Perlin", "Fractal", "FrameLoop"};

struct TextField {
    float Waveform::*number;
    const char* name;
};
// Base has to stay first: ParseText reads a bare number through TextFields[0].
constexpr TextField TextFields[] = {{&Waveform::base, "base"},
                                    {&Waveform::amplitude, "amplitude"},
                                    {&Waveform::phase, "phase"},
                                    {&Waveform::frequency, "frequency"},
                                    {&Waveform::roughness, "roughness"},
                                    {&Waveform::baseVelocity, "base velocity"},
                                    {&Waveform::amplitudeVelocity, "amplitude velocity"},
                                    {&Waveform::phaseVelocity, "phase velocity"},
                                    {&Waveform::frequencyVelocity, "frequency velocity"},
                                    {&Waveform::roughnessVelocity, "roughness velocity"}};

bool ReadNumber(PFileNode& node, const TextField& field, Waveform& out) {
    if (node.GetFloat(out.*field.number)) return true;
    node.ReportError("Error parsing waveform %s value", field.name);
    return false;
}

// The frame that is shown at a time, of `count` that follow one another `rate` times in a unit of time.
double FrameAt(double time, int32_t count, int32_t rate) {
    // With 4 frames at a rate of 2, time 3 is 1.5 loops, and the half loop gives frame 2. `count`
    // must not be 0, which Evaluate sees to.
    const double loops = time * rate / count;
    return std::trunc(count * (loops - std::trunc(loops)));
}

}  // namespace

float Waveform::Evaluate(float offset, double time) const {
    const auto grown = [time](float number, float velocity) { return static_cast<float>(number + velocity * time); };
    const float b = grown(base, baseVelocity);
    if (kind == Kind::None) return b;
    const float a = grown(amplitude, amplitudeVelocity), f = grown(frequency, frequencyVelocity);
    // Offset and phase count in half turns, so that 1 adds pi, while the phase velocity and the
    // frequency go into the angle as they are.
    const auto p = static_cast<float>((double{offset} + phase) * std::numbers::pi + phaseVelocity * time);
    const double angle = f * time + p;
    switch (kind) {
        case Kind::Speed: return static_cast<float>(b + angle);
        case Kind::Noise: return b + a * RandomFloat(-1, 1);
        case Kind::Sine: return b + a * Sine(angle);
        case Kind::Square: return Sine(angle) >= 0 ? b + a : b - a;
        case Kind::Bounce: return b + a * std::abs(Sine(angle));
        // The frequency scales the phase here, not the time as it does in `angle`.
        case Kind::Perlin: return static_cast<float>(Noise1D(time + f * p) * a + b);
        case Kind::Fractal: {
            const float smoothness = 1 - grown(roughness, roughnessVelocity);
            return static_cast<float>(FractalNoise(time + f * p, smoothness, 2, 6) * a + b);
        }
        case Kind::FrameLoop: {
            // The amplitude serves as the number of frames and the frequency as their rate, both
            // as whole numbers; the frame's number times `p` is added to the base. If either is 0,
            // FrameAt is not called.
            const int32_t count = WholePart(a, 0, INT32_MAX), rate = WholePart(f, 0, INT32_MAX);
            return count && rate ? static_cast<float>(b + FrameAt(time, count, rate) * p) : b;
        }
        default: return b;
    }
}

bool Waveform::GetMaxValue(float& out) const {
    switch (kind) {
        case Kind::None: out = base; return true;
        case Kind::Speed: return amplitude <= 0 && (out = base, true);
        case Kind::Noise:
        case Kind::Sine:
        case Kind::Square:
        case Kind::Bounce:
        case Kind::Perlin:
        case Kind::Fractal:
        case Kind::FrameLoop: return amplitudeVelocity <= 0 && (out = base + amplitude, true);
    }
    return true;
}

bool Waveform::IsEqual(const Waveform& other) const {
    return kind == other.kind && std::ranges::all_of(TextFields, [&](const TextField& field) {
               return NearlyEqual(this->*field.number, other.*field.number);
           });
}

const char* Waveform::TypeName() const {
    // The kinds start at 1. As the result is unsigned, a kind of 0 wraps round to the largest
    // value and fails the range test too.
    const auto place = static_cast<uint32_t>(kind) - 1;
    return place < std::size(KindNames) ? KindNames[place] : "Unknown";
}

bool Waveform::ParseText(PFileNode& node) {
    Reset();
    if (node.ChildCount() == 0) return ReadNumber(node, TextFields[0], *this);

    // The search skips None, which as text is a bare number. Sine stands at place 3 and becomes
    // kind 4.
    const auto* const name = std::find_if(std::begin(KindNames) + 1, std::end(KindNames),
                                          [&node](const char* each) { return node.ValueIs(each); });
    const bool isKnown = name != std::end(KindNames);
    if (isKnown) {
        kind = static_cast<Kind>(name - KindNames + 1);
    } else {
        // The kind stays None and the numbers are still read, but the answer is false in the end.
        node.ReportError("Unknown wave type");
    }
    // Numbers left out keep their defaults from Reset, such as an amplitude of 1; children beyond
    // the tenth are passed over.
    const size_t count = std::min<size_t>(node.ChildCount(), std::size(TextFields));
    for (uint32_t i = 0; i < count; i++) {
        if (!ReadNumber(*node.GetChild(i), TextFields[i], *this)) return false;
    }
    return isKnown;
}

void Waveform::WriteText(PFileNode& parent) const {
    PFileNode* const node = parent.NewChild();
    if (kind == Kind::None) return node->SetFloat(base);
    node->SetString(TypeName());
    for (const TextField& field : TextFields)
        node->NewChild()->SetFloat(this->*field.number);
}
