/*
 * Settles which concrete classes stand behind the client's main objects. Each maker builds one
 * from the arguments it gets and hands it over in a unique_ptr, often under a base type, so that
 * callers need not know the class. The factory itself lies in one static pointer that Create
 * fills. The start-up steps of ClientApplication use Get() without a check for null, so Create has
 * to come before them.
 */
#include "client/app/ClassFactory.h"

#include "client/app/GameClientApplication.h"
#include "client/data/ClientDatabase.h"
#include "client/events/GameEventRegistry.h"
#include "client/gameui/GameScreenManager.h"
#include "client/glue/messages/GameGlueMessageRouter.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/scene/picture/WorldScene.h"

void ClassFactory::Create() {
    // The new factory is made before the old one goes.
    current = std::make_unique<ClassFactory>();
}

std::unique_ptr<ClientApplication> ClassFactory::CreateApplication() {
    return std::make_unique<GameClientApplication>();
}

std::unique_ptr<ClientDatabase> ClassFactory::CreateDatabase() {
    return std::make_unique<ClientDatabase>();
}

std::unique_ptr<GameEventRegistry> ClassFactory::CreateEventRegistry() {
    return std::make_unique<GameEventRegistry>();
}

std::unique_ptr<GlueMessageRouter> ClassFactory::CreateGlueMessageRouter(ReceiverData& messages) {
    return std::make_unique<GameGlueMessageRouter>(messages);
}

std::unique_ptr<UIScreenManager> ClassFactory::CreateScreenManager(WorldView& worldView, const UIStage& stage,
                                                                   IProgram& program, DataDownload& download) {
    return std::make_unique<GameScreenManager>(worldView, stage, program, download);
}

std::unique_ptr<SceneBase> ClassFactory::CreateWorldScene(RenderFrame& picture) {
    return std::make_unique<WorldScene>(picture);
}

std::unique_ptr<LandscapeGrid> ClassFactory::CreateLandscape() {
    return std::make_unique<LandscapeDrawObject>();
}

std::unique_ptr<SceneObjects> ClassFactory::CreateObjectMaintainer(CameraTargetSink* followed) {
    return std::make_unique<ObjectMaintainer>(followed);
}
