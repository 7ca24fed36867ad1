/*
 * Each pump empties the list of received messages and does nothing else with them.
 */
#include "client/glue/GlueMessageRouter.h"

void GlueMessageRouter::Pump() {
    received.Clear();
}
