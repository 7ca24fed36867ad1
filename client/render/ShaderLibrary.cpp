/*
 * Makes shaders on demand and keeps them by what was asked for. Load() must succeed before
 * fragments can be linked: it fetches the library's functions, feeds its fragments to the linker
 * and builds two tables, from the library's fragment numbers to the linker's and from the linker's
 * name numbers to ShaderConstant. FindVertexShader() has Link() assemble hand-written text or join
 * fragments into code words, and the device gets those words when Handle() is called. Pixel
 * shaders skip that middle step and go to the device as text.
 */
#include "client/render/ShaderLibrary.h"

#include <algorithm>

#include "client/services/CrashReporter.h"
#include "client/services/ResourceStrings.h"

namespace {

constexpr uint16_t LibraryUnusable = 110;
constexpr uint16_t LibraryOfOtherVersion = 111;
constexpr const char* LibraryName = "fragment.dll";

// By ShaderConstant.
constexpr const char* ConstantNames[] = {
    "c_TextureMatrix0",          "c_TextureMatrix1",         "c_AmbientColor",           "c_DirLight_ViewInvDirection",
    "c_DirLight_ViewHalfVector", "c_DirLight_DiffuseColor",  "c_DirLight_SpecularColor", "c_PtLight_DiffuseColor",
    "c_PtLight_SpecularColor",   "c_PtLight_ViewHalfVector", "c_PtLight_Origin",         "c_PtLight_Attenuation"};
// Catches a missing name but not two that are swapped.
static_assert(std::size(ConstantNames) == static_cast<size_t>(ShaderConstant::Count));

bool Refuse(uint16_t message) {
    ShowErrorMessage(message, PString(platform::LibraryFileName(LibraryName)).ToWide());
    return false;
}

}  // namespace

uint32_t VertexShader::Handle() {
    if (!handle || handle->IsReleased()) {
        RenderDevice* const device = RenderDevice::Get();
        // A released handle does not delete its number when it is replaced, so a shader of a newer
        // device with the same number is left alone.
        handle = device ? device->CreateVertexShader(format, words) : nullptr;
    }
    return handle ? handle->Handle() : 0;
}

bool ShaderLibrary::Load() {
    if (!library.Load(LibraryName)) return Refuse(LibraryUnusable);
    const auto getNames = library.Find<FragmentGetNamesCall>("FragmentGetNames");
    const auto getCount = library.Find<FragmentGetNumCall>("FragmentGetNum");
    const auto getFragments = library.Find<FragmentGetFragmentsCall>("FragmentGetFragments");
    const auto getVersion = library.Find<FragmentGetVersionCall>("FragmentGetVersion");
    getCompiler = library.Find<FragmentGetCompilerCall>("FragmentGetCompiler");
    if (!getNames || !getCount || !getFragments || !getVersion || !getCompiler) return Refuse(LibraryUnusable);
    if (getVersion() != FragmentLibraryVersion) return Refuse(LibraryOfOtherVersion);

    int32_t size = 0;
    const void* const fragments = getFragments(&size);
    // The size comes in bytes and the linker takes words of four: 4096 bytes make 1024 words.
    if (!fragments || !linker.SetFragments({static_cast<const uint32_t*>(fragments), static_cast<size_t>(size) / 4}))
        return Refuse(LibraryOfOtherVersion);
    fragmentIds.clear();
    for (uint32_t i = 0; i < getCount(); i++)
        fragmentIds.push_back(linker.FindFragment(getNames()[i]));
    constants.clear();
    for (const std::string& name : linker.RegisterNames()) {
        // The place in ConstantNames is the enum's value: c_AmbientColor stands at 2. An unknown
        // name ends up past the last one and becomes Count.
        constants.push_back(static_cast<ShaderConstant>(std::ranges::find(ConstantNames, name) - ConstantNames));
    }
    return true;
}

void ShaderLibrary::Clear() {
    vertexShaders.clear();
    pixelShaders.clear();
    library.Free();
}

// What is wrong, or nothing.
std::string ShaderLibrary::Link(const VertexShaderWish& wish, VertexShader& out) const {
    std::string problem;
    if (!wish.text.IsEmpty()) {
        (void)platform::AssembleShader(platform::ShaderKind::Vertex, wish.text.AsView(), out.words, problem);
        // Returns before the fragment compiler is touched; such a shader has no named registers.
        return problem;
    }
    FragmentCompiler& compiler = *getCompiler();
    compiler.SetFeatureBits(wish.features, 0);
    compiler.SetLightCounts(wish.lights);
    compiler.SetTexCoordSources(wish.sources.data(), static_cast<uint32_t>(wish.sources.size()));
    for (uint32_t stage = 0; stage < wish.sources.size(); stage++) {
        // The shift comes before the &: with matrices at 2, stage 1 is marked and stage 0 is not.
        if (wish.matrices >> stage & 1) compiler.MarkStage(stage);
    }
    const uint32_t* list = nullptr;
    const uint32_t count = compiler.BuildFragmentList(fragmentIds.data(), list);
    if (count == 0) return "there are no fragments for it";
    platform::LinkedShader linked;
    if (!linker.Link({list, count}, linked, problem)) return problem;
    for (const platform::LinkedShader::Constant& each : linked.constants)
        out.registers.push_back({constants[each.name], each.element, each.number});
    out.words = std::move(linked.words);
    return {};
}

std::shared_ptr<VertexShader> ShaderLibrary::FindVertexShader(const VertexShaderWish& wish) {
    // The entry goes in empty before linking. A failure leaves it null, so the same wish is
    // neither linked nor logged again until Clear().
    const auto [found, isNew] = vertexShaders.try_emplace(wish);
    if (isNew) {
        auto shader = std::make_shared<VertexShader>();
        shader->format = wish.format;
        const std::string problem = Link(wish, *shader);
        if (problem.empty()) {
            found->second = std::move(shader);
        } else {
            CrashReporter::DebugPrint("A surface stays unseen, for its vertex shader cannot be made: %s", problem);
        }
    }
    return found->second;
}

uint32_t ShaderLibrary::FindPixelShader(const PString& text) {
    const auto [found, isNew] = pixelShaders.try_emplace(text);
    std::unique_ptr<ShaderHandle>& handle = found->second;
    // A null left by an earlier failure is not new and gives 0 at once; a handle whose device
    // object was released is assembled again.
    if (isNew || (handle && handle->IsReleased())) {
        RenderDevice* const device = RenderDevice::Get();
        handle = device ? device->AssemblePixelShader(text) : nullptr;
    }
    return handle ? handle->Handle() : 0;
}
