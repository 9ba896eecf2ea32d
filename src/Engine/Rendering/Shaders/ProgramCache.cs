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
    /// <summary>The folder; none keeps nothing.</summary>
    public static string? Folder { get; set; }

    public static string Key(ReadOnlySpan<string> sources)
    {
        using var hash = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        foreach (
            string part in (ReadOnlySpan<string>)[DeviceLimits.Vendor, DeviceLimits.Renderer, DeviceLimits.Version, .. sources]
        )
        {
            hash.AppendData(Encoding.UTF8.GetBytes(part));
            hash.AppendData([0]);
        }
        return Convert.ToHexStringLower(hash.GetHashAndReset());
    }

    /// <summary>False when there is none, or the driver does not want it any more.</summary>
    public static unsafe bool Load(uint program, string key)
    {
        if (Folder is null || !File.Exists(PathOf(key)))
            return false;
        try
        {
            byte[] file = File.ReadAllBytes(PathOf(key));
            if (file.Length <= 4)
                return false;
            fixed (byte* data = file)
                Device.Gl.ProgramBinary(program, *(GLEnum*)data, data + 4, (uint)file.Length - 4);
            return Device.Gl.GetProgram(program, ProgramPropertyARB.LinkStatus) != 0;
        }
        catch (IOException e)
        {
            Debug.LogWarning($"the stored program {PathOf(key)} cannot be read: {e.Message}");
            return false;
        }
    }

    public static unsafe void Store(uint program, string key)
    {
        if (Folder is null)
            return;
        int length = Device.Gl.GetProgram(program, (ProgramPropertyARB)GLEnum.ProgramBinaryLength);
        if (length == 0)
            return;
        var file = new byte[length + 4];
        fixed (byte* data = file)
        {
            Device.Gl.GetProgramBinary(program, (uint)length, out uint written, out GLEnum format, data + 4);
            *(GLEnum*)data = format;
            length = (int)written;
        }
        try
        {
            // Written aside and moved, so that a second client or a crash never leaves half a file.
            Directory.CreateDirectory(Folder);
            string draft = Path.Combine(Folder, Path.GetRandomFileName());
            File.WriteAllBytes(draft, file.AsSpan(0, length + 4));
            File.Move(draft, PathOf(key), overwrite: true);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Debug.LogWarning($"compiled shaders cannot be kept in {Folder}: {e.Message}");
            Folder = null;
        }
    }

    static string PathOf(string key) => Path.Combine(Folder!, key);
}
