using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>The data of a probe for the kernels.</summary>
[StructLayout(LayoutKind.Sequential)]
public struct SSRCProbe
{
    /// <summary>The position of the probe on the screen.</summary>
    public Vector2 UV;
    public Vector3 WorldPos;
    public Vector3 Irradiance;
}
