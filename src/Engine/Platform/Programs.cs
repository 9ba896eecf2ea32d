using System.ComponentModel;
using System.Diagnostics;

namespace Engine.Platform;

/// <summary>
/// Starts other programs by their names. .NET by itself prefers one that lies in the current folder, where anybody may have put it.
/// </summary>
public static class Programs
{
    /// <summary>Starts what the name stands for, or a program that is named by its full path.</summary>
    /// <exception cref="Win32Exception">There is none, or it does not start.</exception>
    public static Process Start(ProcessStartInfo start)
    {
        start.FileName = Find(start.FileName) ?? throw new Win32Exception($"PATH has no program {start.FileName}.");
#pragma warning disable RS0030 // The only allowed place.
        return Process.Start(start)!;
#pragma warning restore RS0030
    }

    /// <summary>Folders in PATH that depend on the current one do not count.</summary>
    static string? Find(string program) =>
        (Environment.GetEnvironmentVariable("PATH") ?? "")
            .Split(Path.PathSeparator)
            .Where(Path.IsPathFullyQualified)
            .Select(folder => Path.Combine(folder, program))
            .FirstOrDefault(File.Exists);
}
