#pragma once

// The names of the categories of data. Its record holds no more than its id; the names come from another object that
// copies itself into it.

#include "client/data/DataObject.h"
#include "client/data/PackableNameTable.h"

class DBCategories : public DataObject {
public:
    static constexpr uint32_t Type = data_type::DBCategories;

    uint32_t GetType() const override { return Type; }
    bool CopyTo(DataObject& target) const override;
    void Reset() override { names.Clear(); }
    void ReportDependencies(DependencyObserver& observer) const override;

    PackableNameTable& Names() { return names; }

private:
    PackableNameTable names{32};
};
