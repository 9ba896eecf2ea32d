using Ambrix.AssetBundles;

namespace Assets.Tests.Stores;

/// <summary>Two stores of one folder, and what they must hold after all that their writer has said.</summary>
sealed class KilledStores(string folder, byte[][] sources)
{
    const string Absent = "-";

    /// <summary>For each member the sources that it may hold: one, and a second while a change was cut short.</summary>
    readonly Dictionary<(int Store, string Name), HashSet<string>> expected = [];

    (int, string) changing;
    string source = Absent;

    public string Folder => folder;

    /// <summary>The writer has announced a change and not said that it is done.</summary>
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
            Assert.True(held is not null, $"{member} holds none of {string.Join(", ", possible)}, but {bytes.Length} bytes");
            expected[member] = [held];
        }
    }
}
