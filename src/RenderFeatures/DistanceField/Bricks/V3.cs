namespace NimbraRenderer.GlobalSDF;

/// <summary>An integer vector in brick files.</summary>
public sealed class V3(int x, int y, int z)
{
    public int x = x;
    public int y = y;
    public int z = z;
}
