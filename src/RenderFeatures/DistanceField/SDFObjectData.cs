using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>The data of an object in the distance field, in the layout of the kernels.</summary>
[StructLayout(LayoutKind.Sequential)]
public struct SDFObjectData
{
    /// <summary>The index of the mesh's first cell in the brick table.</summary>
    public int OffSetInTable;

    /// <summary>The number of grid cells on each axis.</summary>
    public Vector3Int dimensions;

    /// <summary>The bounds along the world axes, relative to the object's position.</summary>
    public SDFArea sceenBound;

    /// <summary>The volume that the grid cells cover, in mesh space.</summary>
    public SDFArea bound;
    public SDFTransform transform;

    /// <summary>Not used, because the scale of the stored distances follows from <see cref="bound"/>.</summary>
    public float encodeDistance;
}

[StructLayout(LayoutKind.Sequential)]
public struct SDFTransform
{
    /// <summary>The position relative to the main camera.</summary>
    public Vector3 Position;

    /// <summary>The Euler angles in degrees.</summary>
    public Vector3 Rotation;
    public Vector3 Scale;
}
