namespace NimbraRenderer;

/// <summary>One layer of height fog, in centimetres: the density at its height, and the share of halvings on each centimetre above.</summary>
struct FogInfo
{
    public float Height;
    public float Density;
    public float HeightFalloff;
}
