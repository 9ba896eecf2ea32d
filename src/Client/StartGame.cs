using System.Text;
using Ambrix;
using Ambrix.AssetBundles;
using Engine;
using Engine.Platform;
using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;
using QSDK;
using ScriptApi;
using VoskEngine;

namespace Client;

/// <summary>
/// Starts the scripts at the beginning of the first frame, updates the services of the scripts in each frame, and shuts them
/// down when the program ends. This class defines the order of these steps.
/// </summary>
[UpdateOrder(UpdateOrderAttribute.First)]
sealed partial class StartGame : Component
{
    const string BootScript = "StartGame.py";

    /// <summary>The name of the module that lets scripts import other scripts from the content.</summary>
    const string ImportsModule = "imports";

    static StartGame? instance;

    /// <summary>Whether the boot script has run. Only then, there is something to shut down.</summary>
    bool isInit;

    public override void OnCreate()
    {
        // Scripts may load the first scene again.
        if (instance is not null)
        {
            Destroy(sceneObject);
            return;
        }
        instance = this;
        Application.runInBackground = true;
        DontDestroyOnLoad(this);
        GameSDK.Instance.Initialize(null);
    }

    public override void Start()
    {
        byte[] program;
        string file;
        try
        {
            (program, file) = ReadBootScript(Options.Current.Boot);
            XLog.Info("The script host starts.");
            PythonEnvManager.Init();
            VAzavizBinder.Bind();
            QuitSignals.ProtectFromScripts();
            VAzaviz.CreateModule(ImportsModule, Encoding.UTF8.GetString(ReadContent(ImportsModule + ".py"))).Dispose();
            if (Options.Current.Boot is not null)
                SetScriptPath(file);
        }
        catch (Exception exception)
        {
            if (exception is not (PythonLibraryException or StartException))
            {
                XLog.Error($"{exception}");
                exception = new StartException($"The scripts cannot start: {exception.GetBaseException().Message}");
            }
            FatalErrors.Report(exception);
            Application.Quit(1);
            return;
        }
        // Errors in the boot script do not end the client.
        XLog.Info($"Running the boot script {file}.");
        VAzaviz.PyRunFile(program, file);
        PythonEnvManager.Update();
        XLog.Info("The boot script has completed.");
        isInit = true;
    }

    public override void Update()
    {
        PythonEnvManager.Update();
        LogicConfig.OnUpdate();
        AnimLoadingManager.OnUpdate();
        AssetSystem.UpdatePoll();
        EffectObjectManager.Update();
    }

    public override void OnApplicationPause(bool paused) => LogicConfig.OnPause(paused);

    public override void OnApplicationQuit()
    {
        if (!isInit)
            return;
        LogicConfig.OnDestroy();
        AnimLoadingManager.OnDestroy();
        PythonEnvManager.Destory();
        AssetSystem.ForceUnloadAllAssets();
        AssetSystem.Dispose();
        isInit = false;
    }

    /// <summary>
    /// Lets a script import modules from its own folder and read the path in <c>__file__</c>, as when Python runs the script.
    /// </summary>
    static void SetScriptPath(string file)
    {
        VAzaviz.PyInsertPath(Path.GetDirectoryName(file)!);
        using var main = PyObject.Import("__main__");
        main.Set("__file__", file);
    }

    /// <param name="boot">The path of a script to run instead of the packaged one, or null.</param>
    static (byte[] Program, string File) ReadBootScript(string? boot)
    {
        if (boot is null)
            return (ReadContent(BootScript), "content/" + BootScript);
        try
        {
            return (File.ReadAllBytes(boot), Path.GetFullPath(boot));
        }
        catch (Exception exception) when (exception is IOException or UnauthorizedAccessException)
        {
            throw new StartException($"The boot script cannot be read: {exception.Message}");
        }
    }

    static byte[] ReadContent(string script) =>
        Resources.Load<TextAsset>(script)?.bytes
        ?? throw new StartException($"The content does not contain the script {script}.");
}
