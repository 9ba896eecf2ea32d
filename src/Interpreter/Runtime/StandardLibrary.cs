using System.Buffers.Binary;
using System.IO.Compression;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using Interpreter.CApi;

namespace Interpreter.Runtime;

/// <summary>
/// The standard library as one archive, "python311.zip" for Python 3.11, which scripts import from. It is made from the
/// interpreter's own library at the first start and verified at every other; a missing, damaged or outdated one is made
/// again.
/// </summary>
/// <remarks>
/// Nothing in it is compressed, since the interpreter needs it before it can unpack anything. The compiled form of a module
/// stands beside its text, which tracebacks show.
/// </remarks>
/// <param name="folder">Where the archive is kept between runs.</param>
public sealed class StandardLibrary(PythonInstallation installation, string folder)
{
    /// <summary>Tests, windows and developers' tools, which no game script has a use for.</summary>
    static readonly string[] leftOut = ["test", "tests", "idlelib", "tkinter", "turtledemo", "ensurepip", "lib2to3"];

    static readonly string[] notModules = ["__pycache__", "lib-dynload", "site-packages", "dist-packages"];

    public string Archive { get; } =
        Path.Combine(folder, $"python{PythonLibrary.Version.Major}{PythonLibrary.Version.Minor}.zip");

    string SealFile => Archive + ".sha256";

    /// <summary>Returns with an intact archive in place.</summary>
    /// <exception cref="PythonLibraryException">There is none and none can be made.</exception>
    public void Ensure()
    {
        try
        {
            if (!IsIntact())
                Make();
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            throw new PythonLibraryException($"Python's standard library cannot be brought to {Archive}: {fault.Message}", fault);
        }
    }

    bool IsIntact() => File.Exists(Archive) && File.Exists(SealFile) && File.ReadAllText(SealFile) == Seal(Archive);

    /// <summary>Both files take their places only when they are complete, so a crash on the way leaves nothing half made.</summary>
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

    /// <summary>What tells an archive that is whole and belongs to the loaded interpreter from any other.</summary>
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

    /// <summary>The module's compiled form, if it was made from exactly this text.</summary>
    static byte[]? FindCompiled(string folder, string name, byte[] text, DateTime changed)
    {
        Version version = PythonLibrary.Version;
        string path = Path.Combine(folder, "__pycache__", $"{name}.cpython-{version.Major}{version.Minor}.pyc");
        if (!File.Exists(path))
            return null;
        // Four numbers stand in front: the format, a flag, and the time and size of the text.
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
