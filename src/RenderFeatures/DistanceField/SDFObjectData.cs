using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>An object of the field, as kernels read it.</summary>
[StructLayout(LayoutKind.Sequential)]
public struct SDFObjectData
{
    /// <summary>Where the cells of its mesh begin in the table of bricks.</summary>
    public int OffSetInTable;

    /// <summary>The cells along each axis.</summary>
    public Vector3Int dimensions;

    /// <summary>Its box in the world, seen from its own place.</summary>
    public SDFArea sceenBound;

    /// <summary>The box in the mesh's own space that the cells fill.</summary>
    public SDFArea bound;
    public SDFTransform transform;

    /// <summary>Not used: the scale of the stored distances follows from <see cref="bound"/>.</summary>
    public float encodeDistance;
}

[StructLayout(LayoutKind.Sequential)]
public struct SDFTransform
{
    /// <summary>Seen from the main camera.</summary>
    public Vector3 Position;

    /// <summary>Euler angles in degrees.</summary>
    public Vector3 Rotation;
    public Vector3 Scale;
}
