using Engine;
using Interpreter.CApi;
using Interpreter.Runtime;
using Logging;
using Modules.Chrono;
using Modules.Distribution;
using ScriptHost;

namespace Ambrix;

/// <summary>
/// Brings the interpreter up with everything that scripts import: the standard library as one archive in the data folder, and
/// the modules that are written in C#.
/// </summary>
public static class PythonEnvManager
{
    /// <exception cref="PythonLibraryException">There is no interpreter, or its standard library is damaged for good.</exception>
    public static void Init()
    {
        PythonLibrary.Load(Settings.Get<string?>("python.library", null));
        var installation = PythonInstallation.Find();
        var library = new StandardLibrary(installation, Path.Combine(Application.persistentDataPath, "Ambrix"));
        library.Ensure();
        NativeModules.Install(typeof(VAzaviz).Assembly, typeof(DistributionModules).Assembly);
        VAzavizEnv.Init(installation, library.Archive, installation.CompiledModules);
        DistributionModules.Install(installation);
        TimeZoneArchive.Use(
            ContentFolder.PathOf("Ambrix/tzdata.zip"),
            Path.Combine(Application.persistentDataPath, "Ambrix", "tzdata")
        );
    }

    /// <summary>What waits for the main thread and the scripts, once a frame and before anything that calls them.</summary>
    public static void Update()
    {
        VAzavizEnv.CollectUpdate();
        LogCallbacks.Deliver();
    }

    public static void Destory() => VAzavizEnv.Final();
}
