#pragma once

// The game's own router.

#include "client/glue/messages/GlueMessageRouter.h"

class GameGlueMessageRouter final : public GlueMessageRouter {
public:
    using GlueMessageRouter::GlueMessageRouter;
};
