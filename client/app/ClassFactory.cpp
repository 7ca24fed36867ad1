#include "client/app/ClassFactory.h"

#include "client/app/GameClientApplication.h"
#include "client/data/ClientDatabase.h"
#include "client/gameui/GameScreenManager.h"
#include "client/glue/GameGlueMessageRouter.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/scene/WorldScene.h"
#include "client/script/GameEventRegistry.h"

void ClassFactory::Create() {
    current = std::make_unique<ClassFactory>();
}

std::unique_ptr<ClientApplication> ClassFactory::MakeApplication() {
    return std::make_unique<GameClientApplication>();
}

std::unique_ptr<ClientDatabase> ClassFactory::MakeDatabase() {
    return std::make_unique<ClientDatabase>();
}

std::unique_ptr<GameEventRegistry> ClassFactory::MakeEventRegistry() {
    return std::make_unique<GameEventRegistry>();
}

std::unique_ptr<GlueMessageRouter> ClassFactory::MakeGlueMessageRouter(ReceiverData& messages) {
    return std::make_unique<GameGlueMessageRouter>(messages);
}

std::unique_ptr<UIScreenManager> ClassFactory::MakeScreenManager(WorldView& worldView) {
    return std::make_unique<GameScreenManager>(worldView);
}

std::unique_ptr<WorldScene> ClassFactory::MakeWorldScene() {
    return std::make_unique<WorldScene>();
}

std::unique_ptr<SceneObjects> ClassFactory::MakeObjectMaintainer() {
    return std::make_unique<ObjectMaintainer>();
}
