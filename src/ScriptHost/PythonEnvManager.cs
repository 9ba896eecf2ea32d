using Engine;
using Interpreter.CApi;
using Interpreter.Runtime;
using Logging;
using Modules.Chrono;
using Modules.Distribution;
using ScriptHost;

namespace Ambrix;

/// <summary>
/// Starts the interpreter with everything that scripts import: the standard library, which is stored as an archive in the data
/// directory, and the modules written in C#.
/// </summary>
public static class PythonEnvManager
{
    static Task<(PythonInstallation, string Modules)>? preparation;

    /// <summary>
    /// Starts a background task that loads the interpreter's library and prepares the standard library and the time-zone rules,
    /// while the main thread continues to start the client.
    /// </summary>
    public static void Prepare()
    {
        string path = Settings.Get("python.library", "");
        string directory = Path.Combine(Application.persistentDataPath, "Ambrix");
        preparation ??= Task.Run(() =>
        {
            PythonLibrary.Load(path.Length > 0 ? path : null);
            var installation = PythonInstallation.Find();
            string modules = PrepareModules(installation, directory);
            TimeZoneArchive.Install(ContentFolder.GetPath("Ambrix/tzdata.zip"), Path.Combine(directory, "tzdata"));
            return (installation, modules);
        });
    }

    /// <summary>
    /// Returns the path of the archive with the standard library. If it cannot be created, for example because the disk is full,
    /// returns the directory in which the library is installed.
    /// </summary>
    static string PrepareModules(PythonInstallation installation, string directory)
    {
        var library = new StandardLibrary(installation, directory);
        try
        {
            library.Ensure();
            return library.Archive;
        }
        catch (PythonLibraryException exception)
        {
            Debug.LogWarning(exception.Message);
            return installation.Modules;
        }
    }

    /// <exception cref="PythonLibraryException">The interpreter was not found.</exception>
    public static void Init()
    {
        Prepare();
        var completed = preparation!;
        preparation = null;
        var (installation, modules) = completed.GetAwaiter().GetResult();
        NativeModules.Install(typeof(VAzaviz).Assembly, typeof(DistributionModules).Assembly);
        VAzavizEnv.Init(installation, modules, installation.CompiledModules);
        DistributionModules.Install(installation);
    }

    /// <summary>
    /// Releases script objects that C# no longer uses, logs printed text without a line break and runs log callbacks. Call this
    /// once per frame before any scripts are called.
    /// </summary>
    public static void Update()
    {
        VAzavizEnv.CollectUpdate();
        LogCallbacks.Deliver();
    }

    public static void Destory() => VAzavizEnv.Final();
}
