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
    const int InitialCapacity = 64;

    /// <summary>The number of rows that are tested at once.</summary>
    const int GroupSize = 8;

    // For each group of eight rows: the x of all centers, then y and z, followed by the extents in the same order.
    float[] boundsValues = new float[InitialCapacity * 6];
    uint[] layerMasks = new uint[InitialCapacity];
    uint[] casterMasks = new uint[InitialCapacity];

    public int Count { get; private set; }

    /// <summary>
    /// Gets the number of allocated rows. It is a multiple of 8, so that whole vectors can be read up to the last row.
    /// </summary>
    int Capacity => layerMasks.Length;

    public int Add(in Bounds bounds, uint layers)
    {
        if (Count == Capacity)
            Grow();
        int row = Count++;
        SetBounds(row, bounds);
        SetLayers(row, layers);
        return row;
    }

    public void SetBounds(int row, in Bounds bounds)
    {
        Span<float> values = GetValues(row);
        values[0] = bounds.center.x;
        values[GroupSize] = bounds.center.y;
        values[2 * GroupSize] = bounds.center.z;
        values[3 * GroupSize] = bounds.extents.x;
        values[4 * GroupSize] = bounds.extents.y;
        values[5 * GroupSize] = bounds.extents.z;
    }

    /// <summary>Sets the layers of a row as a bit mask. A row without layers is never found.</summary>
    public void SetLayers(int row, uint layers, bool castsShadows = false)
    {
        layerMasks[row] = layers;
        casterMasks[row] = castsShadows ? layers : 0;
    }

    public Vector3 GetCenter(int row)
    {
        ReadOnlySpan<float> values = GetValues(row);
        return new(values[0], values[GroupSize], values[2 * GroupSize]);
    }

    public Bounds GetBounds(int row)
    {
        ReadOnlySpan<float> values = GetValues(row);
        return new()
        {
            center = new(values[0], values[GroupSize], values[2 * GroupSize]),
            extents = new(values[3 * GroupSize], values[4 * GroupSize], values[5 * GroupSize]),
        };
    }

    public uint GetLayers(int row) => layerMasks[row];

    /// <summary>Removes a row. The last row moves to its index.</summary>
    public void RemoveAt(int row)
    {
        int lastRow = --Count;
        SetBounds(row, GetBounds(lastRow));
        SetLayers(row, layerMasks[lastRow], casterMasks[lastRow] != 0);
        SetLayers(lastRow, 0);
    }

    /// <summary>
    /// Finds the rows on the given layers that intersect the volume inside all planes. Writes them in ascending order and returns
    /// their number. The result must have space for all rows.
    /// </summary>
    /// <param name="onlyCasters">Whether to return only renderers that cast shadows.</param>
    public int Collect(ReadOnlySpan<Plane> planes, uint layers, Span<int> result, bool onlyCasters = false)
    {
        uint[] masks = onlyCasters ? casterMasks : layerMasks;
        int count = 0;
        for (int row = 0; row < Count; row += GroupSize)
        {
            uint inside = ~FindOutside(planes, masks, layers, row).ExtractMostSignificantBits() & 0xFF;
            for (uint bits = inside; bits != 0; bits &= bits - 1)
                result[count++] = row + BitOperations.TrailingZeroCount(bits);
        }
        return count;
    }

    /// <summary>Returns whether any shadow caster intersects the volume inside all planes.</summary>
    public bool HasCaster(ReadOnlySpan<Plane> planes)
    {
        for (int row = 0; row < Count; row += GroupSize)
            if (FindOutside(planes, casterMasks, uint.MaxValue, row) != Vector256<uint>.AllBitsSet)
                return true;
        return false;
    }

    /// <summary>
    /// Tests eight rows at once. Sets all bits of rows that do not intersect the volume or are on none of the layers.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    Vector256<uint> FindOutside(ReadOnlySpan<Plane> planes, uint[] masks, uint layers, int row)
    {
        var outside = Vector256.Equals(Load(masks, row) & Vector256.Create(layers), Vector256<uint>.Zero);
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
            Vector256<float> farthest = cx * n.x + cy * n.y + cz * n.z;
            farthest += ex * MathF.Abs(n.x) + ey * MathF.Abs(n.y) + ez * MathF.Abs(n.z);
            outside |= Vector256.LessThan(farthest, Vector256.Create(-plane.distance)).AsUInt32();
        }
        return outside;
    }

    Vector256<float> Load(int column, int row) => Load(boundsValues, row * 6 + column * GroupSize);

    static Vector256<T> Load<T>(T[] values, int index) =>
        Vector256.LoadUnsafe(ref MemoryMarshal.GetArrayDataReference(values), (nuint)index);

    /// <summary>Returns the span that contains the six values of a row at every eighth index.</summary>
    Span<float> GetValues(int row)
    {
        int indexInGroup = row & (GroupSize - 1);
        return boundsValues.AsSpan((row - indexInGroup) * 6 + indexInGroup, 5 * GroupSize + 1);
    }

    void Grow()
    {
        int capacity = Capacity * 2;
        Array.Resize(ref boundsValues, capacity * 6);
        Array.Resize(ref layerMasks, capacity);
        Array.Resize(ref casterMasks, capacity);
    }
}
