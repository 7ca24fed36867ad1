#pragma once

// What the texts of a script program declare: classes with their fields and functions, constants, and names of types.

#include <map>
#include <memory>
#include <optional>
#include <set>

#include "client/script/NativeTable.h"
#include "tools/scriptmaker/SourceTokens.h"

// A type of the language. Numbers are told apart as native functions tell them apart; an object by the name of its
// class, or of its type among the engine's. Without a name it may be any object.
struct ScriptType {
    using Kind = NativeValue::Kind;

    Kind kind = Kind::Nothing;
    std::string name;

    bool operator==(const ScriptType&) const = default;
    bool IsObject() const { return kind == Kind::Object; }
    bool IsFraction() const { return kind == Kind::Float || kind == Kind::Double; }
    bool IsWhole() const { return IsOneOf({Kind::Int, Kind::UInt, Kind::Int64, Kind::UInt64}); }
    bool IsNumber() const { return IsWhole() || IsFraction(); }
    bool IsWide() const { return NativeValue{kind}.IsWide(); }
    bool IsText() const { return IsObject() && (name == "wpstring" || name == "CaseInsensitiveWPString"); }
    size_t Slots() const { return kind == Kind::Nothing ? 0 : IsWide() ? 2 : 1; }
    std::string Text() const;

private:
    bool IsOneOf(std::initializer_list<Kind> kinds) const;
};

struct ScriptVariable {
    std::string name;
    SourceToken typeName;
    ScriptType type;
    bool isReference = false;  // a parameter that stands for the caller's variable
};

struct ScriptField : ScriptVariable {
    size_t value = 0;  // where the value begins that new objects have, or 0
};

struct ScriptFunction {
    std::string name;
    SourceToken typeName;
    ScriptType result;
    std::vector<ScriptVariable> parameters;
    int32_t number = -1;  // by which the client calls it, if it does
    size_t body = 0;      // 0: there is none
    SourcePlace place;
};

struct ScriptClass {
    std::string name;
    std::string parentName;
    const ScriptClass* parent = nullptr;
    int32_t index = -1;
    std::vector<ScriptField> fields;
    std::vector<ScriptFunction> functions;
    size_t initialiser = 0;  // where the body of "new" begins
    const std::vector<SourceToken>* source = nullptr;
    SourceToken token;

    bool IsA(std::string_view wanted) const;
    // The class's own or the nearest parent's; null when there is none.
    const ScriptField* FindField(std::string_view field) const;
    const ScriptFunction* FindFunction(std::string_view function) const;
    // The engine's function for objects of this class; null when there is none. `family` is the class that brings it.
    const NativeMethod* FindNative(std::string_view function, std::string& family) const;
    // The class whose version of a function runs for objects of this one; null when nobody wrote one.
    const ScriptClass* FindBody(std::string_view function) const;
    bool NeedsInitialiser() const { return initialiser || !fields.empty(); }
};

struct ScriptConstant {
    ScriptType type;
    int64_t whole = 0;
    double fraction = 0;
    std::string text;
};

class ScriptDeclarations {
public:
    explicit ScriptDeclarations(SourceErrors& gathered) : errors(gathered) {}

    // With the files that it imports, which are found by their names from the folder of the first one on.
    void AddFile(const std::string& path);
    void AddText(std::string_view text, const std::string& fileName);
    // When all are there.
    void Link();

    const std::vector<std::unique_ptr<ScriptClass>>& Classes() const { return classes; }
    const ScriptClass* FindClass(std::string_view name) const;
    const ScriptConstant* FindConstant(const std::string& name) const;
    bool IsTypeName(const std::string& name) const { return FindType(name).has_value(); }
    std::optional<ScriptType> FindType(const std::string& name) const;
    const std::vector<std::pair<std::string, std::string>>& Sources() const { return sources; }

    // The engine's functions; null when there is none. A name may belong to objects, or to a family of functions.
    static const NativeMethod* FindNative(std::string_view type, std::string_view name, uint32_t& id);
    static bool IsNativeType(std::string_view name);
    // The number of the engine's functions for objects of a class of scripts, which has their name; -1 when there are
    // none.
    static int32_t NumberOfClassNatives(std::string_view name);
    // 0 for a type that scripts cannot make objects of.
    static uint32_t GlueTypeNumber(std::string_view name);

private:
    friend class DeclarationReader;
    struct ConstantPlace {
        const std::vector<SourceToken>* source;
        size_t value;
        SourceToken typeName;
        SourceToken name;
    };

    ScriptType Resolve(const SourceToken& typeName, bool isResult = false);
    void LinkClass(ScriptClass& type);
    void CheckFunction(const ScriptClass& type, const ScriptFunction& function);

    SourceErrors& errors;
    std::string root;
    std::set<std::string> files;
    std::vector<std::pair<std::string, std::string>> sources;  // file and text
    std::vector<std::unique_ptr<std::vector<SourceToken>>> tokens;
    std::vector<std::unique_ptr<ScriptClass>> classes;
    std::map<std::string, ScriptType> typeNames;  // of a typedef
    std::vector<ConstantPlace> constantPlaces;
    std::map<std::string, ScriptConstant> constants;
};
