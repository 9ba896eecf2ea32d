using System.Buffers.Binary;
using Engine;
using Modules.Walking;

namespace Modules.PixelMesh.Data;

/// <summary>
/// A loaded map: the walkable cells of the ground and its heights. All numbers are little-endian:
/// <code>
/// float32 x2   corner of the map: x, z
/// float32      base height
/// int32 x2     size of a cell, size of a height cell
/// int64 x4     cells along x and z, height cells along x and z
/// bytes        cells, 0 is walkable; z changes fastest
/// bytes        heights above the base; z changes fastest
/// </code>
/// </summary>
sealed class PixelMeshDataOrigin
{
    const int HeaderSize = 52;

    public float OriginX { get; init; }
    public float OriginZ { get; init; }
    public float BaseHeight { get; init; }
    public int PixelSize { get; init; }
    public int HeightPixelSize { get; init; }
    public int XSize { get; init; }
    public int ZSize { get; init; }
    public int HeightXSize { get; init; }
    public int HeightZSize { get; init; }
    public required byte[] Cells { get; init; }
    public required byte[] Heights { get; init; }

    /// <summary>Parses a map. Returns null if the data is incomplete or invalid, or if the map has no cells.</summary>
    public static PixelMeshDataOrigin? Parse(ReadOnlySpan<byte> data)
    {
        if (data.Length < HeaderSize)
            return null;
        int pixelSize = BinaryPrimitives.ReadInt32LittleEndian(data[12..]);
        int heightPixelSize = BinaryPrimitives.ReadInt32LittleEndian(data[16..]);
        if (
            !TryReadSizes(data[20..], data.Length - HeaderSize, out int xSize, out int zSize)
            || !TryReadSizes(data[36..], data.Length - HeaderSize - xSize * zSize, out int heightXSize, out int heightZSize)
            || xSize * zSize == 0
            || pixelSize <= 0
            || (heightPixelSize <= 0 && heightXSize * heightZSize > 0)
        )
            return null;
        Vector3 corner = new(
            BinaryPrimitives.ReadSingleLittleEndian(data),
            BinaryPrimitives.ReadSingleLittleEndian(data[8..]),
            BinaryPrimitives.ReadSingleLittleEndian(data[4..])
        );
        if (!MovementMath.AreValidPositions(corner))
            return null;
        return new PixelMeshDataOrigin
        {
            OriginX = corner.x,
            OriginZ = corner.z,
            BaseHeight = corner.y,
            PixelSize = pixelSize,
            HeightPixelSize = heightPixelSize,
            XSize = xSize,
            ZSize = zSize,
            HeightXSize = heightXSize,
            HeightZSize = heightZSize,
            Cells = data.Slice(HeaderSize, xSize * zSize).ToArray(),
            Heights = data.Slice(HeaderSize + xSize * zSize, heightXSize * heightZSize).ToArray(),
        };
    }

    /// <summary>Reads the size of a grid. Returns false if the size is invalid or the data contains fewer cells.</summary>
    static bool TryReadSizes(ReadOnlySpan<byte> data, int available, out int x, out int z)
    {
        long xSize = BinaryPrimitives.ReadInt64LittleEndian(data),
            zSize = BinaryPrimitives.ReadInt64LittleEndian(data[8..]);
        bool isValid = xSize is >= 0 and <= int.MaxValue && zSize is >= 0 and <= int.MaxValue && xSize * zSize <= available;
        (x, z) = isValid ? ((int)xSize, (int)zSize) : (0, 0);
        return isValid;
    }
}
