namespace NimbraRenderer.GlobalSDF;

/// <summary>Three whole numbers, as brick files hold them.</summary>
public sealed class V3(int x, int y, int z)
{
    public int x = x;
    public int y = y;
    public int z = z;
}
