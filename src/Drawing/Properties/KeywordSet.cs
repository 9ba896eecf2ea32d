/*
 * Stores enabled keywords as bits, indexed by IDs from one name table that all sets share.
 */
namespace Engine.Rendering;

/// <summary>A set of enabled keywords.</summary>
[StoredAs(typeof(KeywordSetFormat))]
sealed class KeywordSet : BitSet
{
    static readonly NameTable names = new();

    public static int GetId(string keyword) => names.GetId(keyword);

    public static string GetName(int id) => names.GetName(id);

    /// <summary>
    /// Starts at 1 because ID 0 is the empty name.
    /// </summary>
    public string[] Names => [.. Enumerable.Range(1, Capacity - 1).Where(id => this[id]).Select(GetName)];
}
