namespace Engine;

/// <summary>A set of layers, stored as one bit per layer.</summary>
[ScriptApi]
public record struct LayerMask(int value)
{
    public int value = value;

    public static LayerMask All => new(-1);

    /// <summary>Returns the index of a layer, or -1 if no layer has the name.</summary>
    public static int NameToLayer(string name) => name == "" ? -1 : Array.IndexOf(LayerNames.All, name);

    /// <summary>Returns the name of a layer, or an empty string if the layer has none.</summary>
    public static string LayerToName(int layer) => layer >= 0 && layer < LayerNames.All.Length ? LayerNames.All[layer] : "";

    /// <summary>Returns the set of the layers with the given names. Unknown names are ignored.</summary>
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
