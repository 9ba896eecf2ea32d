namespace Tests;

/// <summary>A file that somebody has open for writing.</summary>
public static class WrittenFile
{
    /// <summary>All lines that are not empty.</summary>
    public static string[] Lines(string path)
    {
        using var file = new StreamReader(new FileStream(path, FileMode.Open, FileAccess.Read, FileShare.ReadWrite));
        return file.ReadToEnd().Split('\n', StringSplitOptions.RemoveEmptyEntries);
    }
}
