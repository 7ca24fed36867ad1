/*
 * Turns linked declarations into assembler text and has ScriptAssembler build the library from it.
 * Properties and sources come first, then the classes, then the compiled functions. Declarations
 * and function compilers report into one shared list of errors, so Finish can stop after linking
 * or after translating, before the assembler sees a half-made text.
 */
#include "tools/scriptmaker/ScriptCompiler.h"

#include "platform/CodePage.h"
#include "tools/scriptmaker/FunctionCompiler.h"

std::shared_ptr<OrnLibraryLoader> ScriptCompiler::Finish() {
    declarations.Link();
    if (errors.Messages().empty()) Translate();
    messages = errors.Messages();
    if (!messages.empty()) return nullptr;

    ScriptAssembler assembler;
    assembler.AddText(assembly, "the compiler's text");
    auto library = assembler.Finish();
    messages = assembler.Errors();
    return library;
}

void ScriptCompiler::Translate() {
    for (const auto& [key, value] : properties)
        assembly += "property " + QuotedText(key) + " " + QuotedText(value) + "\n";
    for (const auto& [file, text] : declarations.Sources())
        assembly += "source " + QuotedText(file) + " " + QuotedText(platform::FromUtf8(text)) + "\n";
    for (const auto& type : declarations.Classes())
        Describe(*type);
    for (const auto& type : declarations.Classes()) {
        if (type->NeedsInitialiser()) {
            assembly += FunctionCompiler(declarations, *type->source, errors).CompileInitialiser(*type);
        }
        for (const ScriptFunction& function : type->functions) {
            // Whoever asks for a text gets one, if only an empty one.
            if (!function.body && (!function.result.IsText() || type->FindBody(function.name))) continue;
            // A function without a body gets here just when it returns a text and no class from
            // this one upward has a body for it. Other bodiless functions leave at most their
            // `method` line.
            assembly += FunctionCompiler(declarations, *type->source, errors).Compile(*type, function);
        }
    }
}

void ScriptCompiler::Describe(const ScriptClass& type) {
    assembly +=
        "class " + type.name + (type.parent ? " : " + type.parentName : "") + " = " + std::to_string(type.index) + "\n";
    for (const ScriptField& field : type.fields)
        assembly += "field " + field.name + (field.type.IsWide() ? ":64\n" : "\n");
    for (const ScriptFunction& function : type.functions) {
        // An override has no line of its own, since the number belongs to the topmost class that
        // declares the function; CheckFunction has already refused a different one.
        if (type.parent && type.parent->FindFunction(function.name)) continue;
        assembly +=
            "method " + function.name + (function.number < 0 ? "\n" : " = " + std::to_string(function.number) + "\n");
    }
}
