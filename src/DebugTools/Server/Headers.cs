using System.Text;

namespace VoskEngine;

/// <summary>The headers of a request or response. Names are case-insensitive and keep the spelling of their first use.</summary>
public sealed class Headers
{
    readonly OrderedDictionary<string, List<string>> valuesByName = new(StringComparer.OrdinalIgnoreCase);

    /// <summary>Returns the first value of a header, or an empty string if the header does not exist.</summary>
    public string Get(string name) => valuesByName.TryGetValue(name, out var values) ? values[0] : "";

    public bool Contains(string name) => valuesByName.ContainsKey(name);

    public void Add(string name, string value)
    {
        if (valuesByName.TryGetValue(name, out var values))
            values.Add(value);
        else
            valuesByName[name] = [value];
    }

    /// <summary>Sets the value of a header, and replaces all existing values.</summary>
    public void Set(string name, object value) => valuesByName[name] = [$"{value}"];

    /// <summary>Adds a header line. Lines without a colon are ignored.</summary>
    public void AddHeaderLine(string line)
    {
        int colon = line.IndexOf(':');
        if (colon >= 0)
            Add(line[..colon].Trim(), line[(colon + 1)..].Trim());
    }

    public override string ToString()
    {
        var text = new StringBuilder();
        foreach (var (name, values) in valuesByName)
        foreach (string value in values)
            text.Append($"{name}: {value}\r\n");
        return text.ToString();
    }
}
