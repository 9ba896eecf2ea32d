using System.Runtime.CompilerServices;
using System.Text.RegularExpressions;

namespace ScriptHost.Tests;

public partial class HotFixSlotTests
{
    /// <summary>Matches a member declaration or a query for a hot fix slot.</summary>
    [GeneratedRegex(@"^    [a-z].*?(?<name>\w+)(<\w+>)?\(|HotFix\.Replaces\(\s*(?<slot>\d+)", RegexOptions.Multiline)]
    private static partial Regex MemberOrSlotQuery { get; }

    /// <summary>
    /// A script that replaces one method would also replace every other method with the same slot. Only overloads may share a
    /// slot.
    /// </summary>
    [Fact]
    public void EachHotFixSlotBelongsToOneMethod()
    {
        string sourceDirectory = Path.GetFullPath(Path.Combine(Path.GetDirectoryName(GetThisFile())!, "..", "..", "src"));
        var methods = new List<(int Slot, string Name)>();
        foreach (string file in Directory.GetFiles(sourceDirectory, "*.cs", SearchOption.AllDirectories))
        {
            if (file.Contains("/obj/") || Path.GetFileName(file) == "HotFix.cs")
                continue;
            string type = Path.GetRelativePath(sourceDirectory, file).Split('.')[0];
            string member = "";
            foreach (Match match in MemberOrSlotQuery.Matches(File.ReadAllText(file)))
                if (match.Groups["slot"] is { Success: true, Value: var slot })
                    methods.Add((int.Parse(slot), $"{type}.{member}"));
                else
                    member = match.Groups["name"].Value;
        }
        var slots = methods.Distinct().ToLookup(method => method.Slot, method => method.Name);
        Assert.True(slots.Count > 100, "The regular expression no longer finds the methods.");
        Assert.All(slots, slot => Assert.True(slot.Count() == 1, $"Slot {slot.Key} is used by {string.Join(" and ", slot)}"));
        Assert.All(slots, slot => Assert.InRange(slot.Key, 0, HotFix.Slots.Length - 1));
    }

    static string GetThisFile([CallerFilePath] string path = "") => path;
}
