namespace Modules.Walking;

/// <summary>Files that scripts name.</summary>
static class DataFile
{
    /// <summary>The whole file, or null when it cannot be read.</summary>
    public static byte[]? Read(string path)
    {
        try
        {
            return File.ReadAllBytes(path);
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException or ArgumentException)
        {
            return null;
        }
    }
}
