#include "core/math/Waveform.h"

#include "core/document/PFileNode.h"
#include "core/math/Scalar.h"

bool Waveform::IsEqual(const Waveform& other) const {
    const auto isNear = [&](float Waveform::*number) { return NearlyEqual(this->*number, other.*number); };
    return kind == other.kind && isNear(&Waveform::base) && isNear(&Waveform::baseVelocity) &&
           isNear(&Waveform::amplitude) && isNear(&Waveform::amplitudeVelocity) && isNear(&Waveform::phase) &&
           isNear(&Waveform::phaseVelocity) && isNear(&Waveform::frequency) && isNear(&Waveform::frequencyVelocity) &&
           isNear(&Waveform::roughness) && isNear(&Waveform::roughnessVelocity);
}

const char* Waveform::TypeName() const {
    constexpr const char* names[] = {"None",   "Speed",  "Noise",   "Sine",     "Square",
                                     "Bounce", "Perlin", "Fractal", "FrameLoop"};
    const auto place = static_cast<uint32_t>(kind) - 1;
    return place < std::size(names) ? names[place] : "Unknown";
}

void Waveform::WriteText(PFileNode& parent) const {
    PFileNode* const node = parent.NewChild();
    if (kind == Kind::None) return node->SetFloat(base);
    node->SetString(TypeName());
    for (const float number : {base, amplitude, phase, frequency, roughness, baseVelocity, amplitudeVelocity,
                               phaseVelocity, frequencyVelocity, roughnessVelocity}) {
        node->NewChild()->SetFloat(number);
    }
}
