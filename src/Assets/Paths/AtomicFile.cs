using System.Text;
using Engine;

namespace Ambrix.AssetBundles;

/// <summary>
/// Writes files atomically. A file always has its complete old or its complete new content, even if the process is killed.
/// Except for copies, this is also true after a power failure.
/// </summary>
public static class AtomicFile
{
    /// <summary>
    /// Copies a file and replaces an existing one. Processes that have the existing file open can continue to read its old
    /// content.
    /// </summary>
    public static void Copy(string sourcePath, string path) =>
        Replace(path, temporaryPath => File.Copy(sourcePath, temporaryPath, overwrite: true));

    /// <summary>Writes a text as UTF-8 without a byte order mark.</summary>
    /// <param name="isPrivate">Whether only the current user can read the file, and its folder if that is created.</param>
    public static void Write(string path, string text, bool isPrivate = false) =>
        Write(path, Encoding.UTF8.GetBytes(text), isPrivate);

    /// <inheritdoc cref="Write(string, string, bool)"/>
    public static void Write(string path, byte[] content, bool isPrivate = false)
    {
        string directory = Path.GetDirectoryName(Path.GetFullPath(path))!;
        if (!Directory.Exists(directory))
            _ = isPrivate ? PrivateFiles.CreateDirectory(directory) : Directory.CreateDirectory(directory);
        Replace(
            path,
            temporaryPath =>
            {
                using FileStream file = isPrivate
                    ? PrivateFiles.Create(temporaryPath)
                    : File.Create(temporaryPath, bufferSize: 0);
                file.Write(content);
                file.Flush(flushToDisk: true);
            }
        );
    }

    /// <summary>
    /// Calls <paramref name="write"/> with a temporary path, and then replaces the file with the one that was written there.
    /// </summary>
    internal static void Replace(string path, Action<string> write)
    {
        string temporaryPath = path + ".new";
        try
        {
            write(temporaryPath);
            File.Move(temporaryPath, path, overwrite: true);
        }
        catch
        {
            File.Delete(temporaryPath);
            throw;
        }
    }
}
