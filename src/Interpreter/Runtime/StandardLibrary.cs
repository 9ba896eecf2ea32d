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
/// <remarks>
/// The archive is not compressed, because the interpreter needs it before it can decompress anything. It contains compiled
/// modules and their source, which tracebacks show.
/// </remarks>
/// <param name="directory">The directory in which the archive is stored.</param>
public sealed class StandardLibrary(PythonInstallation installation, string directory)
{
    /// <summary>Packages that no game script needs: tests, GUI toolkits and development tools.</summary>
    static readonly string[] excludedPackages = ["test", "tests", "idlelib", "tkinter", "turtledemo", "ensurepip", "lib2to3"];

    static readonly string[] excludedDirectories = ["__pycache__", "lib-dynload", "site-packages", "dist-packages"];

    public string Archive { get; } =
        Path.Combine(directory, $"python{PythonLibrary.Version.Major}{PythonLibrary.Version.Minor}.zip");

    string ChecksumFile => Archive + ".sha256";

    /// <summary>Creates the archive if no valid archive exists.</summary>
    /// <exception cref="PythonLibraryException">The archive cannot be created.</exception>
    public void Ensure()
    {
        try
        {
            if (!IsValid())
                CreateArchive();
        }
        catch (Exception exception) when (exception is IOException or UnauthorizedAccessException)
        {
            throw new PythonLibraryException(
                $"Cannot write Python's standard library to {Archive}: {exception.Message}",
                exception
            );
        }
    }

    bool IsValid() => File.Exists(Archive) && File.Exists(ChecksumFile) && File.ReadAllText(ChecksumFile) == GetChecksum(Archive);

    /// <summary>
    /// Creates the archive under a temporary name and renames it when it is complete, so that a crash cannot leave an incomplete
    /// archive under the final name.
    /// </summary>
    void CreateArchive()
    {
        Directory.CreateDirectory(directory);
        string temporaryPath = $"{Archive}.{Environment.ProcessId}";
        try
        {
            using (ZipArchive archive = ZipFile.Open(temporaryPath, ZipArchiveMode.Create))
                AddDirectory(archive, installation.Modules, "");
            File.WriteAllText(ChecksumFile, GetChecksum(temporaryPath));
            File.Move(temporaryPath, Archive, overwrite: true);
        }
        finally
        {
            File.Delete(temporaryPath);
        }
    }

    /// <summary>Returns the SHA-256 checksum of an archive, followed by the version of the loaded interpreter.</summary>
    static unsafe string GetChecksum(string archive)
    {
        using FileStream content = File.OpenRead(archive);
        string release = Marshal.PtrToStringUTF8((nint)CPython.Py_GetVersion())!;
        return $"{Convert.ToHexStringLower(SHA256.HashData(content))} {release}\n";
    }

    static void AddDirectory(ZipArchive archive, string directory, string prefix)
    {
        foreach (string file in Directory.EnumerateFiles(directory, "*.py"))
        {
            string name = Path.GetFileNameWithoutExtension(file);
            byte[] text = File.ReadAllBytes(file);
            DateTime lastWriteTime = File.GetLastWriteTime(file);
            AddEntry(archive, $"{prefix}{name}.py", text, lastWriteTime);
            if (FindCompiled(directory, name, text, lastWriteTime) is { } compiled)
                AddEntry(archive, $"{prefix}{name}.pyc", compiled, lastWriteTime);
        }
        foreach (string subdirectory in Directory.EnumerateDirectories(directory))
        {
            string name = Path.GetFileName(subdirectory);
            if (
                !excludedPackages.Contains(name)
                && !excludedDirectories.Contains(name)
                && !name.StartsWith("config-", StringComparison.Ordinal)
            )
                AddDirectory(archive, subdirectory, $"{prefix}{name}/");
        }
    }

    static void AddEntry(ZipArchive archive, string name, byte[] content, DateTime lastWriteTime)
    {
        ZipArchiveEntry entry = archive.CreateEntry(name, CompressionLevel.NoCompression);
        entry.LastWriteTime = lastWriteTime;
        using Stream stream = entry.Open();
        stream.Write(content);
    }

    /// <summary>
    /// Returns the compiled module, or null if it does not exist or was created from another version of the source file.
    /// </summary>
    static byte[]? FindCompiled(string directory, string name, byte[] source, DateTime lastWriteTime)
    {
        Version version = PythonLibrary.Version;
        string path = Path.Combine(directory, "__pycache__", $"{name}.cpython-{version.Major}{version.Minor}.pyc");
        if (!File.Exists(path))
            return null;
        // The header contains four numbers: the format, a flag, and the time and size of the source file.
        byte[] compiled = File.ReadAllBytes(path);
        uint timestamp = (uint)new DateTimeOffset(lastWriteTime).ToUnixTimeSeconds();
        bool isCurrent =
            compiled.Length > 16
            && BinaryPrimitives.ReadUInt32LittleEndian(compiled.AsSpan(4)) == 0
            && BinaryPrimitives.ReadUInt32LittleEndian(compiled.AsSpan(8)) == timestamp
            && BinaryPrimitives.ReadUInt32LittleEndian(compiled.AsSpan(12)) == source.Length;
        return isCurrent ? compiled : null;
    }
}
