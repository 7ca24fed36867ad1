/*
 * Collects the declarations of scripts and the files they import, then links them into classes,
 * functions and constants with known types. Reading keeps just the token positions of bodies,
 * field values and constants, because these may name things that come later. Link has to run after
 * the last file was added: it finds parents, gives out class numbers, resolves types, compares
 * overrides and reads the constants. Both stages report into the same list of errors, and the
 * lookups by name serve them as well as the function compiler.
 */
#include "tools/scriptmaker/ScriptDeclarations.h"

#include <algorithm>

#include "client/script/GlueTypes.h"
#include "platform/File.h"
#include "platform/Number.h"
#include "tools/scriptmaker/FunctionCompiler.h"

bool ScriptType::IsOneOf(std::initializer_list<Kind> kinds) const {
    return std::ranges::find(kinds, kind) != kinds.end();
}

std::string ScriptType::Text() const {
    // A typedef has no name left at this point, since FindType answers the number type behind it,
    // so messages show that type instead.
    if (!name.empty()) return name;
    return kind == Kind::Nothing ? "void" : NativeValue::Names[kind];
}

bool ScriptClass::IsA(std::string_view wanted) const {
    // The walk counts the class itself and ends because LinkClass cuts a chain of parents that
    // runs in a circle. The other lookups along `parent` depend on that too.
    for (const ScriptClass* each = this; each; each = each->parent) {
        if (each->name == wanted) return true;
    }
    return false;
}

const ScriptField* ScriptClass::FindField(std::string_view field) const {
    for (const ScriptClass* each = this; each; each = each->parent) {
        const auto found = std::ranges::find(each->fields, field, &ScriptField::name);
        if (found != each->fields.end()) return &*found;
    }
    return nullptr;
}

const ScriptFunction* ScriptClass::FindFunction(std::string_view function) const {
    for (const ScriptClass* each = this; each; each = each->parent) {
        // The nearest declaration wins, so an override hides that of the parent, even if the
        // override has no body. FindBody is the lookup that passes over such declarations.
        const auto found = std::ranges::find(each->functions, function, &ScriptFunction::name);
        if (found != each->functions.end()) return &*found;
    }
    return nullptr;
}

const NativeMethod* ScriptClass::FindNative(std::string_view function, std::string& family) const {
    uint32_t id;
    for (const ScriptClass* each = this; each; each = each->parent) {
        const NativeMethod* const method = ScriptDeclarations::FindNative(each->name, function, id);
        if (!method) continue;
        // The caller learns which class of the chain brought the engine's function; `family` stays
        // as it was when nothing is found.
        family = each->name;
        return method;
    }
    return nullptr;
}

const ScriptClass* ScriptClass::FindBody(std::string_view function) const {
    for (const ScriptClass* each = this; each; each = each->parent) {
        const auto found = std::ranges::find(each->functions, function, &ScriptFunction::name);
        if (found != each->functions.end() && found->body) return each;
    }
    return nullptr;
}

// Reads the declarations of one file. Bodies wait until all are known.
class DeclarationReader : SourceReader {
public:
    DeclarationReader(ScriptDeclarations& target, const std::vector<SourceToken>& source)
        : SourceReader(source, 0, target.errors), program(target), tokens(source) {}

