namespace Engine;

/// <summary>Suggests similar names for a misspelled name.</summary>
public static class Spelling
{
    /// <summary>Returns the most similar of the known names, or null if none is similar enough.</summary>
    public static string? Nearest(string name, IEnumerable<string> known)
    {
        int most = Math.Max(1, name.Length / 3);
        return known
            // The distance is at least the difference of the lengths. This cheap test avoids comparisons with long strings.
            .Where(other => Math.Abs(other.Length - name.Length) <= most)
            .Select(other => (Name: other, Distance: Distance(name.ToLowerInvariant(), other.ToLowerInvariant())))
            .Where(other => other.Distance <= most)
            .OrderBy(other => other.Distance)
            .FirstOrDefault()
            .Name;
    }

    /// <summary>
    /// Returns a suggestion to be added to a message, such as <c>. Did you mean "color"?</c>, or an empty string if no name is
    /// similar.
    /// </summary>
    public static string Hint(string name, IEnumerable<string> known) =>
        Nearest(name, known) is { } near ? $". Did you mean \"{near}\"?" : "";

    /// <summary>
    /// Returns the Levenshtein distance: the number of letters to insert, delete or replace to get from one word to the other.
    /// </summary>
    static int Distance(string from, string to)
    {
        int[] row = [.. Enumerable.Range(0, to.Length + 1)];
        for (int i = 1; i <= from.Length; i++)
        {
            int diagonal = row[0];
            row[0] = i;
            for (int k = 1; k <= to.Length; k++)
            {
                int exchanged = diagonal + (from[i - 1] == to[k - 1] ? 0 : 1);
                diagonal = row[k];
                row[k] = Math.Min(exchanged, Math.Min(row[k], row[k - 1]) + 1);
            }
        }
        return row[^1];
    }
}
