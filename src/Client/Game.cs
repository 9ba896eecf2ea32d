using Ambrix;
using Ambrix.AssetBundles;
using Engine;
using Engine.Platform;
using Engine.Rendering;
using NimbraRenderer;
using UNBridgeLib;
using VoskEngine;

namespace Client;

/// <summary>Puts the client together.</summary>
static class Game
{
    /// <summary>Builds everything, each thing after those that it needs, and loads the first scene.</summary>
    public static Window Build(Options options)
    {
        MainThread.Claim();
        // The parts of the program are opened beside the log.
        _ = Task.Run(static () => Features.Assemblies);
        LogManager.Start();
        OpenContent();
        Settings.Load();
        PythonEnvManager.Prepare();
        DesktopUtils.Prepare(options.Link);

        var window = new Window(
            Application.productName,
            Settings.Get("window.width", 1280),
            Settings.Get("window.height", 720),
            options.Offscreen
        );
        Screen.Attach(window);
        QualitySettings.vSyncCount = options.Offscreen ? 0 : 1;
        Device.Start(window, Path.Combine(Application.persistentDataPath, "shaders"));
        ChooseQuality(window.Driver);
        NimbraRenderPipelineGlobalSettings.UpdateGraphicsSettings(new());
        Frame.Rendering.Add(CameraRendering.RenderFrame);
        Frame.Present.Add(Device.Present);
        Device.DrawsNewThingsLater = !options.Offscreen;

        if (SceneManager.LoadScene("Start") is null)
            throw new StartException("The first scene is missing in the content.");
        return window;
    }

    /// <summary>Ends what outlives the last frame, also when <see cref="Build"/> or a frame came to a halt on the way.</summary>
    public static void End()
    {
        PythonEnvManager.Destory();
        DesktopUtils.Save();
        Device.End();
        LogManager.ReportRest();
        XLog.Shutdown();
    }

    /// <summary>The quality that fits the machine, until a script chooses another one.</summary>
    static void ChooseQuality(GraphicsDriver driver)
    {
        var (quality, path) = driver.IsSoftware
            ? (RenderPathQuality.Low, "pipeline/NBRPRenderPipelineAsset_Low.json")
            : (RenderPathQuality.High, "pipeline/Pipeline.json");
        var pipeline =
            Resources.Load<NimbraRenderPipelineAsset>(path)
            ?? throw new StartException("The settings of the rendering are missing in the content.");
        QualitySettingManager.Update(quality, pipeline);
    }

    /// <summary>Opens the bundle of what the client needs before scripts can open a store, for as long as it runs.</summary>
    static void OpenContent()
    {
        string path = AssetSystem.GetLocation("builtin", isBuildin: true);
        if (!File.Exists(path) || AssetBundle.LoadFromFile(path) is null)
            throw new StartException($"The client's content is missing or damaged: {path}");
        Resources.LeaveContentFolder();
    }
}
