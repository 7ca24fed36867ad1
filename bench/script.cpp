// Scripts beside the same programs in Lua 5.4, and compiled ones beside the same written for the assembler. All are
// made ready before the clock starts, and have to agree.

#include <cstdio>
#include <cstdlib>
#include <lua5.4/lua.hpp>

#include "bench/Bench.h"
#include "client/objects/WeenieObject.h"
#include "tools/scriptmaker/ScriptCompiler.h"
#include "tools/scriptmaker/ScriptRunner.h"

namespace {

// Runs small programs as assembled scripts, compiled scripts and Lua chunks, and times them two at
// a time. Machine loads one library of scripts and calls its methods by name, while Lua holds one
// chunk and calls the function it answers; both hand back a 32-bit word, so that answers can be
// compared. The tables of Program tie a script method to its argument and its Lua twin. Most
// comparisons first run both sides once and stop the process through Fail if the answers differ.
// The tree and the calls from the game are checked after their timing instead.
constexpr const char* Scripts = R"(
class Math
Math.Fibonacci(n):
    enter
    push.local n
    push.imm 2
    lt
    jz more
    push.local n
    push.imm result
    store.drop 1
    ret
more:
    push.imm 0
    push.local n
    push.imm 1
    sub
    call.this Math.Fibonacci
    dropn 2
    push.imm 0
    push.local n
    push.imm 2
    sub
    call.this Math.Fibonacci
    dropn 2
    add
    push.imm result
    store.drop 1
    ret

Math.Sum(n):
    enter sum, i
    push.imm 0
    push.imm sum
    store.drop 1
    push.imm 1
    push.imm i
    store.drop 1
next:
    push.local i
    push.local n
    le
    jz done
    push.local sum
    push.local i
    add
    push.imm sum
    store.drop 1
    push.local i
    inc
    push.imm i
    store.drop 1
    jmp next
done:
    push.local sum
    push.imm result
    store.drop 1
    ret

class Point
    field x
    field y
Point.new():
    enter
    push.imm 0
    push.this
    store.ref x
    push.this
    store.ref y
    drop
    ret

Point.Walk(n):
    enter i
    push.imm 1
    push.imm i
    store.drop 1
next:
    push.local i
    push.local n
    le
    jz done
    push.field x
    push.imm 1
    add
    push.this
    store.ref x
    drop
    push.field y
    push.field x
    add
    push.this
    store.ref y
    drop
    push.local i
    inc
    push.imm i
    store.drop 1
    jmp next
done:
    push.field y
    push.imm result
    store.drop 1
    ret

Point.Step():
    enter
    push.field x
    push.imm 1
    add
    push.this
    store.ref x
    drop
    ret

Point.Run(n):
    enter i
    push.imm 1
    push.imm i
    store.drop 1
next:
    push.local i
    push.local n
    le
    jz done
    call.this Point.Step
    drop
    push.local i
    inc
    push.imm i
    store.drop 1
    jmp next
done:
    push.field x
    push.imm result
    store.drop 1
    ret

class Text
Text.Build(n):
    enter text, i
    new.native wpstring
    push.imm text
    store.drop 1
    push.imm 1
    push.imm i
    store.drop 1
next:
    push.local i
    push.local n
    le
    jz done
    push.global "item "
    call.native.local text wpstring.Append
    dropn 2
    push.local i
    call.native.local text wpstring.AppendInt
    dropn 2
    push.local i
    inc
    push.imm i
    store.drop 1
    jmp next
done:
    push.imm 0
    call.native.local text wpstring.GetLength
    drop
    dec
    push.imm result
    store.drop 1
    ret

class Pair
    field first
    field second

class Maker
Maker.Pairs(n):
    enter sum, i, pair
    push.imm 0
    push.imm sum
    store.drop 1
    push.imm 1
    push.imm i
    store.drop 1
next:
    push.local i
    push.local n
    le
    jz done
    new.script Pair
    push.imm pair
    store.drop 1
    push.local i
    push.local pair
    store.ref Pair.first
    drop
    push.local sum
    push.local pair
    store.ref Pair.second
    drop
    push.local sum
    push.local pair
    load.ref Pair.first
    add
    push.imm sum
    store.drop 1
    push.local i
    inc
    push.imm i
    store.drop 1
    jmp next
done:
    push.local sum
    push.imm result
    store.drop 1
    ret

Maker.Points(n):
    enter sum, i
    push.imm 0
    push.imm sum
    store.drop 1
    push.imm 1
    push.imm i
    store.drop 1
next:
    push.local i
    push.local n
    le
    jz done
    push.local sum
    new.script Point
    load.ref Point.x
    add
    push.imm sum
    store.drop 1
    push.local i
    inc
    push.imm i
    store.drop 1
    jmp next
done:
    push.local sum
    push.imm result
    store.drop 1
    ret

class Tree
    field left
    field right
; A tree of this depth; the caller's result is its root.
Tree.Grow(depth):
    enter tree
    new.script Tree
    push.imm tree
    store.drop 1
    push.local depth
    jz done
    push.imm 0
    push.local depth
    dec
    call.this Tree.Grow
    dropn 2
    push.local tree
    store.ref left
    drop
    push.imm 0
    push.local depth
    dec
    call.this Tree.Grow
    dropn 2
    push.local tree
    store.ref right
    drop
done:
    push.local tree
    push.imm result
    store.drop 1
    ret
)";

