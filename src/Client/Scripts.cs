/*
 * Runs the interpreter from the boot script to the end of the client. Start reads the script,
 * brings the interpreter up, registers Update for the frames and then runs the script to its end.
 * Text that scripts print goes through the shared printed object, which hands it to HookWriteFunc
 * for both logs. Stop can be called even if Start failed early.
 */
using Ambrix;
using Engine;
using Engine.Platform;
using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;
using Logging;
using Modules.Chrono;
using Modules.Distribution;

namespace Client;

/// <summary>The interpreter's part in the client: it starts with the boot script and stops when the client quits.</summary>
static class Scripts
{
    const string BootScript = "StartGame.py";

    static readonly PrintedText printed = new(HookWriteFunc);

    /// <param name="boot">A script to run instead of the packaged one.</param>
    public static void Start(string? boot)
    {
        // Read first, so that a missing or unreadable script ends the start before the interpreter
        // is loaded.
        var (program, file) = ReadBootScript(boot);
        try
        {
            StartInterpreter();
        }
        catch (PythonLibraryException fault)
        {
            throw new StartException(fault.Message);
        }
        // Reached only if the interpreter has started, so Update is not registered after a failed
        // start.
        Frame.InputEvents.Add(Update, order: int.MinValue);
        XLog.Info($"The boot script {file} begins.");
        VAzaviz.PyRunSimpleString(program, file);
        // Without this, output still held back would follow the closing line below, with the next
        // Update.
        printed.Flush();
        XLog.Info("The boot script has ended.");
    }

    /// <summary>Stops the interpreter, if it runs.</summary>
    public static void Stop()
    {
        if (PythonLibrary.IsLoaded)
            VAzaviz.Shutdown();
    }

    static (string Program, string File) ReadBootScript(string? boot)
    {
        if (boot is null)
        {
            string program =
                Resources.LoadText(BootScript)
                ?? throw new StartException($"The boot script {BootScript} is missing in the content.");
            return (program, ContentFolder.PathOf(BootScript));
        }
        try
        {
            // A relative path such as "a.py" is read from the current directory and reported as a
            // full path.
            return (File.ReadAllText(boot), Path.GetFullPath(boot));
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            throw new StartException($"The boot script cannot be read: {fault.Message}");
        }
    }

    /// <summary>
    /// The order matters: the library is loaded before Initialize, which also needs the archive
    /// that Ensure provides.
    /// </summary>
    static void StartInterpreter()
    {
        PythonLibrary.Load(Settings.Get<string?>("python.library", null));
        var installation = PythonInstallation.Find();
        var library = new StandardLibrary(installation, Path.Combine(Application.persistentDataPath, "Ambrix"));
        library.Ensure();
        NativeModules.Install(typeof(VAzaviz).Assembly, typeof(DistributionModules).Assembly);
        VAzaviz.Initialize(installation, library.Archive, installation.CompiledModules);
        VAzaviz.HookWrite(printed.Write);
        DistributionModules.Install(installation);
        TimeZoneArchive.Use(
            ContentFolder.PathOf("Ambrix/tzdata.zip"),
            Path.Combine(Application.persistentDataPath, "Ambrix", "tzdata")
        );
    }

    /// <summary>What waits for the main thread, before anything else of the frame.</summary>
    static void Update()
    {
        InterpreterRun.ReleaseDropped();
        LogCallbacks.Deliver();
        printed.Flush();
    }

    static void HookWriteFunc(string text)
    {
        Debug.Log(text);
        XLog.Info(text);
    }
}
