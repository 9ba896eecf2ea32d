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
    const int HashBytes = SHA256.HashSizeInBytes;
    const int HeaderBytes = HashBytes + sizeof(int);

    /// <summary>Gets the directory with the programs of the current driver, or null if programs are not stored.</summary>
    public static string? Folder { get; private set; }

    /// <summary>Sets the cache directory and deletes the programs of other drivers.</summary>
    public static void Use(string? folder)
    {
        ProgramTrials.End();
        if (folder is null)
        {
            Folder = null;
            return;
        }
        string driver = Key(Device.Driver.ToString())[..16];
        Folder = Path.Combine(folder, driver);
        try
        {
            Directory.CreateDirectory(Folder);
            foreach (string other in Directory.GetDirectories(folder))
                if (Path.GetFileName(other) != driver)
                    Directory.Delete(other, recursive: true);
            ProgramTrials.Begin(folder, Folder);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            GiveUp(e);
        }
    }

    public static string Key(params ReadOnlySpan<string> sources)
    {
        using var hash = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        foreach (string part in sources)
        {
            hash.AppendData(Encoding.UTF8.GetBytes(part));
            hash.AppendData([0]);
        }
        return Convert.ToHexStringLower(hash.GetHashAndReset());
    }

    /// <summary>Loads a program from the cache. Returns false if there is no valid file or the driver rejects it.</summary>
    public static unsafe bool Load(uint program, string key)
    {
        if (PathOf(key) is not { } path || !File.Exists(path))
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
        if (
            file.Length <= HeaderBytes
            || !SHA256.HashData(file.AsSpan(HashBytes)).AsSpan().SequenceEqual(file.AsSpan(0, HashBytes))
        )
            return false;
        ProgramTrials.Note(key);
        fixed (byte* data = file)
            Device.Gl.ProgramBinary(program, *(GLEnum*)(data + HashBytes), data + HeaderBytes, (uint)(file.Length - HeaderBytes));
        return Device.Gl.GetProgram(program, ProgramPropertyARB.LinkStatus) != 0;
    }

    public static unsafe void Store(uint program, string key)
    {
        if (PathOf(key) is not { } path)
            return;
        int length = Device.Gl.GetProgram(program, (ProgramPropertyARB)GLEnum.ProgramBinaryLength);
        if (length == 0)
            return;
        var file = new byte[HeaderBytes + length];
        fixed (byte* data = file)
            Device.Gl.GetProgramBinary(program, (uint)length, out _, out *(GLEnum*)(data + HashBytes), data + HeaderBytes);
        SHA256.HashData(file.AsSpan(HashBytes), file);
        // Write to a temporary file and rename it, so that other client processes never see an incomplete file.
        string folder = Path.GetDirectoryName(path)!;
        string draft = Path.Combine(folder, Path.GetRandomFileName());
        try
        {
            // A script may have deleted the directory.
            Directory.CreateDirectory(folder);
            File.WriteAllBytes(draft, file);
            File.Move(draft, path, overwrite: true);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // If the disk is full, the incomplete file would occupy the remaining space.
            if (File.Exists(draft))
                File.Delete(draft);
            GiveUp(e);
        }
    }

    static void GiveUp(Exception e)
    {
        Debug.LogWarning($"Cannot store compiled shaders in {Folder}: {e.Message}");
        Folder = null;
    }

    static string? PathOf(string key) => Folder is { } folder ? Path.Combine(folder, key) : null;
}