    void Read() {
        while (Peek().kind != SourceToken::Kind::End) {
            if (Accept("import")) {
                ReadImport();
            } else if (Accept("typedef")) {
                const SourceToken& typeName = TakeTypeName();
                const std::optional<ScriptType> type = program.FindType(typeName.text);
                if (!type || !type->IsNumber()) Fail(typeName, "a typedef stands for a type of numbers");
                const SourceToken& name = TakeName("a type");
                // IsNew answers false once something has failed, which keeps `*type` from being
                // read when the type is unknown. The type is looked up at once, so a typedef can
                // build on an earlier typedef but not on a later one.
                if (IsNew(name)) program.typeNames.emplace(name.text, *type);
                Expect(";");
            } else if (Accept("const")) {
                const SourceToken& typeName = TakeTypeName();
                const SourceToken& name = TakeName("a constant");
                Expect("=");
                // The value is left for Link, as it may need names from further on. The tokens are
                // noted with the position, because a position means something just within its own
                // file.
                program.constantPlaces.push_back({&tokens, Position(), typeName, name});
                SkipStatement();
            } else if (Accept("class")) {
                ReadClass();
            } else {
                Fail("import, typedef, const or class is expected, not " + Peek().text);
            }
            if (hasFailed) {
                // Reading goes on behind the faulty statement, so one run can report several
                // errors. A closing brace found there belongs to the class that failed and would
                // count as an error of its own at this level.
                SkipStatement();
                if (Peek().Is("}")) Take();
            }
        }
    }

private:
    const SourceToken& TakeTypeName() {
        const SourceToken& token = Take();
        if (token.kind != SourceToken::Kind::Name) Fail(token, "a type is expected, not " + token.text);
        return token;
    }

    bool IsNew(const SourceToken& name) {
        if (hasFailed) return false;
        // Classes, typedefs and engine types share one set of names. Constants are compared with
        // them in Link, when the types are complete.
        const bool isTaken = program.FindClass(name.text) || program.typeNames.contains(name.text) ||
                             ScriptDeclarations::IsNativeType(name.text);
        if (isTaken) Fail(name, "there is another type called " + name.text);
        return !isTaken;
    }

    // Modules are files below the first one's folder: code.core.defs is code/core/defs.orn.
    void ReadImport() {
        const SourceToken& first = TakeName("a module");
        std::string path = first.text;
        while (Accept("."))
            path += "/" + TakeName("a module").text;
        Expect(";");
        path = program.root + path + ".orn";
        if (!hasFailed && !platform::FileExists(path)) Fail(first, "there is no file " + path);
        // The imported file is read to its end before the rest of this one, so its typedefs are
        // known to the lines that follow.
        if (!hasFailed) program.AddFile(path);
    }

    int32_t ReadNumber(const char* whatFor, int32_t most) {
        // -1 says that no number was given, which differs from a written 0.
        if (!Accept("=")) return -1;
        const SourceToken& token = Take();
        platform::NumberEnd stop;
        const uint32_t number = platform::ParseUInt32(token.text.c_str(), 0, &stop);
        // The whole token has to be used up: `12ab` stops before its end and is refused, like a
        // number that overflows.
        const bool isNumber = token.kind == SourceToken::Kind::Number && !*stop.end && !stop.overflow;
        if (!isNumber || number > static_cast<uint32_t>(most)) {
            Fail(token, std::string("the number of a ") + whatFor + " is at most " + std::to_string(most));
        }
        return static_cast<int32_t>(number);
    }

    // class Name : Parent = number { ... }
    void ReadClass() {
        const SourceToken& name = TakeName("a class");
        const int32_t natives = ScriptDeclarations::NumberOfClassNatives(name.text);
        // A class that the engine has functions for may be declared here although its name is a
        // native type, so IsNew would wrongly refuse it. That is why a second class of the same
        // name needs the check below.
        if (natives < 0 && !IsNew(name)) return;
        if (program.FindClass(name.text)) return Fail(name, "there is another class called " + name.text);
        auto type = std::make_unique<ScriptClass>();
        type->name = name.text;
        type->token = name;
        type->source = &tokens;
        if (Accept(":")) type->parentName = TakeName("a parent").text;
        type->index = ReadNumber("class", 0x7FFF);
        // The engine's number wins over one written in the script, because its functions for the
        // class are registered under that number.
        if (natives >= 0) type->index = natives;
        Expect("{");
        while (!hasFailed && !Accept("}")) {
            // Without this check a class that lacks its closing brace would keep the loop going at
            // the end of the tokens.
            if (Peek().kind == SourceToken::Kind::End) return Fail(name, "class " + name.text + " has no end");
            ReadMember(*type);
            if (hasFailed) SkipStatement();
        }
        program.classes.push_back(std::move(type));
    }

