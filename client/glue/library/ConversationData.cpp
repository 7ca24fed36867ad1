/*
 * Ties the conversation type to its maker, and copies one conversation into another.
 */
#include "client/glue/library/ConversationData.h"

static const DataClass conversationData(ConversationData::Type, NewDataObject<ConversationData>);

bool ConversationData::CopyTo(DataObject& target) const {
    // The cast is unchecked: the target must be a ConversationData.
    static_cast<ConversationData&>(target).nodes = nodes;
    return true;
}
