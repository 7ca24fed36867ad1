#pragma once

// The game's own router.

#include "client/glue/GlueMessageRouter.h"

class GameGlueMessageRouter final : public GlueMessageRouter {
public:
    using GlueMessageRouter::GlueMessageRouter;
};