    void ReadMember(ScriptClass& type) {
        if (Peek().Is("new") && Peek(1).Is("(")) {
            const SourceToken& token = Take();
            Take();
            Expect(")");
            if (type.initialiser) Fail(token, "a class has one \"new\"");
            // This is the position of the opening brace, as with the body of a function.
            type.initialiser = Position();
            return SkipBody();
        }
        const SourceToken& typeName = TakeTypeName();
        const SourceToken& name = TakeName("a field or function");
        // Fields and functions of a class share their names, so `total` cannot be both. Parents
        // are not looked at here, since they may not have been read yet.
        const bool isTaken = std::ranges::count(type.fields, name.text, &ScriptField::name) ||
                             std::ranges::count(type.functions, name.text, &ScriptFunction::name);
        if (isTaken) Fail(name, type.name + " has another member called " + name.text);
        if (Peek().Is("(")) return ReadFunction(type, typeName, name);

        ScriptField field;
        field.name = name.text;
        field.typeName = typeName;
        if (Accept("=")) {
            // The position is that of the value's first token, behind the `=`.
            field.value = Position();
            type.fields.push_back(std::move(field));
            return SkipStatement();
        }
        Expect(";");
        type.fields.push_back(std::move(field));
    }

    // type Name(type name, ref type name) = number { ... }, or a semicolon in place of a body
    void ReadFunction(ScriptClass& type, const SourceToken& typeName, const SourceToken& name) {
        ScriptFunction function;
        function.name = name.text;
        function.typeName = typeName;
        function.place = name.place;
        Expect("(");
        while (!hasFailed && !Accept(")")) {
            ScriptVariable& parameter = function.parameters.emplace_back();
            parameter.isReference = Accept("ref");
            parameter.typeName = TakeTypeName();
            parameter.name = TakeName("an argument").text;
            if (!Peek().Is(")")) Expect(",");
        }
        function.number = ReadNumber("function", 0xFFFF);
        // A missing number is -1 and passes. Several functions may lack one, so CheckFunction
        // compares just the numbers above 0.
        if (function.number == 0) Fail(name, "function 0 of a class is its \"new\"");
        if (!Accept(";")) {
            function.body = Position();
            SkipBody();
        }
        type.functions.push_back(std::move(function));
    }

    void SkipBody() {
        // Expect is called just to report a missing brace; one that is there stays in place for
        // SkipBlock.
        if (!Peek().Is("{")) Expect("{");
        if (!hasFailed) SkipBlock();
    }

    ScriptDeclarations& program;
    const std::vector<SourceToken>& tokens;
};

void ScriptDeclarations::AddFile(const std::string& path) {
    // The full path makes two spellings of one file the same. It is entered before the file is
    // read, so files that import each other come to an end: the second request returns at once.
    if (!files.insert(platform::FullPath(path)).second) return;
    // The first file sets the folder for the imports of them all: `scripts/main.orn` gives
    // `scripts/`. Without a slash, `rfind` answers `npos`, which wraps to 0 with the 1 added, and
    // the root is empty.
    if (files.size() == 1) root = path.substr(0, path.rfind('/') + 1);
    std::string text;
    if (platform::ReadWholeFile(path, text)) return AddText(text, path);
    errors.Add({&path, 1}, "cannot read the file");
}

void ScriptDeclarations::AddText(std::string_view text, const std::string& fileName) {
    sources.emplace_back(fileName, text);
    // Each list of tokens has its own allocation, because an import adds to `tokens` while the
    // reader of the importing file still holds a reference to its list. Classes and constants keep
    // pointers to these lists as well.
    tokens.push_back(std::make_unique<std::vector<SourceToken>>(ReadSource(text, fileName, errors)));
    DeclarationReader(*this, *tokens.back()).Read();
}

