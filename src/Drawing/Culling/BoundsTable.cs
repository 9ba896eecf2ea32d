using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine.Rendering;

/// <summary>
/// The world bounds and layers of all renderers, stored so that eight of them are tested at once. The rows are contiguous: when a
/// row is removed, the last row moves to its index.
/// </summary>
sealed class BoundsTable
{
    const int FirstCapacity = 64;

    /// <summary>The number of rows that are tested at once.</summary>
    const int Rows = 8;

    // For each group of eight rows: the x of all centers, then y and z, followed by the extents in the same order.
    float[] boxes = new float[FirstCapacity * 6];
    uint[] layerBits = new uint[FirstCapacity];
    uint[] casterBits = new uint[FirstCapacity];

    public int Count { get; private set; }

    /// <summary>
    /// Gets the number of allocated rows. It is a multiple of 8, so that whole vectors can be read up to the last row.
    /// </summary>
    int Capacity => layerBits.Length;

    public int Add(in Bounds box, uint layers)
    {
        if (Count == Capacity)
            Grow();
        int row = Count++;
        SetBounds(row, box);
        SetLayers(row, layers);
        return row;
    }

    public void SetBounds(int row, in Bounds box)
    {
        Span<float> values = ValuesOf(row);
        values[0] = box.center.x;
        values[Rows] = box.center.y;
        values[2 * Rows] = box.center.z;
        values[3 * Rows] = box.extents.x;
        values[4 * Rows] = box.extents.y;
        values[5 * Rows] = box.extents.z;
    }

    /// <summary>Sets the layers of a row as a bit mask. A row without layers is never found.</summary>
    public void SetLayers(int row, uint layers, bool castsShadows = false)
    {
        layerBits[row] = layers;
        casterBits[row] = castsShadows ? layers : 0;
    }

    public Vector3 Center(int row)
    {
        ReadOnlySpan<float> values = ValuesOf(row);
        return new(values[0], values[Rows], values[2 * Rows]);
    }

    public Bounds GetBounds(int row)
    {
        ReadOnlySpan<float> values = ValuesOf(row);
        return new()
        {
            center = new(values[0], values[Rows], values[2 * Rows]),
            extents = new(values[3 * Rows], values[4 * Rows], values[5 * Rows]),
        };
    }

    public uint Layers(int row) => layerBits[row];

    /// <summary>Removes a row. The last row moves to its index.</summary>
    public void RemoveAt(int row)
    {
        int last = --Count;
        SetBounds(row, GetBounds(last));
        SetLayers(row, layerBits[last], casterBits[last] != 0);
        SetLayers(last, 0);
    }

    /// <summary>
    /// Finds the rows on the given layers that intersect the volume inside all planes. Writes them in ascending order and returns
    /// their number. The result must have space for all rows.
    /// </summary>
    /// <param name="casters">Whether to return only renderers that cast shadows.</param>
    public int Collect(ReadOnlySpan<Plane> planes, uint layers, Span<int> result, bool casters = false)
    {
        uint[] column = casters ? casterBits : layerBits;
        int found = 0;
        for (int row = 0; row < Count; row += Rows)
        {
            uint inside = ~Outside(planes, column, layers, row).ExtractMostSignificantBits() & 0xFF;
            for (uint bits = inside; bits != 0; bits &= bits - 1)
                result[found++] = row + BitOperations.TrailingZeroCount(bits);
        }
        return found;
    }

    /// <summary>Returns whether any shadow caster intersects the volume.</summary>
    public bool AnyCaster(ReadOnlySpan<Plane> planes)
    {
        for (int row = 0; row < Count; row += Rows)
            if (Outside(planes, casterBits, uint.MaxValue, row) != Vector256<uint>.AllBitsSet)
                return true;
        return false;
    }

    /// <summary>
    /// Tests eight rows at once. Sets all bits of rows that do not intersect the volume or are on none of the layers.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    Vector256<uint> Outside(ReadOnlySpan<Plane> planes, uint[] column, uint layers, int row)
    {
        var outside = Vector256.Equals(Load(column, row) & Vector256.Create(layers), Vector256<uint>.Zero);
        if (outside == Vector256<uint>.AllBitsSet)
            return outside;
        Vector256<float> cx = Load(0, row);
        Vector256<float> cy = Load(1, row);
        Vector256<float> cz = Load(2, row);
        Vector256<float> ex = Load(3, row);
        Vector256<float> ey = Load(4, row);
        Vector256<float> ez = Load(5, row);
        foreach (ref readonly Plane plane in planes)
        {
            Vector3 n = plane.normal;
            Vector256<float> reach = cx * n.x + cy * n.y + cz * n.z;
            reach += ex * MathF.Abs(n.x) + ey * MathF.Abs(n.y) + ez * MathF.Abs(n.z);
            outside |= Vector256.LessThan(reach, Vector256.Create(-plane.distance)).AsUInt32();
        }
        return outside;
    }

    Vector256<float> Load(int column, int row) => Load(boxes, row * 6 + column * Rows);

    static Vector256<T> Load<T>(T[] values, int first) =>
        Vector256.LoadUnsafe(ref MemoryMarshal.GetArrayDataReference(values), (nuint)first);

    /// <summary>Returns the span that contains the six values of a row at every eighth index.</summary>
    Span<float> ValuesOf(int row)
    {
        int place = row & (Rows - 1);
        return boxes.AsSpan((row - place) * 6 + place, 5 * Rows + 1);
    }

    void Grow()
    {
        int capacity = Capacity * 2;
        Array.Resize(ref boxes, capacity * 6);
        Array.Resize(ref layerBits, capacity);
        Array.Resize(ref casterBits, capacity);
    }
}
