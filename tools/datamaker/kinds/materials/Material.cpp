// How surfaces look, layer by layer:
//
//     parameters [ drift [ wave [ Speed [ 0 1 0 0.02 ] ] ] ]     # that modifiers and other materials may change
//     layer [
//         lit  highlights [ 606060 20 ]                          # their colour, and how sharp they are
//         color [ FFFFFF 0.8 ]  ambient [ 808080 ]               # in all light; in that which comes from everywhere
//         texture [ water.texture  UVTranslate [ u [ $drift ] ] ]
//         detail [ grit.texture  UVScale [ u [ 8 ] v [ 8 ] ] ]
//         blend [ alpha ]  no_depth_write  two_sided
//     ]
//
// A layer's words are those of the tables below. Its textures meet in the order in which they stand:
//
//     texture   the surface's own: light times picture           detail   lightens and darkens what is there
//     mask      makes it transparent where its alpha is low       glow     is added
//     normals   for `bump`: compares the normal map with the direction of the light
//     stage     as written: color [ modulate texture current ]  alpha [ select texture current ]
//
// "vertex_shader [ room-relief.vsh ]" names a source that is written by hand. Its constants are those of
// shader_register, and it reads the vertices as fragments do (fragment/packer/Main.cpp).
//
// In a texture's brackets stand its source, "coordinates [ 1 ]" or the name of something computed, "clamp", "points",
// and modifiers of its coordinates (client/render/materials/UVModifier.h).

#include "client/render/materials/Material.h"

#include "tools/datamaker/kinds/materials/MaterialText.h"