const ScriptClass* ScriptDeclarations::FindClass(std::string_view name) const {
    const auto found =
        std::ranges::find(classes, name, [](const auto& each) -> std::string_view { return each->name; });
    return found == classes.end() ? nullptr : found->get();
}

const ScriptConstant* ScriptDeclarations::FindConstant(const std::string& name) const {
    const auto found = constants.find(name);
    return found == constants.end() ? nullptr : &found->second;
}

std::optional<ScriptType> ScriptDeclarations::FindType(const std::string& name) const {
    if (name == "void") return ScriptType();
    if (name == NativeValue::Names[NativeValue::Object]) return ScriptType{NativeValue::Object, {}};
    for (int kind = NativeValue::Int; kind <= NativeValue::Word64; kind++) {
        if (name == NativeValue::Names[kind]) return ScriptType{static_cast<NativeValue::Kind>(kind), {}};
    }
    if (FindClass(name) || IsNativeType(name)) return ScriptType{NativeValue::Object, name};
    // The answer is the number type itself, so a typedef and the type behind it are equal when
    // arguments are compared.
    const auto other = typeNames.find(name);
    return other == typeNames.end() ? std::nullopt : std::optional(other->second);
}

const NativeMethod* ScriptDeclarations::FindNative(std::string_view type, std::string_view name, uint32_t& id) {
    for (const NativeType* each = NativeType::Newest(); each; each = each->next) {
        if (each->name != type) continue;
        const auto method =
            std::ranges::find(each->methods, name, [](const auto& one) -> std::string_view { return one.name; });
        // The search goes on, as several entries can carry the same type name and the function may
        // be in another one. `id` is set just when a function is found.
        if (method == each->methods.end()) continue;
        id = each->IdOf(*method);
        return &*method;
    }
    return nullptr;
}

bool ScriptDeclarations::IsNativeType(std::string_view name) {
    for (const NativeType* each = NativeType::Newest(); each; each = each->next) {
        if (each->name == name) return true;
    }
    return GlueTypeNumber(name) != 0;
}

int32_t ScriptDeclarations::NumberOfClassNatives(std::string_view name) {
    for (const NativeType* each = NativeType::Newest(); each; each = each->next) {
        if (each->isOfScriptClass && each->name == name) return static_cast<int32_t>(each->id);
    }
    return -1;
}

uint32_t ScriptDeclarations::GlueTypeNumber(std::string_view name) {
    for (const GlueTypeRow* each = GlueTypeRow::Newest(); each; each = each->next) {
        if (each->name == name) return each->id;
    }
    // 0 stands for an unknown type, and IsNativeType depends on that.
    return 0;
}

ScriptType ScriptDeclarations::Resolve(const SourceToken& typeName, bool isResult) {
    const std::optional<ScriptType> type = FindType(typeName.text);
    if (!type) errors.Add(typeName.place, "there is no type " + typeName.text);
    if (type && type->kind == NativeValue::Nothing && !isResult) errors.Add(typeName.place, "nothing can be a void");
    // An unknown type becomes an int after it is reported, so callers can go on and find further
    // errors.
    return type.value_or(ScriptType{NativeValue::Int, {}});
}

