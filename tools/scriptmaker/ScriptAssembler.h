#pragma once

// Makes a compiled script library from readable text. The instructions are those of OrnInstruction, one a line; names
// stand for the numbers that they carry.
//
//     class Counter : Object           ; an index may follow: = 180
//         field total                  ; one slot of each object; `field id:64` has two
//         method Draw                  ; only needed for a number, = 186, or for a method that no class defines here
//
//     Counter.new():                   ; runs for every new object
//     Counter.Add(amount):             ; defines a method, or overrides one of a parent
//         enter sum                    ; locals, from 0 up; arguments, `this` and `result` lie below
//         push.field total
//         push.local amount
//         add
//     again:                           ; where branches go
//         ...
//
// A method is called as the receiver's class has it, or with `exact` behind it as the named class has it. A literal has
// the tag of its number unless `tag N` follows; `null` is the null handle.
//
// Native functions are known by their names, and a call that does not push what the function takes is refused; see
// NativeTable::ImportText. `native Name = id` names another one, whose calls are not checked, as none by number is.
//
// Other lines: `include "file"`, which reads a file once; `property "key" "value"`; `string "text"`, for strings that
// no instruction names; `line "file" N` and `source "file" "text"`, for messages: what follows was made from there.
// What has no name is said in numbers: `word N` in the code, `record N hex` for the bytes of a whole record, `records
// N...` for the order of the records.

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "client/script/OrnInstruction.h"
#include "client/script/OrnLibraryLoader.h"
#include "tools/scriptmaker/CallChecker.h"
#include "tools/scriptmaker/ScriptTokens.h"

class ScriptAssembler {
public:
    // With the text and the line of every instruction in the library, messages can name them.
    explicit ScriptAssembler(bool debugInfo = false);

    // Errors are gathered; Finish then answers null.
    void AddFile(const std::string& path);
    void AddText(std::string_view text, const std::string& fileName);
    std::shared_ptr<OrnLibraryLoader> Finish();
    const std::vector<std::string>& Errors() const { return errors; }

private:
    using Tokens = std::span<const ScriptToken>;
    struct Place {
        std::string file;
        uint32_t line = 0;
    };
    struct Method {
        std::string name;
        int32_t number;  // -1 until it has one
    };
    struct Class {
        std::string name;
        std::string parentName;
        int32_t index = -1;
        size_t row = 0;
        std::vector<std::pair<std::string, uint32_t>> fields;  // name and number of slots
        std::vector<Method> methods;
        Place place;

        enum { Read, BeingLinked, Linked } state = Read;
        Class* parent = nullptr;
        uint32_t firstSlot = 0;
        uint32_t EndSlot() const;
    };
    struct Function {
        std::string fullName;
        std::string className;
        std::string name;
        Place place;
        uint32_t offset = 0;
        std::map<std::string, int32_t> slots;   // of locals and arguments
        std::map<std::string, int32_t> labels;  // in words
    };
    struct Instruction {
        const OrnInstruction* type = nullptr;
        size_t start = 0;  // in words
        size_t end = 0;
        std::vector<ScriptToken> operands;
        size_t functions = 0;  // the number of functions up to it
        Place place;
    };

    // Reading settles what needs no other line.
    void ReadLines(std::string_view text, const std::string& fileName);
    void ReadLine(Tokens tokens);
    bool ReadDirective(const std::string& name, Tokens tokens);
    void ReadClass(Tokens tokens);
    void ReadMember(bool isField, Tokens tokens);
    void ReadFunction(Tokens tokens);
    void ReadInstruction(Tokens tokens);
    // Names and how many slots each fills.
    static std::vector<std::pair<std::string, int32_t>> ReadVariables(Tokens tokens);
    void Name(std::map<std::string, int32_t>& names, const std::string& name, int32_t number);
    void ReadNative(Tokens tokens);
    void ReadRawRecord(Tokens tokens);
    void AddLine(const std::string& file, uint32_t line);

    // Linking begins when all names are known.
    void CheckFunctions();
    void LinkClasses();
    void LinkClass(Class& type);
    void NumberMethods(Class& type);
    void Describe(const Class& type);

    void Encode(const Instruction& instruction);
    void EncodeSwitch(const Instruction& instruction, Tokens operands);
    int64_t SmallOperand(const Instruction& instruction, Tokens& operands);
    uint32_t WordOperand(const Instruction& instruction, Tokens& operands);
    uint64_t Literal(const ScriptToken& token, bool isWide);
    int32_t Slot(const Instruction& instruction, const ScriptToken& token, bool isField);
    int32_t Distance(const Instruction& instruction, const ScriptToken& label);
    // Null when nobody knows the name, as for a number.
    const NativeImport* FindNative(const std::string& name);
    void CheckCalls();
    uint32_t FunctionId(const ScriptToken& token, Tokens& operands);
    uint32_t StringIndex(const ScriptToken& token);

    Class* FindClass(std::string_view name);
    // The class that declares the method, which may be a parent. Null when none does.
    Class* FindMethod(Class* type, std::string_view name, int32_t& number);
    uint32_t Number(const ScriptToken& token);
    ScriptToken Next(Tokens& operands);
    uint32_t Fail(const std::string& message);

    const bool withDebugInfo;
    std::shared_ptr<OrnLibraryLoader> library = std::make_shared<OrnLibraryLoader>();
    std::vector<std::string> errors;
    Place place;            // of the line at hand
    bool isPlaced = false;  // by the text itself, which was made from another
    std::set<std::string> files;

    std::vector<std::unique_ptr<Class>> classes;
    std::vector<Function> functions;
    std::vector<Instruction> instructions;
    std::map<std::string, NativeImport> natives;
    bool knowsTables = false;  // of native functions: they are read when a text names the first
    std::map<uint32_t, std::vector<uint8_t>> rawRecords;
    std::vector<uint32_t> code;
};
