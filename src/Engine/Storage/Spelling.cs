namespace Engine;

/// <summary>Finds what somebody has meant by a name that does not exist.</summary>
public static class Spelling
{
    /// <summary>The known name that is nearest; null when none is near.</summary>
    public static string? Nearest(string name, IEnumerable<string> known)
    {
        int most = Math.Max(1, name.Length / 3);
        return known
            // At least so many letters have to be added or left out. Comparing with a long text takes long.
            .Where(other => Math.Abs(other.Length - name.Length) <= most)
            .Select(other => (Name: other, Distance: Distance(name.ToLowerInvariant(), other.ToLowerInvariant())))
            .Where(other => other.Distance <= most)
            .OrderBy(other => other.Distance)
            .FirstOrDefault()
            .Name;
    }

    /// <summary>Such as ". Is it "colour"?", to be added to a message; nothing when no name is near.</summary>
    public static string Hint(string name, IEnumerable<string> known) =>
        Nearest(name, known) is { } near ? $". Is it \"{near}\"?" : "";

    /// <summary>How many letters have to be added, left out or exchanged to come from one word to the other.</summary>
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