void ScriptDeclarations::Link() {
    // Parents are set for the whole list first, since LinkClass follows the chain beyond the
    // direct parent. A class without a parent has an empty name here, which LinkClass tells apart
    // from one that was not found.
    for (const auto& type : classes)
        type->parent = FindClass(type->parentName);
    std::set<int32_t> taken;
    for (const auto& type : classes) {
        // Given numbers are gathered before free ones are handed out, so a class further down
        // keeps the number it asks for.
        if (type->index >= 0 && !taken.insert(type->index).second) {
            errors.Add(type->token.place, "another class has the number " + std::to_string(type->index));
        }
    }
    int32_t next = 0;
    for (const auto& type : classes) {
        LinkClass(*type);
        while (type->index < 0) {
            // With A, B = 1 and C in this order, A gets 0, B keeps 1, and C finds 1 taken and gets
            // 2.
            if (taken.insert(next).second) type->index = next;
            next++;
        }
    }
    // The checks below compare resolved types along whole chains, so they wait until every class
    // is linked. After an error, types may be replaced by int and would lead to misleading
    // messages. Errors from reading stop here too.
    if (!errors.Messages().empty()) return;
    for (const auto& type : classes) {
        for (const ScriptFunction& function : type->functions)
            CheckFunction(*type, function);
    }
    for (const ConstantPlace& place : constantPlaces) {
        const ScriptType type = Resolve(place.typeName);
        const std::string& name = place.name.text;
        // Constants are read in the order in which they were declared and can be found once they
        // are entered, so a value can build on those before it.
        const ScriptConstant constant = FunctionCompiler(*this, *place.source, errors).ReadConstant(place.value, type);
        if (IsTypeName(name) || !constants.emplace(name, constant).second) {
            errors.Add(place.name.place, "there is another " + name);
        }
    }
}

void ScriptDeclarations::LinkClass(ScriptClass& type) {
    if (!type.parentName.empty() && !type.parent) errors.Add(type.token.place, "there is no class " + type.parentName);
    const ScriptClass* ancestor = type.parent;
    // A sound chain ends within as many steps as there are classes. With A : B and B : A, two
    // steps from B lead back to B, so A is reported and loses its parent; B then has a chain that
    // ends, and the circle is reported once. This has to come before FindField below, which would
    // otherwise run forever.
    for (size_t steps = 0; ancestor && steps < classes.size(); steps++)
        ancestor = ancestor->parent;
    if (ancestor) {
        errors.Add(type.token.place, type.name + " derives from itself");
        type.parent = nullptr;
    }

    for (ScriptField& field : type.fields) {
        field.type = Resolve(field.typeName);
        if (type.parent && type.parent->FindField(field.name)) {
            errors.Add(field.typeName.place, "a parent of " + type.name + " has a field " + field.name + " already");
        }
    }
    for (ScriptFunction& function : type.functions) {
        function.result = Resolve(function.typeName, true);
        for (ScriptVariable& parameter : function.parameters)
            parameter.type = Resolve(parameter.typeName);
    }
}

// Whoever calls a function relies on what the first class that has it says.
void ScriptDeclarations::CheckFunction(const ScriptClass& type, const ScriptFunction& function) {
    std::string family;
    // The search covers the parents too, so a script can neither replace nor hide an engine
    // function that its class inherits.
    if (type.FindNative(function.name, family)) {
        errors.Add(function.place, "the engine has a function " + function.name + " for every " + family);
    }
    const auto numbered = std::ranges::count(type.functions, function.number, &ScriptFunction::number);
    if (function.number > 0 && numbered > 1) {
        errors.Add(function.place,
                   "another function of " + type.name + " has the number " + std::to_string(function.number));
    }
    // The search starts at the parent, or the function would find itself. Comparing with the
    // nearest declaration is enough, because that one is compared with the next above it in its
    // own turn.
    const ScriptFunction* const inherited = type.parent ? type.parent->FindFunction(function.name) : nullptr;
    if (!inherited) return;
    const auto sameKind = [](const ScriptVariable& a, const ScriptVariable& b) {
        // Names of arguments may differ, but `ref` has to match, as the caller passes what the
        // parent's declaration says.
        return a.type == b.type && a.isReference == b.isReference;
    };
    if (inherited->result != function.result ||
        !std::ranges::equal(inherited->parameters, function.parameters, sameKind)) {
        errors.Add(function.place, "a parent of " + type.name + " has a function " + function.name +
                                       " with other arguments or another result");
    } else if (function.number >= 0 && function.number != inherited->number) {
        errors.Add(function.place, "the number of " + function.name + " is that which a parent gives it");
    }
}
