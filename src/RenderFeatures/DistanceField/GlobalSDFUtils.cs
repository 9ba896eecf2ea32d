using Engine;

namespace NimbraRenderer.GlobalSDF;

static class GlobalSDFUtils
{
    /// <summary>How many pieces of size <paramref name="t2"/> cover <paramref name="t1"/>.</summary>
    public static int DivideAndRoundUp(int t1, int t2) => (t1 + t2 - 1) / t2;

    public static Vector3 Mul(Vector3 a, Vector3 b) => Vector3.Scale(a, b);
}