// The same programs in the script language, and some with containers.
constexpr const char* Sources = R"(
class Math
{
    int Fibonacci(int n)
    {
        if (n < 2) return n;
        return Fibonacci(n - 1) + Fibonacci(n - 2);
    }
    int Sum(int n)
    {
        int sum = 0;
        for (int i = 1; i <= n; i++)
            sum += i;
        return sum;
    }
}

class Point
{
    int x;
    int y;

    int Walk(int n)
    {
        for (int i = 1; i <= n; i++) {
            x += 1;
            y += x;
        }
        return y;
    }
    void Step() { x += 1; }
    int Run(int n)
    {
        for (int i = 1; i <= n; i++)
            Step();
        return x;
    }
}

class Text
{
    int Build(int n)
    {
        wpstring text = new wpstring;
        for (int i = 1; i <= n; i++) {
            text.Append("item ");
            text.AppendInt(i);
        }
        return text.GetLength() - 1;
    }
}

class Pair
{
    int first;
    int second;
}

class Maker
{
    int Pairs(int n)
    {
        int sum = 0;
        for (int i = 1; i <= n; i++) {
            Pair pair = new Pair;
            pair.first = i;
            pair.second = sum;
            sum += pair.first;
        }
        return sum;
    }
    int Points(int n)
    {
        int sum = 0;
        for (int i = 1; i <= n; i++)
            sum += new Point.x;
        return sum;
    }
}

class Containers
{
    // Fills a table with keys that lie far apart, and finds them all again.
    int Table(int n)
    {
        AAHash table = new AAHash;
        table.Resize(n);
        int key = 1;
        for (int i = 0; i < n; i++) {
            key = key * 1664525 + 1013904223;
            table.Insert(key, i);
        }
        int sum = 0;
        int value = 0;
        key = 1;
        for (int i = 0; i < n; i++) {
            key = key * 1664525 + 1013904223;
            table.Get(key, ref value);
            sum += value;
        }
        return sum;
    }