namespace {

using platform::BlendFactor;
using Argument = platform::TextureArgument;
using Operation = platform::TextureOperation;

// A row of the tables below: a keyword as it is written, and what it stands for.
template <class Value>
struct Word {
    const char* name;
    Value value;
};
// Gives null for a word that is not in the table. Otherwise the pointer leads into the table
// itself, which lives as long as the program, so callers may keep it. The first match wins.
template <class Value, size_t Count>
const Value* Find(const Word<Value> (&words)[Count], const PFileNode& node) {
    const auto* const found =
        std::ranges::find_if(words, [&](const Word<Value>& each) { return node.ValueIs(each.name); });
    return found == std::end(words) ? nullptr : &found->value;
}

// These are bits, and ReadWord adds them to the layer's features one word at a time.
// "bump_highlights" brings Bump with it, so "bump" need not stand beside it.
constexpr Word<uint32_t> Features[] = {
    {"lit", shader_feature::Lit},
    {"bump", shader_feature::Bump},
    {"bump_highlights", shader_feature::Bump | shader_feature::BumpSpecular},
    {"vertex_color", shader_feature::VertexDiffuse},  // light falls on the vertices' colour
    {"baked", shader_feature::VertexAmbient},         // the vertices' colour is light
    {"no_fog", shader_feature::NoFog},
    {"fades_away", shader_feature::FadesAway},
    {"dims_in_fog", shader_feature::DimsInFog},
    {"no_lamps", shader_feature::NoPointLights},
    {"no_sun", shader_feature::NoDirectionalLights},
};
// One table serves both words: "only" puts the bit into the layer's conditions, "never" into its
// exceptions.
constexpr Word<uint32_t> Conditions[] = {
    // behind "only" and "never"
    {"shaders", layer_condition::Shaders},      {"fixed_functions", layer_condition::FixedFunctions},
    {"first_pass", layer_condition::FirstPass}, {"second_pass", layer_condition::SecondPass},
    {"third_pass", layer_condition::ThirdPass}, {"into_texture", layer_condition::IntoTexture},
};
// The factor of the source comes first, then that of what is already drawn. With "alpha", a source
// alpha of 0.25 gives a quarter of the new colour and three quarters of the old. With "brighten",
// a black source leaves the picture as it is, and a white one doubles it.
constexpr Word<std::pair<BlendFactor, BlendFactor>> Blends[] = {
    {"opaque", {BlendFactor::One, BlendFactor::Zero}},
    {"alpha", {BlendFactor::SourceAlpha, BlendFactor::InverseSourceAlpha}},
    {"add", {BlendFactor::One, BlendFactor::One}},
    {"add_alpha", {BlendFactor::SourceAlpha, BlendFactor::One}},
    {"multiply", {BlendFactor::DestinationColor, BlendFactor::Zero}},
    {"brighten", {BlendFactor::DestinationColor, BlendFactor::One}},
};
// Names for computed coordinates. Plain numbers from 0 to 7 are accepted too, but ReadStageWord
// reads those itself.
constexpr Word<uint32_t> Coordinates[] = {
    {"none", coordinate_source::None},
    {"reflection", coordinate_source::Reflection},
    {"anisotropic", coordinate_source::Anisotropic},
    {"screen", coordinate_source::Screen},
    {"view", coordinate_source::ViewPosition},
    {"towards_light", coordinate_source::TowardsLight},
    {"halfway", coordinate_source::TextureHalfway},
};
// Words for the first place in a stage's "color" and "alpha". "select" yields the first argument,
// though a second has to be written all the same.
constexpr Word<Operation> Operations[] = {
    {"select", Operation::SelectArgument1},
    {"modulate", Operation::Modulate},
    {"modulate2x", Operation::Modulate2X},
    {"modulate4x", Operation::Modulate4X},
    {"add", Operation::Add},
    {"add_signed", Operation::AddSigned},
    {"subtract", Operation::Subtract},
    {"add_smooth", Operation::AddSmooth},
    {"dot3", Operation::DotProduct3},
    {"blend_texture", Operation::BlendTextureAlpha},
    {"blend_diffuse", Operation::BlendDiffuseAlpha},
    {"blend_factor", Operation::BlendFactorAlpha},
    {"bump", Operation::BumpEnvironment},
};
constexpr Word<Argument> Arguments[] = {{"diffuse", Argument::Diffuse},
                                        {"current", Argument::Current},
                                        {"texture", Argument::Texture},
                                        {"factor", Argument::Factor},
                                        {"specular", Argument::Specular}};

// What a texture's keyword sets before its own words are read: an operation with two arguments for
// the colour, and the same for alpha.
struct StageKind {
    Operation colorOperation;
    Argument color[2];
    Operation alphaOperation;
    Argument alpha[2];
};
// SelectArgument2 passes the second argument on unchanged, which is how "detail" and "glow" leave
// alpha alone and "mask" leaves the colour alone. "detail" doubles its product, so a texture of
// 0.5 changes nothing: 2 x 0.5 x c = c. "texture" and "normals" take Diffuse and not Current, so
// they make no use of the result of the stages before them; "stage" starts with Current.
constexpr Word<StageKind> StageKinds[] = {
    {"texture",
     {Operation::Modulate,
      {Argument::Texture, Argument::Diffuse},
      Operation::Modulate,
      {Argument::Texture, Argument::Diffuse}}},
    {"detail",
     {Operation::Modulate2X,
      {Argument::Texture, Argument::Current},
      Operation::SelectArgument2,
      {Argument::Texture, Argument::Current}}},
    {"mask",
     {Operation::SelectArgument2,
      {Argument::Texture, Argument::Current},
      Operation::Modulate,
      {Argument::Texture, Argument::Current}}},
    {"glow",
     {Operation::Add,
      {Argument::Texture, Argument::Current},
      Operation::SelectArgument2,
      {Argument::Texture, Argument::Current}}},
    {"normals",
     {Operation::DotProduct3,
      {Argument::Texture, Argument::Diffuse},
      Operation::SelectArgument2,
      {Argument::Texture, Argument::Diffuse}}},
    {"stage",
     {Operation::Modulate,
      {Argument::Texture, Argument::Current},
      Operation::SelectArgument2,
      {Argument::Texture, Argument::Current}}},
};

// Fills one Material from its document. Read appends a layer and makes it the current one; the
// methods below it then work on that layer through Layer(), so none of those may run before a
// layer exists. A failure comes back as false through all of them.
class MaterialReader {
public:
    MaterialReader(DataMaker& dataMaker, Material& made) : maker(dataMaker), material(made) {}

    // Goes on after a bad block, so that one run tells of the errors in all of them. The &=
    // matters here: unlike &&, it still calls the reader when an earlier block has failed.
    bool Read(PFileNode& document) {
        bool isGood = true;
        for (const RefHandle<PFileNode>& node : document.Children()) {
            if (node->ValueIs("parameters")) {
                isGood &= ReadParameters(*node);
            } else if (node->ValueIs("layer")) {
                material.layers.emplace_back();
                layer = static_cast<uint32_t>(material.layers.size() - 1);
                isGood &= ReadWords(*node, [this](PFileNode& word) { return ReadWord(word); });
            } else {
                node->ReportError("a material has parameters and layers");
                isGood = false;
            }
        }
        return isGood;
    }

private:
    // Tells of a word that makes no sense, unless whoever read it has told why.
    template <class Read>
    static bool ReadWords(PFileNode& block, const Read& read) {
        // A block without diagnostics counts as having no errors.
        const auto countErrors = [&block] { return block.Diagnostics() ? block.Diagnostics()->errors : 0; };
        const uint32_t errors = countErrors();
        for (const RefHandle<PFileNode>& word : block.Children()) {
            if (read(*word)) continue;
            // The count from before the block is compared with the count now. If it has grown, an
            // error has been reported already, and this general message would only blur it. The
            // block is left at its first bad word.
            if (countErrors() == errors) word->ReportError("\"%s\" makes no sense here", word->GetString());
            return false;
        }
        return true;
    }
    // Looked up by index on each call, for the vector may move its layers when it grows. The
    // reference holds until the next layer is appended.
    MaterialLayer& Layer() { return material.layers[layer]; }

