using System.Runtime.InteropServices;
using Microsoft.Win32.SafeHandles;

namespace Logging;

/// <summary>
/// Opens files with O_APPEND, so that several loggers or client processes can write to one file without overwriting each other.
/// The append mode of .NET does not use this flag.
/// </summary>
static partial class LogFile
{
    const int WriteOnly = 1;
    const int Create = 0x40;
    const int Truncate = 0x200;
    const int Append = 0x400;
    const int CloseOnExec = 0x80000;
    const int DefaultPermissions = 0x1B6;

    public static SafeFileHandle Open(string path, bool truncate)
    {
        if (Path.GetDirectoryName(Path.GetFullPath(path)) is { } directory)
            Directory.CreateDirectory(directory);
        int flags = WriteOnly | Create | Append | CloseOnExec | (truncate ? Truncate : 0);
        int descriptor = Open(path, flags, DefaultPermissions);
        if (descriptor < 0)
            throw new IOException($"cannot open \"{path}\": {Marshal.GetLastPInvokeErrorMessage()}");
        return new SafeFileHandle(descriptor, ownsHandle: true);
    }

    /// <summary>Returns a path with a suffix before its extension: "logs/a.txt" and ".1" give "logs/a.1.txt".</summary>
    public static string WithSuffix(string path, string suffix)
    {
        string extension = Path.GetExtension(path);
        if (extension.Length == Path.GetFileName(path).Length)
            extension = "";
        return path[..^extension.Length] + suffix + extension;
    }

    [LibraryImport("libc", EntryPoint = "open", SetLastError = true, StringMarshalling = StringMarshalling.Utf8)]
    private static partial int Open(string path, int flags, int mode);
}
