using System.Text;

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
    public static void Write(string path, string text) => Write(path, Encoding.UTF8.GetBytes(text));

    public static void Write(string path, byte[] content)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(Path.GetFullPath(path))!);
        Replace(
            path,
            unfinished =>
            {
                using var file = File.OpenHandle(unfinished, FileMode.Create, FileAccess.Write);
                RandomAccess.Write(file, content, 0);
                RandomAccess.FlushToDisk(file);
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
