using System.Text;
using Engine;

namespace Ambrix.AssetBundles;

/// <summary>
/// Writes a file so that its name stands for the old content or the new one, never for a part of it and never for nothing,
/// whenever the program ends or the power goes.
/// </summary>
public static class WholeFile
{
    /// <summary>Copies a file over another one. Whoever has that open goes on reading what it held.</summary>
    public static void Copy(string from, string path) =>
        Replace(path, unfinished => File.Copy(from, unfinished, overwrite: true));

    /// <summary>Writes text as UTF-8 without a byte-order mark.</summary>
    /// <param name="isPrivate">Nobody but the player can read it, nor look into its folder if that is made for it.</param>
    public static void Write(string path, string text, bool isPrivate = false) =>
        Write(path, Encoding.UTF8.GetBytes(text), isPrivate);

    /// <inheritdoc cref="Write(string, string, bool)"/>
    public static void Write(string path, byte[] content, bool isPrivate = false)
    {
        string folder = Path.GetDirectoryName(Path.GetFullPath(path))!;
        if (!Directory.Exists(folder))
            _ = isPrivate ? PrivateFiles.MakeFolder(folder) : Directory.CreateDirectory(folder);
        Replace(
            path,
            unfinished =>
            {
                using FileStream file = isPrivate ? PrivateFiles.Create(unfinished) : File.Create(unfinished, bufferSize: 0);
                file.Write(content);
                file.Flush(flushToDisk: true);
            }
        );
    }

    /// <summary>Puts what somebody writes into the place of a file, once he is done.</summary>
    internal static void Replace(string path, Action<string> write)
    {
        string unfinished = path + ".new";
        try
        {
            write(unfinished);
            File.Move(unfinished, path, overwrite: true);
        }
        catch
        {
            File.Delete(unfinished);
            throw;
        }
    }
}
