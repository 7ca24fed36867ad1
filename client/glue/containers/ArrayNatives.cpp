// Arrays, with what scripts can do with them.

#include "client/glue/containers/ContainerNatives.h"
#include "client/glue/containers/ScriptArray.h"

namespace {

// Copies the element to the script's variable. Without an element the variable is still claimed,
// and the result is false.
template <class Array>
bool Peek(Array& array, uint32_t index, OrnVariable<typename Array::Value> out) {
    const auto* const element = array.At(index);
    element ? out.Set(*element) : out.Claim();
    return element != nullptr;
}

// One table of functions for each kind of array. Its entries carry names only; their numbers come
// from the lists of names below.
template <class Array>
constexpr auto Functions = [] {
    using Value = typename Array::Value;
    using Out = OrnVariable<Value>;
    return std::array{
        NamedFunction{"SetSize", Native<[](Array& array, OrnCount count) { return array.SetSize(count); }>},
        NamedFunction{"Add", Native<[](Array& array, Value value) { return array.Add(value); }>},
        NamedFunction{"AddUnique", Native<[](Array& array, Value value) {
                          // Searches from the start, so the cost grows with the array. A duplicate
                          // gives false and Add is not reached.
                          return std::ranges::find(array.elements, value) == array.elements.end() && array.Add(value);
                      }>},
        NamedFunction{"At", Native<[](Array& array, OrnCount index) {
                          // A missing element reads as a default value, just like a stored one
                          // that equals it; GetAt tells the two apart.
                          const Value* const element = array.At(index);
                          return element ? *element : Value();
                      }>},
        NamedFunction{"GetAt", Native<[](Array& array, OrnCount index, Out out) { return Peek(array, index, out); }>},
        NamedFunction{"SetAt", Native<[](Array& array, OrnCount index, Value value) {
                          // Replaces only what is there; it does not make the array longer.
                          Value* const element = array.At(index);
                          if (element) *element = value;
                          return element != nullptr;
                      }>},
        NamedFunction{"Pop", Native<[](Array& array, Out out) {
                          // With 3 elements this is 2. In an empty array 0 - 1 wraps round to
                          // 0xFFFFFFFF, where Peek finds nothing, so nothing is removed. The copy
                          // has to be made before the removal.
                          const uint32_t last = array.elements.Count() - 1;
                          if (!Peek(array, last, out)) return false;
                          array.elements.RemoveAtUnordered(last);
                          return true;
                      }>},
        NamedFunction{"RemoveAt", Native<[](Array& array, OrnCount index) {
                          if (!array.At(index)) return false;
                          // The order of the remaining elements is not promised, so a script
                          // should not rely on an index it remembered from before.
                          array.elements.RemoveAtUnordered(index);
                          return true;
                      }>},
        NamedFunction{"Contains", Native<[](Array& array, Value value) {
                          return std::ranges::find(array.elements, value) != array.elements.end();
                      }>},
        NamedFunction{"Clear", Native<[](Array& array) { array.elements.Clear(); }>},
        NamedFunction{"IsEmpty", Native<[](Array& array) { return array.elements.IsEmpty(); }>},
        NamedFunction{"Count", Native<[](Array& array) { return OrnCount{array.elements.Count()}; }>},
    };
}();

constexpr const char* Numbers[] = {"SetSize", "Add",      "AddUnique", "At",    "GetAt",   "SetAt",
                                   "Pop",     "RemoveAt", "Contains",  "Clear", "IsEmpty", "Count"};
// Lacks AddUnique and Contains, which moves the later names up: At is fourth in Numbers but third
// here. Adding or moving a name therefore shifts those behind it.
constexpr const char* RNumbers[] = {"SetSize", "Add",      "At",    "GetAt",   "SetAt",
                                    "Pop",     "RemoveAt", "Clear", "IsEmpty", "Count"};

template <class Value, const auto& numbers = Numbers>
class Type {
public:
    Type(uint32_t id, const char* name) : type(id, name), natives(Methods) {}

private:
    // Made at compile time, once for each pair of element type and list of names.
    static constexpr auto Methods = NumberedMethods<Functions<ScriptArray<Value>>, numbers>();
    const GlueType<ScriptArray<Value>> type;
    const NativesOf<ScriptArray<Value>> natives;
};

// Nothing calls these objects by name; constructing them at program start does the work.
const Type<OrnWord> aArray(5, "AArray");
const Type<OrnWord64> lArray(55, "LArray");
const Type<OrnObject, RNumbers> rArray(97, "RArray");

}  // namespace