    AAHash table = new AAHash;
    AList list = new AList;
    AArray array = new AArray;
    new()
    {
        table.Resize(100000);
        int key = 1;
        for (int i = 0; i < 100000; i++) {
            key = key * 1664525 + 1013904223;
            table.Insert(key, i);
            list.PushBack(i);
            array.Add(i);
        }
    }
    int WalkTable(int rounds)
    {
        int sum = 0;
        for (; rounds > 0; rounds--) {
            for (AAHashIter each = table.Begin(); each.IsValid(); each.Next())
                sum += each.Value() as int;
        }
        return sum;
    }
    int WalkList(int rounds)
    {
        int sum = 0;
        for (; rounds > 0; rounds--) {
            for (AListIter each = list.Begin(); each.IsValid(); each.Next())
                sum += each.Value() as int;
        }
        return sum;
    }
    int WalkArray(int rounds)
    {
        int sum = 0;
        AArray all = array;
        for (; rounds > 0; rounds--) {
            int count = all.Count();
            for (int i = 0; i < count; i++)
                sum += all.At(i) as int;
        }
        return sum;
    }
}
)";

// A game object counts in one of its properties.
constexpr const char* GameObjects = R"(
class WeenieScript { }
class WeenieQualities : WeenieScript
{
    int Count(int n)
    {
        for (int i = 0; i < n; i++)
            SetDword(7, GetDword(7, 0) + 1);
        return GetDword(7, 0) as int;
    }
}
)";
// Thing() runs once, when the chunk is loaded, so the property lives on between calls and keeps
// growing, as it does on the script's side. A missing property reads as 0, so a first call with 3
// answers 3.
constexpr const char* GameObjectsOfLua = R"(
    local thing = Thing()
    return function(n)
        for i = 1, n do thing:set(7, thing:get(7, 0) + 1) end
        return thing:get(7, 0)
    end)";

// The game asks a game object something.
constexpr const char* Asked = R"(
class WeenieScript { }
class Weenie : WeenieScript = 180
{
    int Weigh(int a, int b, int c) = 3 { return a + b * c; }
}
)";
// Must compute what Weigh does: with 2 and 3 as the last two arguments, both answer the first plus
// 6.
constexpr const char* AskedOfLua = "return function(a, b, c) return a + b * c end";

// One row of a comparison. The script method and the Lua function have to answer the same low 32
// bits for the same argument, or the run ends.
struct Program {
    // Printed with the times, and also as the error when the two sides disagree.
    const char* name;
    // With its class in Programs, where no object is given; without it in ContainerPrograms, where
    // the methods are called on an object that already exists.
    const char* method;  // of a number, answers one
    int32_t argument;
    // What stands before the chunk's return is run once, when the Lua object is made, and so stays
    // out of the timing.
    const char* lua;  // a chunk that answers the same function
};

