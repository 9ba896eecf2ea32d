using System.Text;

namespace VoskEngine;

/// <summary>The header lines of a request or an answer. Names count in any case, and keep the one in which they came first.</summary>
public sealed class Headers
{
    readonly OrderedDictionary<string, List<string>> lines = new(StringComparer.OrdinalIgnoreCase);

    /// <summary>The first value; empty when there is none.</summary>
    public string Get(string name) => lines.TryGetValue(name, out var values) ? values[0] : "";

    public bool Contains(string name) => lines.ContainsKey(name);

    public void Add(string name, string value)
    {
        if (lines.TryGetValue(name, out var values))
            values.Add(value);
        else
            lines[name] = [value];
    }

    /// <summary>Takes the place of all values that the name has.</summary>
    public void Set(string name, object value) => lines[name] = [$"{value}"];

    /// <summary>Takes a line as it comes; one without a colon says nothing.</summary>
    public void AddHeaderLine(string line)
    {
        int colon = line.IndexOf(':');
        if (colon >= 0)
            Add(line[..colon].Trim(), line[(colon + 1)..].Trim());
    }

    public override string ToString()
    {
        var text = new StringBuilder();
        foreach (var (name, values) in lines)
        foreach (string value in values)
            text.Append($"{name}: {value}\r\n");
        return text.ToString();
    }
}
