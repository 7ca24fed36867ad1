// Smoke, sparks, spray; PARTICLES.md tells the words.

#include "client/render/effects/ParticleEmitterDesc.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "client/render/effects/ParticleEmitter.h"
#include "tools/datamaker/kinds/materials/MaterialText.h"

namespace {

// Fills a ParticleEmitterDesc from a document of words. A Word pairs a word with a pointer to a
// member, so ReadWord can find the word in a table and let the ReadBelow overload for the member's
// type store the value; words with other shapes have branches of their own. ReadSystemWord takes
// the top level and hands emitters to ReadEmitter, which hands keys on to ReadKey. A reader
// returns false for what it cannot read, and the first such word ends the document. AddAround
// multiplies an emitter after its whole block is read.
template <class Record, class Value>
struct Word {
    const char* name;
    Value Record::*member;
};
using Emitter = ParticleEmitterInfo;

// A further word for a member of one of these types needs just a row in the table of that type.
constexpr Word<Emitter, Waveform> Waves[] = {{"life", &Emitter::lifetime},
                                             {"speed", &Emitter::startSpeed},
                                             {"size", &Emitter::sizeScale},
                                             {"tail", &Emitter::tail}};
constexpr Word<Emitter, WaveVector> Vectors[] = {{"offset", &Emitter::emissionOffset},
                                                 {"direction", &Emitter::direction},
                                                 {"rotation", &Emitter::rotation},
                                                 {"world_rotation", &Emitter::worldRotation},
                                                 {"spin", &Emitter::spin}};
constexpr Word<Emitter, float> Numbers[] = {{"every", &Emitter::emissionInterval},
                                            {"every_metre", &Emitter::distancePerEmission},
                                            {"delay", &Emitter::startDelay},
                                            {"during", &Emitter::activeDuration}};
constexpr Word<Emitter, uint32_t> Counts[] = {
    {"most", &Emitter::maxParticles}, {"total", &Emitter::totalParticles}, {"at_once", &Emitter::particlesPerEmission}};
constexpr Word<ParticleEmitterDesc, float> SystemNumbers[] = {{"step", &ParticleEmitterDesc::stepInterval},
                                                              {"pre_roll", &ParticleEmitterDesc::preRoll},
                                                              {"during", &ParticleEmitterDesc::systemLifetime}};
// The place of a name is cast to ParticleShape, so the order here must be that of the enumeration.
constexpr const char* ShapeNames[] = {"point", "rectangle", "circle", "sphere", "line"};
// The same holds for ParticleMotion: a name put in the middle would shift the ones after it.
constexpr const char* MotionNames[] = {"still", "thrown", "path", "attracted", "round", "round_at_speed"};

// What stands below a word, which has children.
bool ReadBelow(PFileNode& word, float& out) {
    return word.GetChild(0)->GetFloat(out);
}
bool ReadBelow(PFileNode& word, uint32_t& out) {
    return word.GetChild(0)->GetUInt(out);
}
bool ReadBelow(PFileNode& word, Waveform& out) {
    return out.ParseText(*word.GetChild(0));
}
// The count is checked first, since the three children are then used without a test for null.
bool ReadBelow(PFileNode& word, WaveVector& out) {
    return word.ChildCount() == 3 && out.parts[0].ParseText(*word.GetChild(0)) &&
           out.parts[1].ParseText(*word.GetChild(1)) && out.parts[2].ParseText(*word.GetChild(2));
}

// False when no word of the table stands there; `isGood` tells whether what is below it made sense.
template <class Record, class Value, size_t Count>
bool ReadWord(PFileNode& node, const Word<Record, Value> (&words)[Count], Record& record, bool& isGood) {
    const auto* const found = std::ranges::find_if(words, [&](const auto& each) { return node.ValueIs(each.name); });
    if (found == std::end(words)) return false;
    // A known word with nothing below it counts as found but bad. The count must be tested first,
    // because the ReadBelow overloads for single values use child 0 unchecked.
    isGood = node.ChildCount() > 0 && ReadBelow(node, record.*found->member);
    return true;
}
template <size_t Count>
bool FindName(const PFileNode& node, const char* const (&names)[Count], uint32_t& out) {
    // When nothing is found, `out` becomes the length of the table, which is no valid index, so
    // callers must look at the result before they use it.
    const auto* const found = std::ranges::find_if(names, [&](const char* each) { return node.ValueIs(each); });
    out = static_cast<uint32_t>(found - names);
    return found != std::end(names);
}

// The bits in `tells` record which properties this key sets. Motions are tried before the test for
// a first child, because a motion such as "still" may stand without children.
bool ReadKeyWord(PFileNode& node, ParticleKeyframe& key) {
    PFileNode* const first = node.GetChild(0);
    uint32_t motion = 0;
    if (FindName(node, MotionNames, motion)) {
        key.tells |= ParticleKeyframe::Motion;
        key.motion = static_cast<ParticleMotion>(motion);
        if (key.motion == ParticleMotion::Path) return ReadBelow(node, key.path);
        // The other motions take their children as points. With no children all_of is true, so an
        // empty list is accepted.
        return std::ranges::all_of(node.Children(), [&key](const RefHandle<PFileNode>& point) {
            return key.points.emplace_back().ReadFromNode(*point);
        });
    }
    if (!first) return false;
    if (node.ValueIs("size")) {
        key.tells |= ParticleKeyframe::Size;
        // One number serves for both sides: "size [ 0.2 ]" is 0.2 wide and 0.2 high, "size [ 0.2
        // 0.5 ]" is 0.2 wide and 0.5 high.
        return first->GetFloat(key.width) && (node.ChildCount() > 1 ? node.GetChild(1) : first)->GetFloat(key.height);
    }
    if (node.ValueIs("color")) return key.tells |= ParticleKeyframe::Color, ReadColor(node, key.color);
    return node.ValueIs("weight") && (key.tells |= ParticleKeyframe::Pull, first->GetFloat(key.pull));
}

bool ReadKey(PFileNode& block, Emitter& emitter) {
    // The key is added before it is read, and the reference stays valid because no other key is
    // added until this one is done.
    ParticleKeyframe& key = emitter.keys.emplace_back();
    key.tells = 0;
    if (block.ChildCount() == 0 || !block.GetChild(0)->GetFloat(key.age))
        return block.ReportError("a key begins with an age"), false;
    // The new key is already the last, so the one before it is at size - 2. Equal ages pass: 0,
    // 0.5, 0.5 is in order, 0.5, 0.4 is not. Written as a negated >=, the test also refuses an age
    // that is not a number.
    if (emitter.keys.size() > 1 && !(key.age >= emitter.keys[emitter.keys.size() - 2].age))
        return block.ReportError("keys stand in the order of their ages"), false;
    // Child 0 was the age, so the words begin at 1.
    for (uint32_t i = 1; i < block.ChildCount(); i++) {
        PFileNode& node = *block.GetChild(i);
        if (!ReadKeyWord(node, key)) return node.ReportError("\"%s\" makes no sense here", node.GetString()), false;
    }
    return true;
}

// --- emitters that stand around -------------------------------------------------------------------------------------

Waveform Scaled(Waveform wave, float factor) {
    // In a wave of this kind frequency and phase take the factor, and amplitude and its velocity
    // are left alone; in the other kinds it is the reverse. Base and base velocity are scaled in
    // both.
    const bool grows = wave.kind == Waveform::Kind::Speed;
    for (float Waveform::*const each :
         {&Waveform::base, &Waveform::baseVelocity, grows ? &Waveform::frequency : &Waveform::amplitude,
          grows ? &Waveform::phase : &Waveform::amplitudeVelocity})
        wave.*each *= factor;
    return wave;
}

// What leads to the right leads there instead, a little slower or faster than the others.
void TurnTo(WaveVector& waves, float angle, float pace) {
    // A copy is needed, since parts[0] is overwritten before parts[1] is made from it. What
    // parts[1] held is lost, and parts[2] stays: a quarter turn at pace 1 leaves about 0 in the
    // first and the old first part in the second.
    const Waveform ahead = waves.parts[0];
    waves.parts[0] = Scaled(ahead, std::cos(angle) * pace);
    waves.parts[1] = Scaled(ahead, std::sin(angle) * pace);
}

// `pattern` must not be an element of `emitters`, because the vector may move its elements as it
// grows.
void AddAround(std::vector<Emitter>& emitters, const Emitter& pattern, uint32_t count) {
    constexpr float golden = 0.618034f;  // no two directions and paces that follow one another are alike
    for (uint32_t i = 0; i < count; i++) {
        Emitter& emitter = emitters.emplace_back(pattern);
        const auto number = static_cast<float>(i);
        // Number 0 stands at 0 degrees, number 1 at about 222, and number 2 at about 445, which is
        // 85.
        const float turn = number * golden, angle = turn * 2 * std::numbers::pi_v<float>;
        // The pace lies from 0.6 up to, but not including, 1.4. For number 1, 0.618 * 3.7 is about
        // 2.287, and 0.6 + 0.8 * 0.287 gives about 0.83.
        const float pace = 0.6f + 0.8f * std::fmod(turn * 3.7f, 1.0f);
        TurnTo(emitter.direction, angle, 1);
        for (ParticleKeyframe& key : emitter.keys) {
            TurnTo(key.path, angle, pace);
            // The third part goes against the pace: a path at pace 0.6 keeps its full height, one
            // at 1.2 gets 0.4 of it.
            key.path.parts[2] = Scaled(key.path.parts[2], 1.6f - pace);
            // The new vector is complete before it is assigned, so both turned coordinates come
            // from the old x and y. z is not turned, but takes the pace as well.
            for (Vector& point : key.points)
                point = Vector{point.x * std::cos(angle) - point.y * std::sin(angle),
                               point.x * std::sin(angle) + point.y * std::cos(angle), point.z} *
                        pace;
        }
        // The copies take turns, so that together they emit as often as the pattern would. With an
        // interval of 0.1 and four copies, the delays grow by 0, 0.1, 0.2 and 0.3, and each copy
        // emits every 0.4.
        emitter.startDelay += number * pattern.emissionInterval;
        emitter.emissionInterval *= static_cast<float>(count);
    }
}

bool ReadEmitterWord(PFileNode& node, Emitter& emitter, uint32_t& around) {
    bool isGood = true;
    if (node.ValueIs("key")) return ReadKey(node, emitter);
    // The chain stops at the first table that knows the word, so `isGood` speaks of that word's
    // value.
    if (ReadWord(node, Waves, emitter, isGood) || ReadWord(node, Vectors, emitter, isGood) ||
        ReadWord(node, Numbers, emitter, isGood) || ReadWord(node, Counts, emitter, isGood)) {
        return isGood;
    }
    if (node.ValueIs("triangles")) return emitter.verticesPerParticle = 3, true;
    if (node.ValueIs("edge")) return emitter.fillsShape = 0, true;
    if (node.ValueIs("any_direction")) return emitter.direction = {}, emitter.hasRandomDirection = 1, true;
    PFileNode *const first = node.GetChild(0), *const second = node.GetChild(1);
    // The words above may stand alone; those below read `first` without another test.
    if (!first) return false;
    // 0 is refused because ReadEmitter takes it to mean that the word was not there.
    if (node.ValueIs("around")) return first->GetUInt(around) && around > 0 && around <= 32;
    if (node.ValueIs("spread")) {
        // A single wave is the maximum, and the minimum keeps the value it had.
        return second ? emitter.spreadMinimum.ParseText(*first) && emitter.spreadMaximum.ParseText(*second)
                      : emitter.spreadMaximum.ParseText(*first);
    }
    uint32_t shape = 0;
    if (!node.ValueIs("from") || !FindName(*first, ShapeNames, shape)) return false;
    emitter.shape = static_cast<ParticleShape>(shape);
    return !second || emitter.emissionArea.ParseText(*second);
}

bool ReadEmitter(PFileNode& block, ParticleEmitterDesc& desc) {
    Emitter emitter;
    uint32_t around = 0;
    for (const RefHandle<PFileNode>& node : block.Children()) {
        if (!ReadEmitterWord(*node, emitter, around))
            return node->ReportError("\"%s\" makes no sense here", node->GetString()), false;
    }
    // The limit is for one emitter. Copies made by AddAround have the same maximum each, so
    // together they may hold more.
    if (emitter.maxParticles > ParticleEmitter::MostParticles)
        return block.ReportError("an emitter has %u particles at the most", ParticleEmitter::MostParticles), false;
    // This waits for the end of the block, so words written after "around" reach the copies too.
    if (around) {
        AddAround(desc.emitters, emitter, around);
    } else {
        desc.emitters.push_back(std::move(emitter));
    }
    return true;
}

bool ReadSystemWord(DataMaker& maker, PFileNode& node, ParticleEmitterDesc& desc) {
    bool isGood = true;
    if (node.ValueIs("emitter")) return ReadEmitter(node, desc);
    if (node.ValueIs("stays")) return desc.followsFrame = 0, true;
    if (ReadWord(node, SystemNumbers, desc, isGood)) return isGood;
    PFileNode *const first = node.GetChild(0), *const second = node.GetChild(1);
    if (first && node.ValueIs("material")) return desc.materialId = maker.IdOf(first->GetString().AsView()), true;
    return second && node.ValueIs("fade") && first->GetFloat(desc.fadeStart) && second->GetFloat(desc.fadeEnd);
}

const RecordKind<ParticleEmitterDesc> particles([](DataMaker& maker, PFileNode& document, ParticleEmitterDesc& desc) {
    for (const RefHandle<PFileNode>& node : document.Children()) {
        if (!ReadSystemWord(maker, *node, desc))
            return node->ReportError("\"%s\" makes no sense here", node->GetString()), false;
    }
    // An id of 0 counts as no material, whether the word was missing or its name led to 0.
    return desc.materialId != 0 || maker.Fail("particles have a material");
});

}  // namespace
