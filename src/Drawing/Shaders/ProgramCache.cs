using System.Security.Cryptography;
using System.Text;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// A cache of linked programs on disk, so that shaders are only compiled at the first start. The file name is a hash of the
/// source, and each driver has its own directory, so a changed shader or driver causes a new compilation.
/// </summary>
static class ProgramCache
{
    // A file contains the SHA-256 hash of the remaining content, the driver's identifier of the binary format, and the binary.
    const int HashSize = SHA256.HashSizeInBytes;
    const int HeaderSize = HashSize + sizeof(int);

    /// <summary>Gets the directory with the programs of the current driver, or null if programs are not stored.</summary>
    public static string? CacheDirectory { get; private set; }

    /// <summary>Sets the cache directory and deletes the programs of other drivers.</summary>
    public static void SetDirectory(string? directory)
    {
        ProgramLoadLog.Stop();
        if (directory is null)
        {
            CacheDirectory = null;
            return;
        }
        string driver = CreateKey(Device.Driver.ToString())[..16];
        CacheDirectory = Path.Combine(directory, driver);
        try
        {
            Directory.CreateDirectory(CacheDirectory);
            foreach (string other in Directory.GetDirectories(directory))
                if (Path.GetFileName(other) != driver)
                    Directory.Delete(other, recursive: true);
            ProgramLoadLog.Start(directory, CacheDirectory);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Disable(e);
        }
    }

    public static string CreateKey(params ReadOnlySpan<string> sources)
    {
        using var hash = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        foreach (string source in sources)
        {
            hash.AppendData(Encoding.UTF8.GetBytes(source));
            hash.AppendData([0]);
        }
        return Convert.ToHexStringLower(hash.GetHashAndReset());
    }

    /// <summary>Loads a program from the cache. Returns false if there is no valid file or the driver rejects it.</summary>
    public static unsafe bool Load(uint program, string key)
    {
        if (GetPath(key) is not { } path || !File.Exists(path))
            return false;
        byte[] file;
        try
        {
            file = File.ReadAllBytes(path);
        }
        catch (IOException e)
        {
            Debug.LogWarning($"Cannot read the cached shader program {path}: {e.Message}");
            return false;
        }
        // Drivers do not validate the binary, so check the hash.
        if (file.Length <= HeaderSize || !SHA256.HashData(file.AsSpan(HashSize)).AsSpan().SequenceEqual(file.AsSpan(0, HashSize)))
            return false;
        ProgramLoadLog.RecordLoad(key);
        fixed (byte* data = file)
            Device.Gl.ProgramBinary(program, *(GLEnum*)(data + HashSize), data + HeaderSize, (uint)(file.Length - HeaderSize));
        return Device.Gl.GetProgram(program, ProgramPropertyARB.LinkStatus) != 0;
    }

    public static unsafe void Store(uint program, string key)
    {
        if (GetPath(key) is not { } path)
            return;
        int length = Device.Gl.GetProgram(program, (ProgramPropertyARB)GLEnum.ProgramBinaryLength);
        if (length == 0)
            return;
        var file = new byte[HeaderSize + length];
        fixed (byte* data = file)
            Device.Gl.GetProgramBinary(program, (uint)length, out _, out *(GLEnum*)(data + HashSize), data + HeaderSize);
        SHA256.HashData(file.AsSpan(HashSize), file);
        // Write to a temporary file and rename it, so that other client processes never see an incomplete file.
        string directory = Path.GetDirectoryName(path)!;
        string temporaryPath = Path.Combine(directory, Path.GetRandomFileName());
        try
        {
            // A script may have deleted the directory.
            Directory.CreateDirectory(directory);
            File.WriteAllBytes(temporaryPath, file);
            File.Move(temporaryPath, path, overwrite: true);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // If the disk is full, the incomplete file would occupy the remaining space.
            if (File.Exists(temporaryPath))
                File.Delete(temporaryPath);
            Disable(e);
        }
    }

    static void Disable(Exception e)
    {
        Debug.LogWarning($"Cannot store compiled shaders in {CacheDirectory}: {e.Message}");
        CacheDirectory = null;
    }

    static string? GetPath(string key) => CacheDirectory is { } directory ? Path.Combine(directory, key) : null;
}
