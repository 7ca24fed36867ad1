// All rows join their list here, also those that no window asks yet.

#include "client/glue/calls/CraftCalls.h"
#include "client/glue/calls/ItemCalls.h"
#include "client/glue/calls/OptionCalls.h"
#include "client/glue/calls/PresenceCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/ShortcutCalls.h"
#include "client/glue/calls/SkillCalls.h"
#include "client/glue/calls/SocialCalls.h"
#include "client/glue/calls/TaleCalls.h"
#include "client/glue/calls/TradeCalls.h"
