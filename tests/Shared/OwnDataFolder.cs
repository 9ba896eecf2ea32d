using System.Runtime.CompilerServices;

/// <summary>Gives each test process a data folder of its own, so that no test reads or changes what a player keeps.</summary>
static class OwnDataFolder
{
    [ModuleInitializer]
    internal static void Make()
    {
        string folder = Directory.CreateTempSubdirectory("client-tests-").FullName;
        Environment.SetEnvironmentVariable("XDG_DATA_HOME", folder);
        AppDomain.CurrentDomain.ProcessExit += (_, _) => Directory.Delete(folder, recursive: true);
    }
}
