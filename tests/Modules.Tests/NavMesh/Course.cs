using System.Runtime.CompilerServices;

namespace Modules.Tests.NavMesh;

/// <summary>Provides the paths of the files that describe the obstacle courses.</summary>
static class Course
{
    public static readonly string DirectoryPath = FindDirectory();

    public static string GetPath(string file) => Path.Combine(DirectoryPath, file);

    static string FindDirectory([CallerFilePath] string sourceFile = "") =>
        Path.Combine(Path.GetDirectoryName(sourceFile)!, "Courses");
}
