using System.Runtime.CompilerServices;
using System.Text.RegularExpressions;

namespace ScriptHost.Tests;

public partial class HotFixSlotTests
{
    [GeneratedRegex(@"HotFix\.Replaces\(\s*(\d+)")]
    private static partial Regex Question { get; }

    /// <summary>Scripts that replace one of the methods would replace the other one, too.</summary>
    [Fact]
    public void NoTwoMethodsHaveOneSlot()
    {
        string source = Path.GetFullPath(Path.Combine(Path.GetDirectoryName(ThisFile())!, "..", "..", "src"));
        var questions =
            from file in Directory.GetFiles(source, "*.cs", SearchOption.AllDirectories)
            where !file.Contains("/obj/") && Path.GetFileName(file) != "HotFix.cs"
            from line in File.ReadLines(file).Index()
            from Match question in Question.Matches(line.Item)
            select (Slot: int.Parse(question.Groups[1].Value), Place: $"{Path.GetRelativePath(source, file)}:{line.Index + 1}");
        var slots = questions.ToLookup(question => question.Slot, question => question.Place);
        Assert.True(slots.Count > 100, "the methods are not found any more");
        Assert.All(slots, slot => Assert.True(slot.Count() == 1, $"slot {slot.Key} is used by {string.Join(" and ", slot)}"));
        Assert.All(slots, slot => Assert.InRange(slot.Key, 0, HotFix.Slots.Length - 1));
    }

    static string ThisFile([CallerFilePath] string path = "") => path;
}
