using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text.RegularExpressions;

// The C API takes and returns plain integers, pointers and single-pointer structs, so no call needs a marshalling stub.
[assembly: DisableRuntimeMarshalling]

namespace Interpreter.CApi;

/// <summary>
/// The shared library that holds the interpreter. It is chosen once, before the first call of the C API, and stays for
/// the life of the process, since the interpreter cannot be unloaded. CPython 3.7 to 3.13 with its global lock.
/// </summary>
public static partial class PythonLibrary
{
    public static readonly Version Oldest = new(3, 7);

    /// <summary>Before a newer one is let in, <see cref="InPlace"/> must know how it lays out its objects.</summary>
    public static readonly Version Newest = new(3, 13);

    static nint handle;

    /// <summary>The file that was loaded, as it was named to <see cref="Load"/> or found.</summary>
    public static string Path { get; private set; } = "";

    /// <summary>Major and minor version of the loaded interpreter.</summary>
    public static Version Version { get; private set; } = new(0, 0);

    public static bool IsLoaded => handle != 0;

    /// <summary>
    /// Loads the named library, or without a name the newest fitting one of the distribution. Loading again is allowed only
    /// for the same file.
    /// </summary>
    /// <exception cref="PythonLibraryException">None was found, or it is no interpreter that this program can use.</exception>
    public static void Load(string? path = null)
    {
        if (IsLoaded)
        {
            if (path is not null && path != Path)
                throw new PythonLibraryException($"The interpreter {Path} is loaded already; {path} cannot replace it.");
            return;
        }
        path ??= FindInstalled().FirstOrDefault();
        if (path is null)
            throw new PythonLibraryException(
                $"No shared library of Python {Oldest} to {Newest} was found. Install the distribution's libpython3."
            );
        nint library = Open(path);
        Version version = ReadVersion(path, library);
        if (version < Oldest || version > Newest)
            throw new PythonLibraryException($"{path} is Python {version}; {Oldest} to {Newest} can be used.");
        // Only builds without the global lock have this export. Their objects start with another header.
        if (NativeLibrary.TryGetExport(library, "_Py_MergeZeroLocalRefcount", out _))
            throw new PythonLibraryException($"{path} is a free-threaded build of Python, which cannot be used.");
        (handle, Path, Version) = (library, path, version);
        NativeLibrary.SetDllImportResolver(typeof(PythonLibrary).Assembly, Resolve);
    }

    /// <summary>The distribution's interpreter libraries that this program can use, the newest first.</summary>
    public static IEnumerable<string> FindInstalled() =>
        FindIn(
            "/usr/lib64",
            "/usr/lib",
            $"/usr/lib/{(RuntimeInformation.ProcessArchitecture == Architecture.Arm64 ? "aarch64" : "x86_64")}-linux-gnu",
            "/usr/local/lib"
        );

    /// <summary>The interpreter libraries in these folders that this program can use, the newest first.</summary>
    public static IEnumerable<string> FindIn(params IEnumerable<string> folders) =>
        folders
            .Where(Directory.Exists)
            .SelectMany(folder => Directory.EnumerateFiles(folder, "libpython3.*"))
            .Select(file => (File: file, Match: LibraryName().Match(System.IO.Path.GetFileName(file))))
            .Where(found => found.Match.Success)
            .Select(found => (found.File, Minor: int.Parse(found.Match.Groups[1].ValueSpan)))
            .Where(found => found.Minor >= Oldest.Minor && found.Minor <= Newest.Minor)
            .OrderByDescending(found => found.Minor)
            .Select(found => found.File);

    /// <summary>An export that some versions lack; 0 when this one does.</summary>
    internal static nint Export(string name) => NativeLibrary.TryGetExport(handle, name, out nint address) ? address : 0;

    /// <summary>
    /// The object behind a data export such as <c>PyExc_TypeError</c> or, as its own address, <c>PyLong_Type</c>.
    /// </summary>
    internal static nint Data(string name) => NativeLibrary.GetExport(handle, name);

    [GeneratedRegex(@"^libpython3\.(\d+)m?\.so\.1\.0$")]
    private static partial Regex LibraryName();

    static unsafe nint Open(string path)
    {
        // Compiled script modules look for the interpreter's symbols in the whole process, so they must be global.
        const int Now = 2,
            Global = 0x100;
        fixed (byte* name = System.Text.Encoding.UTF8.GetBytes(path + '\0'))
            dlopen(name, Now | Global);
        try
        {
            return NativeLibrary.Load(path);
        }
        catch (Exception e) when (e is DllNotFoundException or BadImageFormatException)
        {
            // Advice for developers comes first; the last line is the loader's reason.
            string reason = e.Message.Trim().Split('\n')[^1].Replace(path + ": ", "");
            throw new PythonLibraryException($"The interpreter library {path} cannot be loaded: {reason}.", e);
        }
    }

    static unsafe Version ReadVersion(string path, nint library)
    {
        if (!NativeLibrary.TryGetExport(library, "Py_GetVersion", out nint address))
            throw new PythonLibraryException($"{path} is no Python interpreter.");
        string text = Marshal.PtrToStringUTF8((nint)((delegate* unmanaged[Cdecl]<byte*>)address)())!;
        string[] parts = text.Split(' ')[0].Split('.');
        return new(int.Parse(parts[0]), int.Parse(parts[1]));
    }

    static nint Resolve(string name, Assembly assembly, DllImportSearchPath? search) => name == CPython.Library ? handle : 0;

    [DllImport("libc")]
    static extern unsafe nint dlopen(byte* name, int flags);
}

/// <summary>No interpreter library can be used. The message is a full sentence for the person at the screen.</summary>
public sealed class PythonLibraryException(string message, Exception? inner = null) : Exception(message, inner);
