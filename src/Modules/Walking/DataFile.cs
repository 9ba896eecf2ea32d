namespace Modules.Walking;

/// <summary>Reads the files that scripts specify.</summary>
static class DataFile
{
    /// <summary>Returns the content of a file, or null if it cannot be read.</summary>
    public static byte[]? Read(string path)
    {
        try
        {
            return File.ReadAllBytes(path);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or ArgumentException)
        {
            return null;
        }
    }
}
