#pragma once

// The members of one enumeration: values and their names, which are found without regard to case.
//
// A mapper may be based on another, whose members it inherits and may hide. The base is there from PostLoad until the
// mapper is out of use. The chain of bases has an end: a mapper that would meet itself on it is not loaded.

#include <map>

#include "client/data/DataObject.h"
#include "core/List.h"

class EnumMapper : public DataObject {
public:
    static constexpr uint32_t Type = data_type::EnumMapper;

    struct NoCaseLess {
        bool operator()(const PString& a, const PString& b) const { return a.CompareCase(b, false) < 0; }
    };

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    bool PostLoad() override;
    void OnUnused() override;
    void Reset() override;

    DataID GetBaseID() const { return baseMapperID; }
    void SetBaseID(DataID id) { baseMapperID = id; }

    // False, and nothing is changed, when the chain knows the name or the value.
    bool AddValue(const PString& name, uint32_t value);
    bool ValueToName(uint32_t value, PString& name) const;
    bool NameToValue(const PString& name, uint32_t& value) const;
    // 0, which may be a value as well, for an unknown name.
    uint32_t FindValue(const PString& name) const;

    // All members: this mapper's by value, then its base's. A hidden one comes again.
    template <class Visitor>
    void ForEach(Visitor&& visit) const {
        for (const EnumMapper* mapper = this; mapper; mapper = mapper->base.Get()) {
            for (const auto& [value, name] : mapper->valueToName)
                visit(value, name);
        }
    }
    uint32_t CountInChain() const;

private:
    DataID baseMapperID = 0;
    RefHandle<EnumMapper> base;
    std::map<uint32_t, PString> valueToName;
    std::map<PString, uint32_t, NoCaseLess> nameToValue;  // of names that differ in case alone, the largest value
};
