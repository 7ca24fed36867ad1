/*
 * Fills a table of names from another object of the same class, and reports the object behind the
 * enumeration of data categories as what it depends on.
 */
#include "client/data/DBCategories.h"

#include "client/data/FetchData.h"
#include "core/ids/Enumerations.h"
#include "core/ids/Maps.h"

static const DataClass categories(DBCategories::Type, NewDataObject<DBCategories>);

bool DBCategories::CopyTo(DataObject& target) const {
    // The cast is not checked: the target must be a DBCategories.
    static_cast<DBCategories&>(target).names.CopyFrom(names);
    return true;
}

void DBCategories::ReportDependencies(DependencyObserver& observer) const {
    observer.AddDependency(GetID(), MapDataID(enumeration::DataCategories, id_map::Enumerations));
}
