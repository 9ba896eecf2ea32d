namespace NimbraRenderer;

/// <summary>
/// A layer of height fog, in centimeters: its height, the density at this height, and the number of times that the density halves
/// per centimeter above it.
/// </summary>
struct FogInfo
{
    public float Height;
    public float Density;
    public float HeightFalloff;
}
