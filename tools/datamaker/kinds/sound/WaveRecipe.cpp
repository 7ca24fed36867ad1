/*
 * Turns the nodes of a recipe's text into layers and hands them to a WaveMaker. AddToWave picks
 * the layer type by the node's word; AddLayer then fills a default layer from the node's children,
 * trying the table of plain numbers first and the lists of tones or notes second. The order of the
 * calls counts, since an echo answers what was added before it. A word without meaning inside a
 * layer is reported at its own node, while a node that is no part of a recipe makes AddToWave
 * return false.
 */
#include "tools/datamaker/kinds/sound/WaveRecipe.h"

#include "tools/datamaker/kinds/sound/NumberFields.h"

namespace {

constexpr NumberField<NoiseLayer> NoiseFields[] = {
    {"level", {&NoiseLayer::level}},       {"pitch", {&NoiseLayer::low, &NoiseLayer::high}},
    {"octaves", {&NoiseLayer::octaves}},   {"swell", {&NoiseLayer::period, &NoiseLayer::depth}},
    {"breakers", {&NoiseLayer::breakers}}, {"shape", {&NoiseLayer::start, &NoiseLayer::rise, &NoiseLayer::fall}},
};
constexpr NumberField<GrainLayer> GrainFields[] = {
    {"level", {&GrainLayer::level, &GrainLayer::spread}},
    {"rate", {&GrainLayer::rate}},
    {"pitch", {&GrainLayer::low, &GrainLayer::high}},
    {"half", {&GrainLayer::shortest, &GrainLayer::longest}},
    {"glide", {&GrainLayer::glide}},
    {"noise", {&GrainLayer::noise}},
    {"bouts", {&GrainLayer::period, &GrainLayer::depth}},
    {"shape", {&GrainLayer::start, &GrainLayer::fall}},
};
constexpr NumberField<StrikeLayer> StrikeFields[] = {
    {"level", {&StrikeLayer::level}},
    {"at", {&StrikeLayer::at}},
    {"repeat", {&StrikeLayer::count, &StrikeLayer::every, &StrikeLayer::slower, &StrikeLayer::softer}},
    {"loose", {&StrikeLayer::looseness}},
    {"knock", {&StrikeLayer::knock, &StrikeLayer::knockPitch, &StrikeLayer::knockHalf}},
};
constexpr NumberField<VoiceLayer> VoiceFields[] = {
    {"level", {&VoiceLayer::level}},
    {"harmonics", {&VoiceLayer::harmonics, &VoiceLayer::falling}},
    {"formant", {&VoiceLayer::formant, &VoiceLayer::formantWidth}},
    {"vibrato", {&VoiceLayer::vibrato, &VoiceLayer::vibratoDepth}},
    {"rattle", {&VoiceLayer::rattle, &VoiceLayer::rattleDepth}},
    {"breath", {&VoiceLayer::breath}},
    {"repeat", {&VoiceLayer::count, &VoiceLayer::every}},
    {"loose", {&VoiceLayer::looseness}},
    {"song", {&VoiceLayer::songLength, &VoiceLayer::songRate, &VoiceLayer::songLow, &VoiceLayer::songHigh}},
};

// tones [ 523 [ 4 0 ] ... ]: pitch, then how long until it is half gone, and its level.
// notes [ 0.2 [ 0.15 2800 4200 3100 ] ... ]: its beginning, then how long it is, and the pitches that it passes.
bool ReadLists(PFileNode& node, StrikeLayer& layer) {
    // False hands the word back to AddLayer, which then reports it as unknown.
    if (!node.ValueIs("tones")) return false;
    for (const RefHandle<PFileNode>& tone : node.Children()) {
        std::vector<float> numbers(1);
        // For 523 [ 4 0 ] the numbers are 523, 4 and 0, so three in all. The time until half is
        // gone must be above 0. A bad tone is reported and left out, while the others stay.
        if (!tone->GetFloat(numbers[0]) || !ReadNumbers(*tone, numbers) || numbers.size() != 3 || numbers[1] <= 0)
            tone->ReportError("a tone is a pitch, and two numbers in brackets");
        else
            layer.tones.push_back({numbers[0], numbers[1], numbers[2]});
    }
    return true;
}
bool ReadLists(PFileNode& node, VoiceLayer& layer) {
    if (!node.ValueIs("notes")) return false;
    for (const RefHandle<PFileNode>& note : node.Children()) {
        std::vector<float> numbers(1);
        // 0.2 [ 0.15 2800 4200 3100 ] gives five numbers: beginning, length and three pitches.
        // Fewer than three would leave no pitch at all.
        if (!note->GetFloat(numbers[0]) || !ReadNumbers(*note, numbers) || numbers.size() < 3)
            note->ReportError("a note is its beginning, and in brackets its length and pitches");
        else
            layer.notes.push_back({numbers[0], numbers[1], {numbers.begin() + 2, numbers.end()}});
    }
    return true;
}
// Catches the layers that have no lists. The exact overloads win over this template, and must
// stand before AddLayer to be found there.
template <class Layer>
bool ReadLists(PFileNode&, Layer&) {
    return false;
}

template <class Layer, size_t Count>
void AddLayer(WaveMaker& wave, const PFileNode& node, const NumberField<Layer> (&fields)[Count]) {
    // Words that the recipe leaves out keep the defaults of WaveMaker.h.
    Layer layer;
    for (const RefHandle<PFileNode>& child : node.Children()) {
        if (!ReadNumberField<Layer>(*child, fields, layer) && !ReadLists(*child, layer))
            child->ReportError("\"%s\" has no meaning here", child->GetString());
    }
    // The layer is added even if one of its words was reported.
    wave.Add(layer);
}

}  // namespace

bool AddToWave(PFileNode& node, WaveMaker& wave) {
    // Stays empty unless the node is an echo, because its numbers are read after the word has
    // matched.
    std::vector<float> echo;
    if (node.ValueIs("noise")) {
        AddLayer(wave, node, NoiseFields);
    } else if (node.ValueIs("grains")) {
        AddLayer(wave, node, GrainFields);
    } else if (node.ValueIs("strike")) {
        AddLayer(wave, node, StrikeFields);
    } else if (node.ValueIs("voice")) {
        AddLayer(wave, node, VoiceFields);
    } else if (node.ValueIs("echo") && ReadNumbers(node, echo) && echo.size() == 2 && echo[0] > 0) {
        wave.AddEcho(echo[0], echo[1]);
    } else {
        return false;
    }
    return true;
}
