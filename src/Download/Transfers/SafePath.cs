namespace Kaldor;

/// <summary>Paths that come from outside.</summary>
static class SafePath
{
    /// <summary>The plain form of a path that stays below the folder that it is joined to; null for any other.</summary>
    public static string? Below(string path)
    {
        string[] steps = [.. path.Replace('\\', '/').Split('/').Where(step => step is not ("" or "."))];
        bool isRefused = path.StartsWith('/') || path.StartsWith('\\') || path.Contains('\0') || steps.Contains("..");
        return isRefused || steps.Length == 0 ? null : string.Join('/', steps);
    }
}