    bool ReadParameters(PFileNode& block) {
        for (const RefHandle<PFileNode>& node : block.Children()) {
            MaterialModifierEntry& entry = material.parameters.entries.emplace_back();
            entry.name = node->GetString();
            // Taken after the entry was appended, so the ids count from 1: the first parameter
            // gets 1, the second 2.
            entry.entryId = static_cast<uint32_t>(material.parameters.entries.size());
            if (!node->GetChild(0) || !ReadParameterValue(maker, *node->GetChild(0), entry)) return false;
        }
        return true;
    }

    // "$name" binds the parameter instead.
    bool ReadLayerColor(PFileNode& node, TargetKind target, RGBAColor& out) {
        const PString text = node.GetChildString(0);
        // A bound colour does not touch "out" here. The name goes on with its "$".
        if (!text.AsView().starts_with('$')) return ReadColor(node, out);
        return material.BindParameter(text, target, ParameterKind::Color, layer, 0);
    }
    // One "color" sets both members, the alpha included. A plain "ambient" therefore has to stand
    // behind "color" in the layer, or it is overwritten.
    bool ReadSurfaceColor(PFileNode& node) {
        return ReadLayerColor(node, TargetKind::DiffuseColor, Layer().diffuse) &&
               ReadLayerColor(node, TargetKind::AmbientColor, Layer().ambient);
    }

    // The order of the tests matters. Words that can stand without brackets come first; behind the
    // check for a value, the rest may use it without asking again. A false result lets ReadWords
    // report the word.
    bool ReadWord(PFileNode& node) {
        MaterialLayer& own = Layer();
        PFileNode* const value = node.GetChild(0);
        // The comma operator does the assignment and then returns true; the lines below do the
        // same.
        if (const uint32_t* const feature = Find(Features, node)) return own.features |= *feature, true;
        if (const StageKind* const kind = Find(StageKinds, node)) return ReadStage(node, *kind);
        if (node.ValueIs("two_sided")) return own.cullMode = platform::CullMode::None, true;
        if (node.ValueIs("no_depth_write")) return own.writesDepth = 0, true;
        if (node.ValueIs("no_depth_test")) return own.depthCompare = platform::Compare::Always, true;
        // Without a value the threshold stays at 0.5; with one, the wave is parsed over it.
        if (node.ValueIs("cutout")) {
            own.hasAlphaTest = 1;
            own.alphaWave = Waveform(0.5f);
            return !value || own.alphaWave.ParseText(*value);
        }
        if (!value) return false;
        if (node.ValueIs("color")) return ReadSurfaceColor(node);
        if (node.ValueIs("ambient")) return ReadLayerColor(node, TargetKind::AmbientColor, own.ambient);
        // The word itself turns highlights on, with a sharpness of 20 unless a second child gives
        // another: highlights [ 606060 ] keeps the 20, highlights [ 606060 35 ] replaces it.
        if (node.ValueIs("highlights")) {
            own.features |= shader_feature::Specular;
            own.power = Waveform(20);
            return ReadLayerColor(node, TargetKind::SpecularColor, own.specular) &&
                   (node.ChildCount() < 2 || own.power.ParseText(*node.GetChild(1)));
        }
        // The text of the shader is copied into the layer, so the material carries it along and
        // not the name of its source.
        if (node.ValueIs("vertex_shader")) {
            std::string text;
            if (!maker.ReadText(node.GetChildString(0).AsView(), text)) return false;
            own.vertexShaderText = text.c_str();
            return true;
        }
        // Must fit into sixteen bits, so 65535 is the largest. It is merged into the same member
        // that "only" fills.
        if (node.ValueIs("number")) {
            uint32_t number;
            return value->GetUInt(number) && number < 0x10000 && (own.conditions |= number, true);
        }
        // An unknown name leaves the blending as it was, and the null pointer turns into false.
        if (node.ValueIs("blend")) {
            const auto* const blend = Find(Blends, *value);
            if (blend) own.SetBlend(blend->first, blend->second);
            return blend;
        }
        // Unknown words end up here as well. They find no condition, or are neither "only" nor
        // "never", and give false. Repeated words add their bits, so a layer can name several
        // conditions.
        const uint32_t* const condition = Find(Conditions, *value);
        if (condition && node.ValueIs("only")) return own.conditions |= *condition, true;
        return condition && node.ValueIs("never") && (own.exceptions |= *condition, true);
    }

