using System.ComponentModel;
using System.Diagnostics;
using System.Runtime.InteropServices;

namespace Engine.Platform;

/// <summary>
/// Starts other programs by name. They are searched in PATH only. By default, .NET prefers a program in the current directory,
/// which could have been put there by an attacker.
/// </summary>
public static partial class Programs
{
    /// <summary>The directories in PATH that do not depend on the current directory.</summary>
    static IEnumerable<string> Directories =>
        (Environment.GetEnvironmentVariable("PATH") ?? "").Split(Path.PathSeparator).Where(Path.IsPathFullyQualified);

    /// <summary>
    /// Removes relative directories from PATH for the whole process, because libraries and scripts start programs by their
    /// names, too. Must be called before any of them runs.
    /// </summary>
    public static void RemoveRelativeDirectories()
    {
        // With an empty PATH, programs would be taken from the current directory.
        string path = string.Join(Path.PathSeparator, Directories.DefaultIfEmpty("/usr/bin"));
        // .NET may have a copy of the environment, which it passes to new processes, so change both.
        Environment.SetEnvironmentVariable("PATH", path);
        _ = setenv("PATH", path, 1);
    }

    /// <summary>Starts the program with the given name or full path.</summary>
    /// <exception cref="Win32Exception">The program does not exist or cannot be started.</exception>
    public static Process Start(ProcessStartInfo startInfo)
    {
        startInfo.FileName = Find(startInfo.FileName) ?? throw new Win32Exception($"PATH has no program {startInfo.FileName}.");
#pragma warning disable RS0030 // The only allowed place.
        return Process.Start(startInfo)!;
#pragma warning restore RS0030
    }

    static string? Find(string program) =>
        Directories.Select(directory => Path.Combine(directory, program)).FirstOrDefault(File.Exists);

    [LibraryImport("libc", StringMarshalling = StringMarshalling.Utf8)]
    private static partial int setenv(string name, string value, int overwrite);
}
