using System.Runtime.CompilerServices;

namespace Modules.Tests.NavMesh;

/// <summary>Provides the paths of the obstacle courses.</summary>
static class Course
{
    public static readonly string Folder = Find();

    public static string PathOf(string file) => Path.Combine(Folder, file);

    static string Find([CallerFilePath] string here = "") => Path.Combine(Path.GetDirectoryName(here)!, "Courses");
}
