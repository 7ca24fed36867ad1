// Scripts beside the same programs in Lua 5.4. Both are compiled before the clock starts, and have to agree.

#include <cstdio>
#include <cstdlib>
#include <lua5.4/lua.hpp>

#include "bench/Bench.h"
#include "tools/scriptmaker/ScriptAssembler.h"
#include "tools/scriptmaker/ScriptRunner.h"

namespace {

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

struct Program {
    const char* name;
    const char* method;  // of a number, answers one
    int32_t argument;
    const char* lua;  // a chunk that answers the same function
};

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

constexpr const char* TreeOfLua = R"(
    local function grow(depth)
        local tree = {left = false, right = false}
        if depth > 0 then tree.left, tree.right = grow(depth - 1), grow(depth - 1) end
        return tree
    end
    return grow)";
constexpr int32_t TreeDepth = 19;  // a million objects

[[noreturn]] void Fail(const char* message) {
    std::fprintf(stderr, "%s\n", message);
    std::exit(1);
}

std::shared_ptr<const OrnLibraryLoader> Assemble() {
    ScriptAssembler assembler;
    assembler.AddText(Scripts, "scripts");
    const auto library = assembler.Finish();
    if (!library) Fail(assembler.Errors().front().c_str());
    return library;
}

ScriptRunner& Runner() {
    static const std::unique_ptr<ScriptRunner> runner = [] {
        auto fresh = std::make_unique<ScriptRunner>();
        if (!fresh->Load(Assemble())) Fail("the library does not load");
        return fresh;
    }();
    return *runner;
}

uint32_t RunScript(const char* method, int32_t number) {
    if (Runner().Call(method, {{static_cast<uint32_t>(number), OrnTag::Int}}) != OrnResult::Finished) {
        Fail(Runner().log.back().c_str());
    }
    return Runner().result.Word();
}

class Lua {
public:
    // The chunk answers the function that Call calls.
    explicit Lua(const char* chunk) {
        luaL_openlibs(state);
        if (luaL_dostring(state, chunk) != LUA_OK) Fail(lua_tostring(state, -1));
    }
    Lua(const Lua&) = delete;
    ~Lua() { lua_close(state); }

    uint32_t Call(int32_t argument) {
        lua_settop(state, 1);
        lua_pushvalue(state, 1);
        lua_pushinteger(state, argument);
        if (lua_pcall(state, 1, 1, 0) != LUA_OK) Fail(lua_tostring(state, -1));
        return static_cast<uint32_t>(lua_tointeger(state, -1));
    }
    void Collect() { lua_gc(state, LUA_GCCOLLECT); }

private:
    lua_State* const state = luaL_newstate();
};

void ComparePrograms() {
    for (const Program& program : Programs) {
        Lua lua(program.lua);
        if (RunScript(program.method, program.argument) != lua.Call(program.argument)) Fail(program.name);
        bench::Compare(
            program.name, [&] { RunScript(program.method, program.argument); }, [&] { lua.Call(program.argument); });
    }
}

void CompareCollections() {
    OrnInterpreter& machine = Runner().Machine();
    const OrnProcess tree(machine, static_cast<OrnHandle>(RunScript("Tree.Grow", TreeDepth)));
    Lua lua(TreeOfLua);
    lua.Call(TreeDepth);  // its result stays on the stack
    bench::Compare(
        "a collection with a million live objects", [&] { machine.Objects().Collect(); }, [&] { lua.Collect(); });
    if (machine.Objects().LiveCount() < 1'000'000) Fail("the tree was not kept");
}

}  // namespace

int main() {
    ComparePrograms();
    CompareCollections();
}
