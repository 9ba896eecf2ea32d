using Engine;

namespace NimbraRenderer.GlobalSDF;

static class GlobalSDFUtils
{
    /// <summary>Returns the quotient of two positive integers, rounded up.</summary>
    public static int DivideAndRoundUp(int t1, int t2) => (t1 + t2 - 1) / t2;

    public static Vector3 Mul(Vector3 a, Vector3 b) => Vector3.Scale(a, b);
}
