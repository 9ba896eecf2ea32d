namespace Engine.Rendering;

/// <summary>A set of enabled keywords.</summary>
[StoredAs(typeof(KeywordSetFormat))]
sealed class KeywordSet : BitSet
{
    static readonly NameTable names = new();

    public static int Id(string keyword) => names.Id(keyword);

    public static string Name(int id) => names.Name(id);

    public string[] Names => [.. Enumerable.Range(1, Capacity - 1).Where(id => this[id]).Select(Name)];
}
