namespace Kaldor;

/// <summary>Checks paths from external sources.</summary>
static class SafePath
{
    /// <summary>
    /// Returns the normalized form of a relative path, or null if the path could lead out of the directory to which it is
    /// appended.
    /// </summary>
    public static string? Normalize(string path)
    {
        string[] segments = [.. path.Replace('\\', '/').Split('/').Where(segment => segment is not ("" or "."))];
        bool isUnsafe = path.StartsWith('/') || path.StartsWith('\\') || path.Contains('\0') || segments.Contains("..");
        return isUnsafe || segments.Length == 0 ? null : string.Join('/', segments);
    }
}
