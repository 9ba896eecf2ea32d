using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer;

/// <summary>
/// An oriented bounding box. Shaders read this structure of 48 bytes from buffers, so its layout must not change.
/// </summary>
[StructLayout(LayoutKind.Sequential)]
public struct OrientedBBox
{
    public Vector3 right;
    public float extentX;
    public Vector3 up;
    public float extentY;
    public Vector3 center;
    public float extentZ;

    /// <summary>Creates the box by transforming the unit cube around the origin.</summary>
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