// The script texts must hold each method named here, in the assembled and in the compiled form.
// Some answers outgrow 32 bits: the sum up to 20,000,000 is 200,000,010,000,000, of which both
// sides keep 562,894,464. For the string, Lua counts 10,888,896 characters, and the script takes
// one off GetLength to arrive at the same.
constexpr Program Programs[] = {
    {"recursive calls", "Math.Fibonacci", 30, R"(
        local function fibonacci(n)
            if n < 2 then return n end
            return fibonacci(n - 1) + fibonacci(n - 2)
        end
        return fibonacci)"},
    {"counting loop", "Math.Sum", 20'000'000, R"(
        return function(n)
            local sum = 0
            for i = 1, n do sum = sum + i end
            return sum
        end)"},
    {"field access", "Point.Walk", 5'000'000, R"(
        local Point = {}
        Point.__index = Point
        function Point:walk(n)
            for i = 1, n do
                self.x = self.x + 1
                self.y = self.y + self.x
            end
            return self.y
        end
        return function(n) return setmetatable({x = 0, y = 0}, Point):walk(n) end)"},
    {"method calls", "Point.Run", 5'000'000, R"(
        local Point = {}
        Point.__index = Point
        function Point:step() self.x = self.x + 1 end
        function Point:run(n)
            for i = 1, n do self:step() end
            return self.x
        end
        return function(n) return setmetatable({x = 0, y = 0}, Point):run(n) end)"},
    {"string building", "Text.Build", 1'000'000, R"(
        return function(n)
            local pieces = {}
            for i = 1, n do
                pieces[#pieces + 1] = "item "
                pieces[#pieces + 1] = i
            end
            return #table.concat(pieces)
        end)"},
    {"small objects", "Maker.Pairs", 3'000'000, R"(
        return function(n)
            local sum = 0
            for i = 1, n do
                local pair = {first = i, second = sum}
                sum = sum + pair.first
            end
            return sum
        end)"},
    {"objects with an initialiser", "Maker.Points", 3'000'000, R"(
        local Point = {}
        Point.__index = Point
        function Point.new()
            local point = setmetatable({}, Point)
            point.x = 0
            point.y = 0
            return point
        end
        return function(n)
            local sum = 0
            for i = 1, n do sum = sum + Point.new().x end
            return sum
        end)"},
};

// The filling program has to stay first, since CompareContainers knows it by its place. Lua masks
// each key to 32 bits because its integers have 64, where the script's wrap by themselves. The
// multiplier is one more than a multiple of 4 and the addend is odd, so no key comes twice within
// 2 to the power of 32 steps; a thousand entries therefore sum to 499,500. In the walking programs
// the argument counts rounds over 100,000 entries made beforehand.
constexpr Program ContainerPrograms[] = {
    {"filling and finding in a small table", "Table", 1'000, R"(
        return function(n)
            local table, key = {}, 1
            for i = 0, n - 1 do
                key = (key * 1664525 + 1013904223) & 0xFFFFFFFF
                table[key] = i
            end
            local sum = 0
            key = 1
            for i = 0, n - 1 do
                key = (key * 1664525 + 1013904223) & 0xFFFFFFFF
                sum = sum + table[key]
            end
            return sum
        end)"},
    {"walking a table", "WalkTable", 20, R"(
        local table, key = {}, 1
        for i = 0, 99999 do
            key = (key * 1664525 + 1013904223) & 0xFFFFFFFF
            table[key] = i
        end
        return function(rounds)
            local sum = 0
            for _ = 1, rounds do
                for _, value in pairs(table) do sum = sum + value end
            end
            return sum
        end)"},
    {"walking a list", "WalkList", 20, R"(
        local list
        for i = 99999, 0, -1 do list = {value = i, next = list} end
        return function(rounds)
            local sum = 0
            for _ = 1, rounds do
                local node = list
                while node do
                    sum = sum + node.value
                    node = node.next
                end
            end
            return sum
        end)"},
    {"walking an array", "WalkArray", 20, R"(
        local array = {}
        for i = 0, 99999 do array[i + 1] = i end
        return function(rounds)
            local sum = 0
            for _ = 1, rounds do
                for i = 1, #array do sum = sum + array[i] end
            end
            return sum
        end)"},
};

// Each node gets both fields from the start, with false in a leaf, so that a leaf is a table with
// two entries like any other node.
constexpr const char* TreeOfLua = R"(
    local function grow(depth)
        local tree = {left = false, right = false}
        if depth > 0 then tree.left, tree.right = grow(depth - 1), grow(depth - 1) end
        return tree
    end
    return grow)";
// A tree of depth d has 2 to the power of d + 1, less one, objects: 1,048,575 for 19. Depth 18
// would give 524,287 and fail the check for a million in CompareCollections.
constexpr int32_t TreeDepth = 19;  // a million objects

// Callers count on this not returning: Make would otherwise go on with a null library, and Call
// with the result of a failed run. std::exit doesn't unwind the stack, so the machines and Lua
// states of the callers are not destroyed.
[[noreturn]] void Fail(const char* message) {
    std::fprintf(stderr, "%s\n", message);
    std::exit(1);
}

// Works for the assembler and the compiler alike, which need only share AddText, Finish and
// Errors.
template <class Maker>
std::shared_ptr<const OrnLibraryLoader> Make(const char* text) {
    Maker maker;
    maker.AddText(text, "scripts");
    const auto library = maker.Finish();
    // A null library means that the text was refused. The first error is shown, which relies on
    // the list not being empty in that case.
    if (!library) Fail(maker.Errors().front().c_str());
    return library;
}

// A machine with the programs of one text.
class Machine {
public:
    explicit Machine(std::shared_ptr<const OrnLibraryLoader> library) {
        if (!runner.Load(std::move(library))) Fail("the library does not load");
    }
    // Takes the method with its class, as in "Math.Sum". The number travels as a 32-bit word
    // tagged as an integer, so a negative one would keep its bits.
    uint32_t Call(const std::string& method, int32_t number) {
        if (runner.Call(method, {{static_cast<uint32_t>(number), OrnTag::Int}}) != OrnResult::Finished) Complain();
        // The runner holds the result of its latest call, so it is read before anything else is
        // called. For Tree.Grow the word is the handle of the root.
        return runner.result.Word();
    }
    // Calls a method on an object that the caller already has, so its fields last from one call to
    // the next. The containers and the game object need this.
    uint32_t Call(OrnProcess& process, const char* method, int32_t number) {
        if (runner.Call(process, method, {{static_cast<uint32_t>(number), OrnTag::Int}}) != OrnResult::Finished)
            Complain();
        return runner.result.Word();
    }
    // The reference points into this machine, so objects made with it have to go first. The
    // comparisons see to that by declaring the machine before them or by borrowing one from main.
    OrnInterpreter& Interpreter() { return runner.Machine(); }

private:
    // Shows the last line of the runner's log, and so expects a failed call to have written one.
    [[noreturn]] void Complain() const { Fail(runner.log.back().c_str()); }

    ScriptRunner runner;
};

class Lua {
public:
    // The chunk answers the function that Call calls.
    explicit Lua(const char* chunk) {
        // The chunks use setmetatable, pairs and table.concat, which come from the standard
        // libraries.
        luaL_openlibs(state);
        // Has to come before the chunk, because the one for game objects calls Thing() while it is
        // being loaded. It leaves the stack empty, which the next step depends on.
        RegisterThing();
        // Compiles the chunk and runs it. With nothing else on the stack, the function it answers
        // lands in slot 1, where Call looks for it.
        if (luaL_dostring(state, chunk) != LUA_OK) Fail(lua_tostring(state, -1));
    }
    // The destructor closes the state, so a copy would close it a second time.
    Lua(const Lua&) = delete;
    // Closing the state also runs __gc for each thing still there, which destroys its properties.
    ~Lua() { lua_close(state); }

    template <class... Arguments>
    uint32_t Call(Arguments... arguments) {
        // Cuts the stack back to the chunk's function and so drops the previous result. Until then
        // that result stays reachable, which keeps the tree alive through Collect.
        lua_settop(state, 1);
        // lua_pcall takes the function off the stack together with its arguments, so a copy is
        // called and slot 1 remains for the next time.
        lua_pushvalue(state, 1);
        (lua_pushinteger(state, arguments), ...);
        if (lua_pcall(state, sizeof...(arguments), 1, 0) != LUA_OK) Fail(lua_tostring(state, -1));
        // Keeps the low 32 bits of Lua's 64-bit integer, to match the script's word. A table, such
        // as the tree, comes out as 0, and its caller ignores it.
        return static_cast<uint32_t>(lua_tointeger(state, -1));
    }
    void Collect() { lua_gc(state, LUA_GCCOLLECT); }

private:
    // The same properties behind C functions.
    void RegisterThing() {
        // Static, like self and Functions below, so that the lambdas can use it without capturing
        // it; only a lambda without captures turns into a C function for Lua.
        static constexpr char Name[] = "thing";
        // Raises a Lua error if the first argument is not a thing, so the pointer handed to the
        // functions below is not null.
        static const auto self = [](lua_State* lua) { return static_cast<Qualities*>(luaL_checkudata(lua, 1, Name)); };
        static constexpr luaL_Reg Functions[] = {
            {"get",
             [](lua_State* lua) {
                 // Starts out as the caller's default and stays that way if InqDword finds no such
                 // property. That is how get(7, 0) answers 0 at first.
                 auto value = static_cast<uint32_t>(luaL_checkinteger(lua, 3));
                 self(lua)->InqDword(static_cast<uint32_t>(luaL_checkinteger(lua, 2)), value);
                 lua_pushinteger(lua, value);
                 return 1;
             }},
            {"set",
             [](lua_State* lua) {
                 self(lua)->SetDword(static_cast<uint32_t>(luaL_checkinteger(lua, 2)),
                                     static_cast<uint32_t>(luaL_checkinteger(lua, 3)));
                 // The number of results on the stack, not a value: set answers nothing, get one
                 // number.
                 return 0;
             }},
            {"__gc", [](lua_State* lua) { return self(lua)->~Qualities(), 0; }},
            {nullptr, nullptr}};
        luaL_newmetatable(state, Name);
        luaL_setfuncs(state, Functions, 0);
        // The metatable becomes its own __index, so that thing:get and thing:set are looked up in
        // it.
        lua_pushvalue(state, -1);
        lua_setfield(state, -2, "__index");
        // Takes the metatable off again. Left there, it would fill slot 1, and Call would try to
        // call it. The registry still keeps it under its name.
        lua_pop(state, 1);
        lua_register(state, "Thing", [](lua_State* lua) {
            // Lua owns the memory and the object is only built inside it, so __gc runs the
            // destructor and frees nothing. The metatable follows after this line, so __gc can't
            // meet an object that was not yet built.
            new (lua_newuserdatauv(lua, sizeof(Qualities), 0)) Qualities;
            luaL_setmetatable(lua, Name);
            return 1;
        });
    }

    lua_State* const state = luaL_newstate();
};

void ComparePrograms(Machine& assembled) {
    for (const Program& program : Programs) {
        // A new state for each program, so that one does not leave its garbage for the next to
        // collect. The machine of scripts is shared by them.
        Lua lua(program.lua);
        // Runs both sides once before the clock starts. The words are compared without a sign, so
        // answers that wrapped round still match bit for bit.
        if (assembled.Call(program.method, program.argument) != lua.Call(program.argument)) Fail(program.name);
        bench::Compare(
            program.name, [&] { assembled.Call(program.method, program.argument); },
            [&] { lua.Call(program.argument); });
    }
}

void CompareCollections(Machine& assembled) {
    OrnInterpreter& machine = assembled.Interpreter();
    // Holds the root by its handle for the rest of the function. Nothing here reads it, but
    // without it the collection would free the tree it is meant to walk.
    const OrnProcess tree(machine, static_cast<OrnHandle>(assembled.Call("Tree.Grow", TreeDepth)));
    Lua lua(TreeOfLua);
    lua.Call(TreeDepth);  // its result stays on the stack
    // Both trees are held throughout, so each run has to go through the million objects again,
    // with little or nothing to free after the first.
    bench::Compare(
        "a collection with a million live objects", [&] { machine.Objects().Collect(); }, [&] { lua.Collect(); });
    // Asked after the collections, when a tree that nobody held would be gone. The tree alone
    // gives 1,048,575.
    if (machine.Objects().LiveCount() < 1'000'000) Fail("the tree was not kept");
}

void CompareContainers(Machine& compiled) {
    OrnInterpreter& machine = compiled.Interpreter();
    // One object serves for all the programs here. Its constructor fills the table, the list and
    // the array with 100,000 entries each, so that work is not timed.
    const auto containers =
        OrnProcess::Create(machine, machine.Program().ClassIndexByName("Containers"), nullptr, true);
    for (const Program& program : ContainerPrograms) {
        Lua lua(program.lua);
        for (const int32_t factor : {1, 1'000}) {
            // Tables are filled in two sizes.
            const bool isFilled = &program == std::begin(ContainerPrograms);
            // The walking programs run at one size only; a factor of 1,000 would mean 20,000
            // rounds instead of 20.
            if (factor != 1 && !isFilled) continue;
            const int32_t argument = program.argument * factor;
            // Evens out the work of the two sizes: 1,000 times 1,000 entries in the small table,
            // once 1,000,000 in the large one.
            const int repeated = isFilled && factor == 1 ? 1'000 : 1;
            if (compiled.Call(*containers, program.method, argument) != lua.Call(argument)) Fail(program.name);
            const auto repeat = [repeated](auto&& work) {
                for (int i = 0; i < repeated; i++)
                    work();
            };
            // Table makes a new table in each call, so repeating it does not add to the one that
            // WalkTable goes through.
            bench::Compare(
                factor == 1 ? program.name : "filling and finding in a large table",
                [&] { repeat([&] { compiled.Call(*containers, program.method, argument); }); },
                [&] { repeat([&] { lua.Call(argument); }); });
        }
    }
}

void CompareGameObjects() {
    // Declared before the object, which uses its interpreter and so has to be destroyed first.
    Machine machine(Make<ScriptCompiler>(GameObjects));
    constexpr int32_t Class = 129, Times = 1'000'000;
    const WeenieObject thing({InstanceID{1}, Class, 0}, &machine.Interpreter());
    Lua lua(GameObjectsOfLua);
    // The property does not exist yet on either side, so both count from 0 and answer 3. This
    // works only as the first call: a second would answer 6.
    if (machine.Call(*thing.GetScriptProcess(), "Count", 3) != lua.Call(3)) Fail("game objects");
    bench::Compare(
        "reading and writing an object's property", [&] { machine.Call(*thing.GetScriptProcess(), "Count", Times); },
        [&] { lua.Call(Times); });
}

void CompareCalls() {
    Machine machine(Make<ScriptCompiler>(Asked));
    // The class number is the one that the script text gives to Weenie, and has to change with it.
    const WeenieObject thing({InstanceID{1}, 180, 0}, &machine.Interpreter());
    // Made of the two numbers in the script text: the upper half is 0x00B4, which is 180, the
    // class, and the lower half is 3, the number given to Weigh.
    constexpr ScriptCall<int32_t(int32_t, int32_t, int32_t)> weigh{0x00B40003};
    Lua lua(AskedOfLua);
    constexpr int32_t Times = 1'000'000;
    // 64 bits wide because the sum is: the numbers from 0 to 999,999 with 6 added to each come to
    // 500,005,500,000.
    int64_t ours = 0, theirs = 0;
    bench::Compare(
        "a call from the game into a script and back",
        [&] {
            // Set back in each run, so that the total at the end is that of one run, however many
            // were timed.
            ours = 0;
            for (int32_t i = 0; i < Times; i++)
                ours += weigh(thing.GetScriptProcess(), i, 2, 3).value;
        },
        [&] {
            theirs = 0;
            for (int32_t i = 0; i < Times; i++)
                theirs += lua.Call(i, 2, 3);
        });
    // Compares the totals of the last runs. That they are read here also gives the timed calls a
    // purpose.
    if (ours != theirs) Fail("calls");
}

// Needs each method of Programs in both script texts under the same name. The assembled form takes
// the place that Lua has in ComparePrograms.
void CompareCompiler(Machine& compiled, Machine& assembled) {
    for (const Program& program : Programs) {
        const std::string name = std::string("compiled, not assembled: ") + program.name;
        if (compiled.Call(program.method, program.argument) != assembled.Call(program.method, program.argument)) {
            Fail(name.c_str());
        }
        bench::Compare(
            name.c_str(), [&] { compiled.Call(program.method, program.argument); },
            [&] { assembled.Call(program.method, program.argument); });
    }
}

}  // namespace

int main() {
    // Two machines, because both texts declare classes of the same names. The comparisons of game
    // objects and of calls make their own for the same reason, as each of their texts declares
    // WeenieScript.
    Machine assembled(Make<ScriptAssembler>(Scripts)), compiled(Make<ScriptCompiler>(Sources));
    ComparePrograms(assembled);
    CompareContainers(compiled);
    CompareCompiler(compiled, assembled);
    CompareCollections(assembled);
    CompareGameObjects();
    CompareCalls();
}
