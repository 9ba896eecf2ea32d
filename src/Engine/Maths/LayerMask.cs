namespace Engine;

/// <summary>A set of layers, one bit each.</summary>
public record struct LayerMask(int value)
{
    public int value = value;

    public static LayerMask All => new(-1);

    public readonly bool Contains(int layer) => (value & 1 << layer) != 0;

    public static implicit operator int(LayerMask mask) => mask.value;

    public static implicit operator LayerMask(int value) => new(value);
}
