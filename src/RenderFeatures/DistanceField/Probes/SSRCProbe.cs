using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>A probe, as kernels read it.</summary>
[StructLayout(LayoutKind.Sequential)]
public struct SSRCProbe
{
    /// <summary>Its place on the screen.</summary>
    public Vector2 UV;
    public Vector3 WorldPos;
    public Vector3 Irradiance;
}
