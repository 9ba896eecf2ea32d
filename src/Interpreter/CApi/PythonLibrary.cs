using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text.RegularExpressions;

// All parameters are integers, pointers or structs with a single pointer, so the C API needs no marshalling.
[assembly: DisableRuntimeMarshalling]

namespace Interpreter.CApi;

/// <summary>
/// The shared library of the Python interpreter. It is loaded once before the first C API call and cannot be unloaded. Supports
/// CPython 3.7 to 3.13 with the global interpreter lock.
/// </summary>
public static partial class PythonLibrary
{
    public static readonly Version MinVersion = new(3, 7);

    /// <summary>
    /// The newest supported version. Before you increase it, check the memory layouts that <see cref="ObjectMemory"/> and
    /// <see cref="Binding.PyDocumentation"/> use.
    /// </summary>
    public static readonly Version MaxVersion = new(3, 13);

    static nint handle;

    /// <summary>Gets the path of the loaded library.</summary>
    public static string Path { get; private set; } = "";

    /// <summary>Gets the major and minor version of the loaded interpreter.</summary>
    public static Version Version { get; private set; } = new(0, 0);

    public static bool IsLoaded => handle != 0;

    /// <summary>
    /// Loads the library at a path, or the newest supported library that is installed if the path is null. Only one library can
    /// be loaded per process.
    /// </summary>
    /// <exception cref="PythonLibraryException">No library was found, or it is not supported.</exception>
    public static void Load(string? path = null)
    {
        if (IsLoaded)
        {
            if (path is not null && path != Path)
                throw new PythonLibraryException($"Cannot load {path}: the interpreter {Path} is already loaded.");
            return;
        }
        path ??= FindInstalled().FirstOrDefault();
        if (path is null)
            throw new PythonLibraryException(
                $"No shared library of Python {MinVersion} to {MaxVersion} was found. Install the package libpython3 of your distribution."
            );
        nint library = Open(path);
        Version version = ReadVersion(path, library);
        if (version < MinVersion || version > MaxVersion)
            throw new PythonLibraryException(
                $"{path} is Python {version}, but only versions {MinVersion} to {MaxVersion} are supported."
            );
        // Only free-threaded builds have this export. Their objects have a different header.
        if (NativeLibrary.TryGetExport(library, "_Py_MergeZeroLocalRefcount", out _))
            throw new PythonLibraryException($"{path} is a free-threaded build of Python, which is not supported.");
        (handle, Path, Version) = (library, path, version);
        NativeLibrary.SetDllImportResolver(typeof(PythonLibrary).Assembly, Resolve);
    }

    /// <summary>Returns the supported Python libraries that are installed, the newest first.</summary>
    public static IEnumerable<string> FindInstalled() =>
        FindIn(
            "/usr/lib64",
            "/usr/lib",
            $"/usr/lib/{(RuntimeInformation.ProcessArchitecture == Architecture.Arm64 ? "aarch64" : "x86_64")}-linux-gnu",
            "/usr/local/lib"
        );

    /// <summary>Returns the supported Python libraries in the given directories, the newest first.</summary>
    public static IEnumerable<string> FindIn(params IEnumerable<string> directories) =>
        directories
            .Where(Directory.Exists)
            .SelectMany(directory => Directory.EnumerateFiles(directory, "libpython3.*"))
            .Select(file => (File: file, Match: LibraryName().Match(System.IO.Path.GetFileName(file))))
            .Where(candidate => candidate.Match.Success)
            .Select(candidate => (candidate.File, Minor: int.Parse(candidate.Match.Groups[1].ValueSpan)))
            .Where(candidate => candidate.Minor >= MinVersion.Minor && candidate.Minor <= MaxVersion.Minor)
            .OrderByDescending(candidate => candidate.Minor)
            .Select(candidate => candidate.File);

    /// <summary>Returns the address of an exported function, or 0 if this Python version does not have it.</summary>
    internal static nint FindExport(string name) => NativeLibrary.TryGetExport(handle, name, out nint address) ? address : 0;

    /// <summary>
    /// Returns the address of an exported variable, such as <c>PyExc_TypeError</c>, or of an exported object, such as
    /// <c>PyLong_Type</c>.
    /// </summary>
    internal static nint GetData(string name) => NativeLibrary.GetExport(handle, name);

    [GeneratedRegex(@"^libpython3\.(\d+)m?\.so\.1\.0$")]
    private static partial Regex LibraryName();

    static unsafe nint Open(string path)
    {
        // Extension modules look up the interpreter's symbols in the global scope of the process.
        const int ResolveNow = 2,
            GlobalSymbols = 0x100;
        fixed (byte* name = System.Text.Encoding.UTF8.GetBytes(path + '\0'))
            dlopen(name, ResolveNow | GlobalSymbols);
        try
        {
            return NativeLibrary.Load(path);
        }
        catch (Exception e) when (e is DllNotFoundException or BadImageFormatException)
        {
            // The message starts with general advice; only its last line contains the reason.
            string reason = e.Message.Trim().Split('\n')[^1].Replace(path + ": ", "");
            throw new PythonLibraryException($"The interpreter library {path} cannot be loaded: {reason}.", e);
        }
    }

    static unsafe Version ReadVersion(string path, nint library)
    {
        if (!NativeLibrary.TryGetExport(library, "Py_GetVersion", out nint address))
            throw new PythonLibraryException($"{path} is not a Python interpreter.");
        string text = Marshal.PtrToStringUTF8((nint)((delegate* unmanaged[Cdecl]<byte*>)address)())!;
        string[] parts = text.Split(' ')[0].Split('.');
        return new(int.Parse(parts[0]), int.Parse(parts[1]));
    }

    static nint Resolve(string name, Assembly assembly, DllImportSearchPath? search) => name == CPython.Library ? handle : 0;

    [DllImport("libc")]
    static extern unsafe nint dlopen(byte* name, int flags);
}

/// <summary>The exception that is thrown when no interpreter library can be used. The message is shown to the player.</summary>
public sealed class PythonLibraryException(string message, Exception? inner = null) : Exception(message, inner);
