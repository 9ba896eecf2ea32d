using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>The data of an open-world terrain, in the layout of the kernels.</summary>
/// <param name="bound">The bounds relative to the terrain's origin.</param>
/// <param name="position">The terrain's origin in world space.</param>
[StructLayout(LayoutKind.Sequential)]
public struct SDFTerrainData(SDFArea bound, Vector3 position)
{
    public SDFArea bound = bound;
    public Vector3 position = position;
}
