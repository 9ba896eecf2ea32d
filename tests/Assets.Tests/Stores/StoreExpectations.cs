using Ambrix.AssetBundles;

namespace Assets.Tests.Stores;

/// <summary>The two stores of a directory and their expected contents, according to the output of the writer process.</summary>
sealed class StoreExpectations(string folder, byte[][] sources)
{
    const string Absent = "-";

    /// <summary>The sources that each member may contain: one, or two if a change was interrupted.</summary>
    readonly Dictionary<(int Store, string Name), HashSet<string>> expected = [];

    (int, string) changedMember;
    string newSource = Absent;

    public string Folder => folder;

    /// <summary>Gets whether the writer has announced a change but not reported its completion.</summary>
    public bool IsChanging { get; private set; }

    public void ProcessOutput(string line)
    {
        IsChanging = line is not ("opening" or "open" or "done");
        if (line is "opening" or "open")
            return;
        if (line == "done")
        {
            expected[changedMember] = [newSource];
            return;
        }
        string[] parts = line.Split(' ');
        changedMember = (int.Parse(parts[0]), parts[1]);
        newSource = parts[2];
        if (!expected.TryGetValue(changedMember, out var possibleSources))
            expected.Add(changedMember, possibleSources = [Absent]);
        possibleSources.Add(newSource);
    }

    public void AssertContents()
    {
        using var first = new PackedFile(Path.Combine(folder, "first"));
        using var second = new VirtualFileSystem(Path.Combine(folder, "second"), Path.Combine(folder, "second.npk"));
        WritableStore[] stores = [first, second];
        foreach (var (member, possibleSources) in expected)
        {
            WritableStore store = stores[member.Store];
            byte[] bytes = store.TryReadFile(member.Name) ?? [];
            string? actualSource = possibleSources.FirstOrDefault(source =>
                source == Absent
                    ? !store.Contains(member.Name)
                    : store.Contains(member.Name) && bytes.AsSpan().SequenceEqual(sources[int.Parse(source)])
            );
            Assert.True(
                actualSource is not null,
                $"{member} contains none of {string.Join(", ", possibleSources)}, but {bytes.Length} bytes"
            );
            expected[member] = [actualSource];
        }
    }
}
