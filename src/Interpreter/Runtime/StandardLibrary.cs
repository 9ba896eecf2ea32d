using System.Buffers.Binary;
using System.IO.Compression;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using Interpreter.CApi;

namespace Interpreter.Runtime;

/// <summary>
/// Provides the Python standard library as a single archive, such as "python311.zip", from which scripts import. The archive is
/// created from the installed library at the first start and checked at each later start. A missing, damaged or outdated archive
/// is created again.
/// </summary>
/// <remarks> The archive is not compressed, because the interpreter needs it before it can decompress anything. It contains
/// compiled modules and their source, which tracebacks show. </remarks>
/// <param name="folder">The directory in which the archive is stored.</param>
public sealed class StandardLibrary(PythonInstallation installation, string folder)
{
    /// <summary>Packages that no game script needs: tests, GUI toolkits and development tools.</summary>
    static readonly string[] leftOut = ["test", "tests", "idlelib", "tkinter", "turtledemo", "ensurepip", "lib2to3"];

    static readonly string[] notModules = ["__pycache__", "lib-dynload", "site-packages", "dist-packages"];

    public string Archive { get; } =
        Path.Combine(folder, $"python{PythonLibrary.Version.Major}{PythonLibrary.Version.Minor}.zip");

    string SealFile => Archive + ".sha256";

    /// <summary>Creates the archive if there is no valid one.</summary>
    /// <exception cref="PythonLibraryException">The archive cannot be created.</exception>
    public void Ensure()
    {
        try
        {
            if (!IsIntact())
                Make();
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            throw new PythonLibraryException($"Cannot write Python's standard library to {Archive}: {fault.Message}", fault);
        }
    }

    bool IsIntact() => File.Exists(Archive) && File.Exists(SealFile) && File.ReadAllText(SealFile) == Seal(Archive);

    /// <summary>
    /// Creates the archive under a temporary name and renames it when it is complete, so that a crash leaves no partial file.
    /// </summary>
    void Make()
    {
        Directory.CreateDirectory(folder);
        string unfinished = $"{Archive}.{Environment.ProcessId}";
        try
        {
            using (ZipArchive archive = ZipFile.Open(unfinished, ZipArchiveMode.Create))
                Add(archive, installation.Modules, "");
            File.WriteAllText(SealFile, Seal(unfinished));
            File.Move(unfinished, Archive, overwrite: true);
        }
        finally
        {
            File.Delete(unfinished);
        }
    }

    /// <summary>Returns the checksum of an archive and the version of the interpreter to which it belongs.</summary>
    static unsafe string Seal(string archive)
    {
        using FileStream content = File.OpenRead(archive);
        string release = Marshal.PtrToStringUTF8((nint)CPython.Py_GetVersion())!;
        return $"{Convert.ToHexStringLower(SHA256.HashData(content))} {release}\n";
    }

    static void Add(ZipArchive archive, string folder, string prefix)
    {
        foreach (string file in Directory.EnumerateFiles(folder, "*.py"))
        {
            string name = Path.GetFileNameWithoutExtension(file);
            byte[] text = File.ReadAllBytes(file);
            DateTime changed = File.GetLastWriteTime(file);
            Write(archive, $"{prefix}{name}.py", text, changed);
            if (FindCompiled(folder, name, text, changed) is { } compiled)
                Write(archive, $"{prefix}{name}.pyc", compiled, changed);
        }
        foreach (string inner in Directory.EnumerateDirectories(folder))
        {
            string name = Path.GetFileName(inner);
            if (!leftOut.Contains(name) && !notModules.Contains(name) && !name.StartsWith("config-", StringComparison.Ordinal))
                Add(archive, inner, $"{prefix}{name}/");
        }
    }

    static void Write(ZipArchive archive, string name, byte[] content, DateTime changed)
    {
        ZipArchiveEntry entry = archive.CreateEntry(name, CompressionLevel.NoCompression);
        entry.LastWriteTime = changed;
        using Stream stream = entry.Open();
        stream.Write(content);
    }

    /// <summary>Returns the compiled module if it was created from exactly this source file.</summary>
    static byte[]? FindCompiled(string folder, string name, byte[] text, DateTime changed)
    {
        Version version = PythonLibrary.Version;
        string path = Path.Combine(folder, "__pycache__", $"{name}.cpython-{version.Major}{version.Minor}.pyc");
        if (!File.Exists(path))
            return null;
        // The header contains four numbers: the format, a flag, and the time and size of the source file.
        byte[] compiled = File.ReadAllBytes(path);
        uint time = (uint)new DateTimeOffset(changed).ToUnixTimeSeconds();
        bool belongs =
            compiled.Length > 16
            && BinaryPrimitives.ReadUInt32LittleEndian(compiled.AsSpan(4)) == 0
            && BinaryPrimitives.ReadUInt32LittleEndian(compiled.AsSpan(8)) == time
            && BinaryPrimitives.ReadUInt32LittleEndian(compiled.AsSpan(12)) == text.Length;
        return belongs ? compiled : null;
    }
}
