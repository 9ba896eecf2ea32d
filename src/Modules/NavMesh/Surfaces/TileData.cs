using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;
using Modules.Walking;

namespace Modules.NavMesh.Surfaces;

/// <summary>
/// Reads the tables of a tile in Detour's format, version 7 with 32-bit references. The header contains the sizes of the tables,
/// which follow one after another.
/// </summary>
ref struct TileData
{
    const int Magic = 'D' << 24 | 'N' << 16 | 'A' << 8 | 'V';
    const int Version = 7;

    /// <summary>
    /// The size of a link in bytes. A file only reserves space for the links: Detour fills them in when it loads the tile.
    /// </summary>
    const int LinkSize = 12;

    public readonly TileHeader Header;
    public readonly ReadOnlySpan<Vector3> Vertices;
    public readonly ReadOnlySpan<PolygonData> Polygons;
    public readonly ReadOnlySpan<DetailData> Details;
    public readonly ReadOnlySpan<Vector3> DetailVertices;
    public readonly ReadOnlySpan<TriangleData> Triangles;
    public readonly ReadOnlySpan<JumpData> Jumps;
    ReadOnlySpan<byte> remainingData;

    /// <exception cref="InvalidDataException">
    /// The data is not a tile in this format, or is shorter than its header specifies.
    /// </exception>
    public TileData(ReadOnlySpan<byte> data)
    {
        remainingData = data;
        Header = ReadTable<TileHeader>(1)[0];
        if (Header.Magic != Magic || Header.Version != Version)
            throw new InvalidDataException("The tile has an unsupported format.");
        Vertices = ReadTable<Vector3>(Header.VertexCount);
        Polygons = ReadTable<PolygonData>(Header.PolygonCount);
        ReadTable<byte>((long)Header.MaxLinks * LinkSize);
        Details = ReadTable<DetailData>(Header.DetailCount);
        DetailVertices = ReadTable<Vector3>(Header.DetailVertexCount);
        Triangles = ReadTable<TriangleData>(Header.TriangleCount);
        ReadTable<BoxData>(Header.BoxCount);
        Jumps = ReadTable<JumpData>(Header.JumpCount);
        if (!MovementMath.AreValidPositions(Vertices) || !MovementMath.AreValidPositions(DetailVertices))
            throw new InvalidDataException("A vertex of the tile has an invalid position.");
    }

    ReadOnlySpan<T> ReadTable<T>(long count)
        where T : unmanaged
    {
        if (count < 0 || count * Unsafe.SizeOf<T>() > remainingData.Length)
            throw new InvalidDataException("The tile is shorter than its header specifies.");
        int size = (int)count * Unsafe.SizeOf<T>();
        ReadOnlySpan<T> items = MemoryMarshal.Cast<byte, T>(remainingData[..size]);
        remainingData = remainingData[size..];
        return items;
    }
}

[StructLayout(LayoutKind.Sequential)]
struct TileHeader
{
    public int Magic,
        Version,
        X,
        Z,
        Layer;
    public uint UserId;
    public int PolygonCount,
        VertexCount,
        MaxLinks,
        DetailCount,
        DetailVertexCount,
        TriangleCount,
        BoxCount,
        JumpCount,
        FirstJump;
    public float WalkableHeight,
        WalkableRadius,
        WalkableClimb;
    public Vector3 Min,
        Max;
    public float BoxUnit;
}

/// <summary>One number for each vertex of a polygon. A polygon has at most six vertices.</summary>
[InlineArray(6)]
struct VertexValues
{
    ushort first;
}

[StructLayout(LayoutKind.Sequential)]
struct PolygonData
{
    public uint FirstLink;
    public VertexValues VertexIndices;
    public VertexValues Neighbors;
    public ushort Flags;
    public byte VertexCount;
    public byte AreaAndType;

    public readonly bool IsJump => AreaAndType >> 6 == 1;
}

/// <summary>The ranges of a polygon's triangles and additional vertices in the tables of the tile.</summary>
[StructLayout(LayoutKind.Sequential)]
struct DetailData
{
    public int FirstVertex;
    public int FirstTriangle;
    public byte VertexCount;
    public byte TriangleCount;
}

/// <summary>
/// The vertices of a triangle, and two bits for each edge. Vertex numbers start with the vertices of the polygon. The lower bit
/// of an edge marks an outer edge.
/// </summary>
struct TriangleData
{
    public byte A,
        B,
        C,
        EdgeFlags;
}

/// <summary>A node of the tile's bounding volume tree.</summary>
struct BoxData
{
    public VertexValues Bounds;
    public int Index;
}

[StructLayout(LayoutKind.Sequential)]
struct JumpData
{
    public Vector3 From,
        To;
    public float Radius;
    public ushort Polygon;
    public byte Flags;

    /// <summary>The side over which the jump leaves the tile, or <see cref="Link.Inside"/>.</summary>
    public byte Side;
    public uint UserId;

    public readonly bool IsBidirectional => (Flags & 1) != 0;
}
