using System.Text;
using Engine;

namespace TamberEngine.Native;

/// <summary>
/// Opens files for the packed stores and streams, and writes whole ones for scripts. A relative path names a file of the
/// application's package, which is the streaming-assets folder.
/// </summary>
[ScriptApi]
public static class FileStreamNI
{
    static FileStreamNI() =>
        Debug.Log($"[TamberEngine][FSNI]: DoInit, internalPath: {Application.streamingAssetsPath}/, externalPath: ");

    /// <summary>What secured files are enciphered with. Those written under another value cannot be read.</summary>
    [NoVAzaviz]
    public static int? Seed { get; set; } = Settings.Get<int?>("files.seed", null);

    [NoVAzaviz]
    public static string FullPath(string path) => Path.GetFullPath(path, Application.streamingAssetsPath);

    /// <summary>Opens a file; null when that fails.</summary>
    [NoVAzaviz]
    public static NativeFile? Open(string path, Mode mode)
    {
        Mode kind = mode & ~Mode.Security;
        var access = kind switch
        {
            Mode.Read => FileAccess.Read,
            // The head of a secured file is read before anything is appended.
            Mode.Append or Mode.Overlap => FileAccess.ReadWrite,
            Mode.Write => FileAccess.Write,
            _ => throw new ArgumentOutOfRangeException(nameof(mode), mode, null),
        };
        var creation = kind switch
        {
            Mode.Read => FileMode.Open,
            Mode.Write => FileMode.Create,
            _ => FileMode.OpenOrCreate,
        };
        try
        {
            var handle = File.OpenHandle(FullPath(path), creation, access, FileShare.ReadWrite | FileShare.Delete);
            try
            {
                var file = new NativeFile(handle, (mode & Mode.Security) == 0 ? null : SecuredBytes.Of(handle, Seed));
                if (kind == Mode.Append)
                    file.Position = file.Length;
                return file;
            }
            catch
            {
                handle.Dispose();
                throw;
            }
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            return null;
        }
    }

    /// <summary>Makes the data the whole content of a file, enciphered if it is to be a secured one.</summary>
    public static void WriteDataToFile(string fileName, byte[] data, bool security)
    {
        using var file = Open(fileName, security ? Mode.Write | Mode.Security : Mode.Write);
        if (file is null)
            Debug.LogError($"-----> [FSNI] write[safe]: {fileName} failed!");
        else
            file.Write(data);
    }

    public static void WriteDataToFile(string fileName, string text, bool security) =>
        WriteDataToFile(fileName, Encoding.UTF8.GetBytes(text), security);
}
