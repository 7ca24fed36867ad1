#include "client/glue/messages/GlueMessageRouter.h"

void GlueMessageRouter::Pump() {
    received.Clear();
}
