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
    static Task<(PythonInstallation, string Modules)>? finding;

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
            string modules = FindModules(installation, folder);
            TimeZoneArchive.Use(ContentFolder.PathOf("Ambrix/tzdata.zip"), Path.Combine(folder, "tzdata"));
            return (installation, modules);
        });
    }

    /// <summary>The archive of the standard library or, while a full disk does not take that, the library as it was installed.</summary>
    static string FindModules(PythonInstallation installation, string folder)
    {
        var library = new StandardLibrary(installation, folder);
        try
        {
            library.Ensure();
            return library.Archive;
        }
        catch (PythonLibraryException fault)
        {
            Debug.LogWarning(fault.Message);
            return installation.Modules;
        }
    }

    /// <exception cref="PythonLibraryException">There is no interpreter.</exception>
    public static void Init()
    {
        Prepare();
        var found = finding!;
        finding = null;
        var (installation, modules) = found.GetAwaiter().GetResult();
        NativeModules.Install(typeof(VAzaviz).Assembly, typeof(DistributionModules).Assembly);
        VAzavizEnv.Init(installation, modules, installation.CompiledModules);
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
