using System.Runtime.CompilerServices;

namespace Assets.Tests;

/// <summary>Keeps the tests out of the data of whoever runs them.</summary>
static class DataFolder
{
    [ModuleInitializer]
    internal static void Redirect()
    {
        string folder = Directory.CreateTempSubdirectory("assets-test-data-").FullName;
        Environment.SetEnvironmentVariable("XDG_DATA_HOME", folder);
        AppDomain.CurrentDomain.ProcessExit += (_, _) => Directory.Delete(folder, recursive: true);
    }
}
