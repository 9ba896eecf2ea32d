using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>A wide land, as kernels read it.</summary>
/// <param name="bound">Its box, seen from its corner.</param>
/// <param name="position">That corner in the world.</param>
[StructLayout(LayoutKind.Sequential)]
public struct SDFTerrainData(SDFArea bound, Vector3 position)
{
    public SDFArea bound = bound;
    public Vector3 position = position;
}
