namespace Engine;

/// <summary>A set of layers, one bit each.</summary>
[ScriptApi]
public record struct LayerMask(int value)
{
    public int value = value;

    public static LayerMask All => new(-1);

    /// <summary>The number of a layer; -1 when there is none of that name.</summary>
    public static int NameToLayer(string name) => name == "" ? -1 : Array.IndexOf(LayerNames.All, name);

    /// <summary>The name of a layer; empty when it has none.</summary>
    public static string LayerToName(int layer) => layer >= 0 && layer < LayerNames.All.Length ? LayerNames.All[layer] : "";

    /// <summary>The set of the layers with these names; unknown ones are left out.</summary>
    public static LayerMask GetMask(params string[] names)
    {
        int mask = 0;
        foreach (string name in names)
            if (NameToLayer(name) is >= 0 and var layer)
                mask |= 1 << layer;
        return mask;
    }

    public readonly bool Contains(int layer) => (value & 1 << layer) != 0;

    public static implicit operator int(LayerMask mask) => mask.value;

    public static implicit operator LayerMask(int value) => new(value);
}
