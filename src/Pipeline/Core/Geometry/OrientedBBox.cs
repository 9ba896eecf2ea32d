using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer;

/// <summary>A box that is turned. Shaders read it from buffers in this form: 48 bytes.</summary>
[StructLayout(LayoutKind.Sequential)]
public struct OrientedBBox
{
    public Vector3 right;
    public float extentX;
    public Vector3 up;
    public float extentY;
    public Vector3 center;
    public float extentZ;

    /// <summary>The unit cube around the origin, moved by the matrix.</summary>
    public OrientedBBox(in Matrix4x4 trs)
    {
        Vector3 x = trs.GetColumn(0);
        Vector3 y = trs.GetColumn(1);
        Vector3 z = trs.GetColumn(2);
        center = trs.GetColumn(3);
        right = x / x.magnitude;
        up = y / y.magnitude;
        extentX = x.magnitude * 0.5f;
        extentY = y.magnitude * 0.5f;
        extentZ = z.magnitude * 0.5f;
    }

    public readonly Vector3 forward => Vector3.Cross(up, right);
}
