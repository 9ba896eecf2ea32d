namespace Engine;

/// <summary>Suggests similar names for a misspelled name.</summary>
public static class Spelling
{
    /// <summary>Returns the most similar of the known names, or null if none is similar enough.</summary>
    public static string? FindNearest(string name, IEnumerable<string> knownNames)
    {
        int maxDistance = Math.Max(1, name.Length / 3);
        return knownNames
            // The distance is at least the difference of the lengths. This cheap test avoids comparisons with long strings.
            .Where(candidate => Math.Abs(candidate.Length - name.Length) <= maxDistance)
            .Select(candidate => (Name: candidate, Distance: GetDistance(name.ToLowerInvariant(), candidate.ToLowerInvariant())))
            .Where(candidate => candidate.Distance <= maxDistance)
            .OrderBy(candidate => candidate.Distance)
            .FirstOrDefault()
            .Name;
    }

    /// <summary>
    /// Returns a suggestion to be added to a message, such as <c>. Did you mean "color"?</c>, or an empty string if no name is
    /// similar.
    /// </summary>
    public static string GetHint(string name, IEnumerable<string> knownNames) =>
        FindNearest(name, knownNames) is { } nearest ? $". Did you mean \"{nearest}\"?" : "";

    /// <summary>
    /// Returns the Levenshtein distance: the number of letters to insert, delete or replace to get from one word to the other.
    /// </summary>
    static int GetDistance(string from, string to)
    {
        int[] row = [.. Enumerable.Range(0, to.Length + 1)];
        for (int i = 1; i <= from.Length; i++)
        {
            int diagonal = row[0];
            row[0] = i;
            for (int k = 1; k <= to.Length; k++)
            {
                int substitution = diagonal + (from[i - 1] == to[k - 1] ? 0 : 1);
                diagonal = row[k];
                row[k] = Math.Min(substitution, Math.Min(row[k], row[k - 1]) + 1);
            }
        }
        return row[^1];
    }
}
