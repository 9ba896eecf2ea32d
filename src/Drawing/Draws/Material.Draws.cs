namespace Engine;

// Cached results of PassSelector.
public sealed partial class Material
{
    internal int LastDrawNumber;
    internal int PassRangeIndex;
}