    // The preset of the keyword goes in first, so that "color", "alpha" and the other words in the
    // brackets can replace parts of it.
    bool ReadStage(PFileNode& node, const StageKind& kind) {
        TextureRef stage;
        stage.SetColor(kind.colorOperation, kind.color[0], kind.color[1]);
        stage.SetAlpha(kind.alphaOperation, kind.alpha[0], kind.alpha[1]);
        // The index that the stage will have once it is appended below. Its words need it earlier,
        // for modifiers and bound textures refer to their stage by this number.
        const auto place = static_cast<uint32_t>(Layer().stages.size());
        if (place >= platform::TextureStages) return node.ReportError("a layer has four textures at the most"), false;
        const bool isGood = ReadWords(node, [&](PFileNode& word) { return ReadStageWord(word, place, stage); });
        // Appended even when a word was bad; the result alone tells of the failure.
        Layer().stages.push_back(std::move(stage));
        return isGood;
    }

    // Tries modifiers of coordinates, then the fixed words, and last a texture's name. The name
    // has to be last, because a word without brackets that nobody else knows is taken for one.
    bool ReadStageWord(PFileNode& node, uint32_t place, TextureRef& stage) {
        if (const UVModifier::Kind* const kind = UVModifier::FindKind(node)) {
            UVModifier& modifier = Layer().modifiers.emplace_back();
            modifier.kind = *kind;
            modifier.stage = place;
            // A scale of 1 changes nothing, so both directions begin there before the keywords are
            // read.
            if (*kind == UVModifier::Kind::Scale) modifier.waves[0] = modifier.waves[1] = Waveform(1);
            return modifier.ParseKeywords(node, material, layer, static_cast<uint32_t>(Layer().modifiers.size() - 1));
        }
        if (node.ValueIs("clamp")) return stage.SetAddress(platform::TextureAddress::Clamp), true;
        if (node.ValueIs("points")) return stage.SetFilter(platform::TextureFilter::Point), true;
        PFileNode* const value = node.GetChild(0);
        if (value && node.ValueIs("coordinates")) {
            const uint32_t* const source = Find(Coordinates, *value);
            if (source) stage.coordinates = *source;
            // A name from the table wins; otherwise the value has to be a number below 8.
            // coordinates [ 1 ] is good, coordinates [ 8 ] is not.
            return source || (value->GetUInt(stage.coordinates) && stage.coordinates < 8);
        }
        if (value && (node.ValueIs("color") || node.ValueIs("alpha"))) {
            const Operation* const operation = Find(Operations, *value);
            const Argument *const first = node.GetChild(1) ? Find(Arguments, *node.GetChild(1)) : nullptr,
                                  *const second = node.GetChild(2) ? Find(Arguments, *node.GetChild(2)) : nullptr;
            // All three parts are needed, the operation and both arguments, so "color [ modulate
            // texture ]" is refused.
            if (!operation || !first || !second) return false;
            node.ValueIs("color") ? stage.SetColor(*operation, *first, *second)
                                  : stage.SetAlpha(*operation, *first, *second);
            return true;
        }
        // What still has brackets is an unknown word, and a stage that has its texture takes no
        // second one.
        if (value || stage.textureId) return false;
        const PString name = node.GetString();
        if (name.AsView().starts_with('$'))
            return material.BindParameter(name, TargetKind::Texture, ParameterKind::Texture, layer, place);
        stage.textureId = maker.IdOf(name.AsView());  // which tells when there is none
        return true;
    }

    DataMaker& maker;
    Material& material;
    // The index of the layer being read, set by Read before the words of that layer.
    uint32_t layer = 0;
};

// Read with the materials that name them.
const SourceKind vertexShaders({".vsh"}, [](DataMaker&, const Source&) { return true; });

// The reader lives for this one call, since it only refers to the maker and the material.
const RecordKind<Material> material([](DataMaker& maker, PFileNode& document, Material& made) {
    return MaterialReader(maker, made).Read(document);
});

}  // namespace
