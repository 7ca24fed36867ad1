#pragma once

// Makes the text for the assembler from the body of one function. Each expression carries the code that pushes its
// value, so that operands can be put in the order that the machine wants.

#include "tools/scriptmaker/ScriptDeclarations.h"

class FunctionCompiler : SourceReader {
public:
    FunctionCompiler(const ScriptDeclarations& declarations, const std::vector<SourceToken>& source,
                     SourceErrors& gathered)
        : SourceReader(source, 0, gathered), program(declarations) {}

    std::string Compile(const ScriptClass& type, const ScriptFunction& function);
    // First the parent's, then the values of the fields, then what the class itself does for a new object.
    std::string CompileInitialiser(const ScriptClass& type);
    ScriptConstant ReadConstant(size_t position, const ScriptType& type);

private:
    struct Value {
        enum class Place : uint8_t { None, Local, Reference, Field };

        ScriptType type = {};
        std::string code = {};  // pushes it, and so many slots above it that have to go
        size_t above = 0;
        std::optional<ScriptConstant> constant = {};  // then there is no code: it depends on the type that is wanted
        Place place = Place::None;                    // where it can be changed
        std::string slot = {};
        std::string object = {};         // pushes the object of a field
        std::vector<Value> pieces = {};  // of a text that is put together
        bool isReference = false;        // of an argument: whether "ref" stands in front, and where it begins
        const SourceToken* token = nullptr;
    };
    struct Jump {
        std::string breakLabel;
        std::string continueLabel;  // empty in a switch
        bool isLeft = false;        // by a break
    };

    std::string Finish(const std::string& header, const SourcePlace& place);

    // A statement answers whether what follows it can be reached.
    bool Statement();
    bool Block();
    bool If();
    bool While();
    bool DoWhile();
    bool For();
    bool Switch();
    std::string Case(std::set<int64_t>& known);
    bool Return();
    bool Leave(bool toNextRound);
    bool IsDeclaration() const;
    void Declaration();
    // An assignment, a step or a call.
    void Simple();
    bool LoopBody(const std::string& breakLabel, const std::string& continueLabel);
    std::string Condition(const std::string& otherwise);

    Value Expression(int level = 1);
    Value Unary();
    Value Primary();
    Value Number(const SourceToken& token);
    Value Name(const SourceToken& name);
    Value Member(Value object);
    Value New();
    Value Cast(Value value);
    Value IsInstance(Value value);
    Value IsInstance(const Value& value, const ScriptType& type);
    Value Variable(const ScriptVariable& variable, const std::string& slot) const;
    // `field` with the name of its class in front, of the object that `object` pushes.
    static Value Field(const ScriptType& type, const std::string& field, const std::string& object);

    Value Logic(bool isAnd, Value left, Value right);
    Value Binary(const SourceToken& sign, Value left, Value right);
    Value Compare(const SourceToken& sign, Value left, Value right);
    bool Fold(const SourceToken& sign, Value& left, const Value& right);
    ScriptType CommonType(const SourceToken& sign, const Value& left, const Value& right);

    Value CallScript(const ScriptClass& type, const SourceToken& name, const std::string& receiver, bool isParents);
    Value CallNative(const std::string& type, const SourceToken& name, std::optional<Value> receiver);
    // The call itself, with a shorter form for the receivers that have one.
    static std::string Invoke(const std::string& receiver, const std::string& kind, const std::string& name);
    std::vector<Value> Arguments();
    // Pushes a reference to the variable behind "ref".
    std::string Refer(const Value& variable);

    std::string Push(const Value& value);
    std::string PushConstant(const ScriptConstant& constant, const ScriptType& type) const;
    // The value as one of another type, where nothing can be lost by it. Texts that may not change are copied unless
    // whoever gets this one only reads it.
    std::string Convert(const Value& value, const ScriptType& wanted, const SourceToken& token, bool isRead = false);
    std::string Compose(const std::vector<Value>& pieces);
    std::string Assign(const Value& target, const std::string& code) const;

    std::string NewSlot(const std::string& name, bool isWide);
    std::string NewLabel() { return "L" + std::to_string(++labels); }
    void Mark(const SourcePlace& place);
    void MeansNothing(const SourceToken& sign, const ScriptType& left, const ScriptType& right);

    const ScriptDeclarations& program;
    const ScriptClass* self = nullptr;
    ScriptType result;
    std::string out;
    std::string locals;  // as "enter" takes them
    std::set<std::string> slots;
    std::vector<std::map<std::string, Value>> scopes;
    std::vector<Jump> jumps;
    int labels = 0;
    int depth = 0;  // of statements and values in others
    uint32_t line = 0;
};
