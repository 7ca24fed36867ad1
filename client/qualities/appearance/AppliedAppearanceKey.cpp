/*
 * Reads an appearance key and its amount from a parsed text node: FromText hands each subnode to
 * the reader for its keyword, which writes straight into the member and reports errors at that
 * subnode.
 */
#include "client/qualities/appearance/AppliedAppearanceKey.h"

#include "client/data/EnumNames.h"
#include "core/document/PFileNode.h"

static bool ReadKey(const PFileNode& node, uint32_t& key) {
    PFileNode* const only = node.GetSingleChild();
    if (!only) {
        node.ReportError("AppearanceKey expects one value, an appearance key");
        return false;
    }
    const PString name = only->GetString();
    const bool isKnown = EnumNameToValue(AppliedAppearanceKey::Names, name, key);
    if (!isKnown) node.ReportError("AppearanceKey '%s' does not map to a valid appearance key!", name);
    return isKnown;
}

static bool ReadFloat(const PFileNode& node, float& value) {
    PFileNode* const only = node.GetSingleChild();
    const bool isNumber = only && only->GetFloat(value);
    if (!isNumber) node.ReportError("Value expects one parameter: a float");
    return isNumber;
}

bool AppliedAppearanceKey::FromText(const PFileNode& node) {
    if (node.ChildCount() != 2) {
        node.ReportError("AppliedAppearanceKey requires two subnodes: AppearanceKey and Value ");
        return false;
    }
    // Each reader is called on the right of &=, so the second still runs after the first has
    // failed and both errors are told. After a false, one of the members may already have its new
    // value.
    bool isGood = true;
    for (const RefHandle<PFileNode>& child : node.Children()) {
        if (child->ValueIs("AppearanceKey")) {
            isGood &= ReadKey(*child, key);
        } else if (child->ValueIs("Value")) {
            isGood &= ReadFloat(*child, value);
        } else {
            // An unknown keyword only warns; the result stays as it was.
            child->ReportWarning("Unknown keyword: %s", child->GetString());
        }
    }
    return isGood;
}
