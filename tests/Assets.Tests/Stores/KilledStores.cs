using Ambrix.AssetBundles;

namespace Assets.Tests.Stores;

/// <summary>The two stores of a directory and their expected contents, according to the output of the writer process.</summary>
sealed class KilledStores(string folder, byte[][] sources)
{
    const string Absent = "-";

    /// <summary>The sources that each member may contain: one, or two if a change was interrupted.</summary>
    readonly Dictionary<(int Store, string Name), HashSet<string>> expected = [];

    (int, string) changing;
    string source = Absent;

    public string Folder => folder;

    /// <summary>Gets whether the writer has announced a change but not reported its completion.</summary>
    public bool IsChanging { get; private set; }

    public void Follow(string said)
    {
        IsChanging = said is not ("opening" or "open" or "done");
        if (said is "opening" or "open")
            return;
        if (said == "done")
        {
            expected[changing] = [source];
            return;
        }
        string[] parts = said.Split(' ');
        changing = (int.Parse(parts[0]), parts[1]);
        source = parts[2];
        if (!expected.TryGetValue(changing, out var possible))
            expected.Add(changing, possible = [Absent]);
        possible.Add(source);
    }

    public void Check()
    {
        using var first = new PackedFile(Path.Combine(folder, "first"));
        using var second = new VirtualFileSystem(Path.Combine(folder, "second"), Path.Combine(folder, "second.npk"));
        WritableStore[] stores = [first, second];
        foreach (var (member, possible) in expected)
        {
            WritableStore store = stores[member.Store];
            byte[] bytes = store.TryReadFile(member.Name) ?? [];
            string? held = possible.FirstOrDefault(source =>
                source == Absent
                    ? !store.Contains(member.Name)
                    : store.Contains(member.Name) && bytes.AsSpan().SequenceEqual(sources[int.Parse(source)])
            );
            Assert.True(held is not null, $"{member} contains none of {string.Join(", ", possible)}, but {bytes.Length} bytes");
            expected[member] = [held];
        }
    }
}
