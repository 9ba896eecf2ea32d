using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>An axis-aligned bounding box, in the layout of the kernels.</summary>
[StructLayout(LayoutKind.Sequential)]
public struct SDFArea(Vector3 min, Vector3 max)
{
    public Vector3 min = min;
    public Vector3 max = max;

    public readonly Vector3 GetCenter() => (min + max) / 2f;

    public readonly Vector3 GetExtent() => (max - min) / 2f;

    public readonly Vector3 GetSize() => max - min;

    /// <summary>Returns whether two boxes overlap or touch.</summary>
    public readonly bool Overlaps(in SDFArea area) =>
        max.x >= area.min.x
        && min.x <= area.max.x
        && max.y >= area.min.y
        && min.y <= area.max.y
        && max.z >= area.min.z
        && min.z <= area.max.z;

    /// <summary>Enlarges the box to include another one.</summary>
    public void Union(in SDFArea area) => (min, max) = (Vector3.Min(min, area.min), Vector3.Max(max, area.max));

    internal readonly SDFArea Translate(Vector3 offset) => new(min + offset, max + offset);
}
