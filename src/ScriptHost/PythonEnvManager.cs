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
    static Task<(PythonInstallation, StandardLibrary)>? finding;

    /// <summary>
    /// Has another thread find the interpreter, its standard library and the time-zone rules, while this one gets on with the program's start.
    /// </summary>
    public static void Prepare()
    {
        string path = Settings.Get("python.library", "");
        string folder = Path.Combine(Application.persistentDataPath, "Ambrix");
        finding ??= Task.Run(() =>
        {
            PythonLibrary.Load(path.Length > 0 ? path : null);
            var installation = PythonInstallation.Find();
            var library = new StandardLibrary(installation, folder);
            library.Ensure();
            TimeZoneArchive.Use(ContentFolder.PathOf("Ambrix/tzdata.zip"), Path.Combine(folder, "tzdata"));
            return (installation, library);
        });
    }

    /// <exception cref="PythonLibraryException">There is no interpreter, or its standard library is damaged for good.</exception>
    public static void Init()
    {
        Prepare();
        var found = finding!;
        finding = null;
        var (installation, library) = found.GetAwaiter().GetResult();
        NativeModules.Install(typeof(VAzaviz).Assembly, typeof(DistributionModules).Assembly);
        VAzavizEnv.Init(installation, library.Archive, installation.CompiledModules);
        DistributionModules.Install(installation);
    }

    /// <summary>What waits for the main thread and the scripts, once a frame and before anything that calls them.</summary>
    public static void Update()
    {
        VAzavizEnv.CollectUpdate();
        LogCallbacks.Deliver();
    }

    public static void Destory() => VAzavizEnv.Final();
}
