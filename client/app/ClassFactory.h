#pragma once

// The one place where the client chooses the classes of its main objects. Whoever needs one asks the global factory,
// and owns what it gets. Without a factory there is nothing to get.

#include <memory>

#include "client/scene/world/WorldMakers.h"

class ClientApplication;
class ClientDatabase;
class DataDownload;
class GameEventRegistry;
class GlueMessageRouter;
class IProgram;
class ReceiverData;
class UIScreenManager;
class WorldView;
struct UIStage;

class ClassFactory : public WorldMakers {
public:
    // Null outside of the program's life.
    static ClassFactory* Get() { return current.get(); }
    // Replaces an earlier factory.
    static void Create();
    static void Destroy() { current.reset(); }

    virtual std::unique_ptr<ClientApplication> CreateApplication();
    virtual std::unique_ptr<ClientDatabase> CreateDatabase();
    virtual std::unique_ptr<GameEventRegistry> CreateEventRegistry();
    virtual std::unique_ptr<GlueMessageRouter> CreateGlueMessageRouter(ReceiverData& messages);
    virtual std::unique_ptr<UIScreenManager> CreateScreenManager(WorldView& worldView, const UIStage& stage,
                                                                 IProgram& program, DataDownload& download);
    std::unique_ptr<SceneBase> CreateWorldScene(RenderFrame& picture) override;
    std::unique_ptr<LandscapeGrid> CreateLandscape() override;
    std::unique_ptr<SceneObjects> CreateObjectMaintainer(CameraTargetSink* followed) override;

private:
    static inline std::unique_ptr<ClassFactory> current;
};
