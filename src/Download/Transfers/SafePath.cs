namespace Kaldor;

/// <summary>Checks paths from external sources.</summary>
static class SafePath
{
    /// <summary>
    /// Returns the normalized form of a relative path, or null if the path could lead out of the directory to which it is
    /// appended.
    /// </summary>
    public static string? Below(string path)
    {
        string[] steps = [.. path.Replace('\\', '/').Split('/').Where(step => step is not ("" or "."))];
        bool isRefused = path.StartsWith('/') || path.StartsWith('\\') || path.Contains('\0') || steps.Contains("..");
        return isRefused || steps.Length == 0 ? null : string.Join('/', steps);
    }
}
