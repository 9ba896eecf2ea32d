namespace Tests;

/// <summary>Reads a file that another thread or process has open for writing.</summary>
public static class SharedFile
{
    /// <summary>Returns all lines that are not empty.</summary>
    public static string[] ReadLines(string path)
    {
        using var file = new StreamReader(new FileStream(path, FileMode.Open, FileAccess.Read, FileShare.ReadWrite));
        return file.ReadToEnd().Split('\n', StringSplitOptions.RemoveEmptyEntries);
    }
}
