using System.Text;
using Ambrix.AssetBundles;
using Engine;

namespace TamberEngine.Native;

/// <summary>
/// Opens files for the packed stores and streams, and writes complete files for scripts. Relative paths refer to the
/// application's package, which is the streaming-assets folder.
/// </summary>
[ScriptApi]
public static class FileStreamNI
{
    static FileStreamNI() =>
        Debug.Log($"[TamberEngine][FSNI]: DoInit, internalPath: {Application.streamingAssetsPath}/, externalPath: ");

    /// <summary>
    /// Gets or sets the seed for the encryption of secured files. Files that were written with another seed cannot be read.
    /// </summary>
    [NoVAzaviz]
    public static int? Seed
    {
        get => field ?? Settings.Get<int?>("files.seed", null);
        set;
    }

    [NoVAzaviz]
    public static string GetFullPath(string path) => NativeFile.GetFullPath(path);

    /// <summary>Opens a file. Returns null if this fails.</summary>
    [NoVAzaviz]
    public static NativeFile? Open(string path, Mode mode) => NativeFile.Open(path, mode);

    /// <summary>
    /// Writes a file and replaces an existing one. The content is encrypted if <paramref name="security"/> is true. If writing
    /// fails, an existing file is not changed.
    /// </summary>
    public static void WriteDataToFile(string fileName, byte[] data, bool security)
    {
        bool isOpen = false;
        try
        {
            AtomicFile.Replace(
                GetFullPath(fileName),
                temporaryPath =>
                {
                    using NativeFile file =
                        Open(temporaryPath, security ? Mode.Write | Mode.Security : Mode.Write)
                        ?? throw new IOException(temporaryPath);
                    isOpen = true;
                    file.Write(data);
                    file.Flush();
                }
            );
        }
        catch (IOException) when (!isOpen)
        {
            Debug.LogError($"-----> [FSNI] write[safe]: {fileName} failed!");
        }
    }

    public static void WriteDataToFile(string fileName, string text, bool security) =>
        WriteDataToFile(fileName, Encoding.UTF8.GetBytes(text), security);
}
