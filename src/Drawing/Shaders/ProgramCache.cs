using System.Security.Cryptography;
using System.Text;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// Linked programs as the driver stores them, kept between runs: compiling happens once a machine. A file is named by its
/// source and the driver, so that a new driver or an edited shader finds none and compiles.
/// </summary>
static class ProgramCache
{
    // A file is the hash of the rest, the driver's name for the binary form, and the binary.
    const int HashBytes = SHA256.HashSizeInBytes;
    const int HeaderBytes = HashBytes + sizeof(int);

    /// <summary>The folder with the programs of this driver; none keeps nothing.</summary>
    public static string? Folder { get; private set; }

    /// <summary>Keeps programs below a folder from now on. Those of other drivers go: they will not be wanted again.</summary>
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

    /// <summary>False when there is none, or the driver does not want it any more.</summary>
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
            Debug.LogWarning($"the stored program {path} cannot be read: {e.Message}");
            return false;
        }
        // Drivers do not check what they are given.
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
        // Written aside and moved, so that a second client or a crash never leaves half a file.
        string folder = Path.GetDirectoryName(path)!;
        string draft = Path.Combine(folder, Path.GetRandomFileName());
        try
        {
            // Scripts may have cleared the data folder.
            Directory.CreateDirectory(folder);
            File.WriteAllBytes(draft, file);
            File.Move(draft, path, overwrite: true);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // On a full disk it takes the last room.
            if (File.Exists(draft))
                File.Delete(draft);
            GiveUp(e);
        }
    }

    static void GiveUp(Exception e)
    {
        Debug.LogWarning($"compiled shaders cannot be kept in {Folder}: {e.Message}");
        Folder = null;
    }

    static string? PathOf(string key) => Folder is { } folder ? Path.Combine(folder, key) : null;
}
