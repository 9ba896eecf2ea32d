using Ambrix;
using Ambrix.AssetBundles;
using Engine;
using Engine.Platform;
using Engine.Rendering;
using NimbraRenderer;
using UNBridgeLib;
using VoskEngine;

namespace Client;

/// <summary>Initializes and shuts down all systems of the client.</summary>
static class Game
{
    /// <summary>Initializes all systems in the order of their dependencies and loads the first scene.</summary>
    public static Window Initialize(Options options)
    {
        MainThread.Claim();
        // Load the assemblies of all projects on another thread while the log is being opened.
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
        Device.CompilesInBackground = !options.Offscreen;

        if (SceneManager.LoadScene("Start") is null)
            throw new StartException("The content does not contain the scene \"Start\".");
        return window;
    }

    /// <summary>
    /// Shuts down the systems that remain after the last frame. This also works if <see cref="Initialize"/> or a frame was
    /// interrupted by an exception.
    /// </summary>
    public static void ShutDown()
    {
        PythonEnvManager.Destory();
        DesktopUtils.Save();
        Device.End();
        LogManager.ReportPendingErrors();
        XLog.Shutdown();
    }

    /// <summary>Selects the rendering quality for this computer. Scripts can change it later.</summary>
    static void ChooseQuality(GraphicsDriver driver)
    {
        var (quality, path) = driver.IsSoftware
            ? (RenderPathQuality.Low, "pipeline/NBRPRenderPipelineAsset_Low.json")
            : (RenderPathQuality.High, "pipeline/Pipeline.json");
        var pipeline =
            Resources.Load<NimbraRenderPipelineAsset>(path)
            ?? throw new StartException($"The content does not contain the render settings {path}.");
        QualitySettingManager.Update(quality, pipeline);
    }

    /// <summary>
    /// Opens the bundle with the client's own content, which is needed before scripts can open a store of other bundles. It
    /// remains open until the program ends.
    /// </summary>
    static void OpenContent()
    {
        string path = AssetSystem.GetLocation("builtin", isBuildin: true);
        if (!File.Exists(path) || AssetBundle.LoadFromFile(path) is null)
            throw new StartException($"The client's content is missing or damaged: {path}");
        Resources.DisableContentFolder();
    }
}
