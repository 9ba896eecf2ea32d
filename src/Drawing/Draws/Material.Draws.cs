namespace Engine;

// Cached results of Rendering.PassChoices.
public sealed partial class Material
{
    internal int LastDrawNumber;
    internal int PassRangeIndex;
}
