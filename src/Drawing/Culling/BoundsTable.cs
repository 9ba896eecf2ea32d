using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine.Rendering;

/// <summary>
/// World boxes and layers of many things in packed columns, so that one pass tests eight of them at once. Rows stay
/// packed: removing one moves the last row into its place.
/// </summary>
sealed class BoundsTable
{
    const int FirstCapacity = 64;

    float[] centerX = new float[FirstCapacity];
    float[] centerY = new float[FirstCapacity];
    float[] centerZ = new float[FirstCapacity];
    float[] extentX = new float[FirstCapacity];
    float[] extentY = new float[FirstCapacity];
    float[] extentZ = new float[FirstCapacity];
    uint[] layerBits = new uint[FirstCapacity];
    uint[] casterBits = new uint[FirstCapacity];

    public int Count { get; private set; }

    /// <summary>A multiple of 8, so that whole vectors can be read up to the last row.</summary>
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
        centerX[row] = box.center.x;
        centerY[row] = box.center.y;
        centerZ[row] = box.center.z;
        extentX[row] = box.extents.x;
        extentY[row] = box.extents.y;
        extentZ[row] = box.extents.z;
    }

    /// <summary>The layers as bits; a row without any is never found.</summary>
    public void SetLayers(int row, uint layers, bool castsShadows = false)
    {
        layerBits[row] = layers;
        casterBits[row] = castsShadows ? layers : 0;
    }

    public Vector3 Center(int row) => new(centerX[row], centerY[row], centerZ[row]);

    public Bounds GetBounds(int row) => new() { center = Center(row), extents = new(extentX[row], extentY[row], extentZ[row]) };

    /// <summary>The box around all of the rows, of which there is at least one.</summary>
    public Bounds Around(ReadOnlySpan<int> rows)
    {
        Vector128<float> min = Vector128.Create(float.PositiveInfinity);
        Vector128<float> max = -min;
        foreach (int row in rows)
        {
            Vector128<float> center = Vector128.Create(centerX[row], centerY[row], centerZ[row], 0f);
            Vector128<float> extents = Vector128.Create(extentX[row], extentY[row], extentZ[row], 0f);
            min = Vector128.MinNative(min, center - extents);
            max = Vector128.MaxNative(max, center + extents);
        }
        Bounds box = default;
        box.SetMinMax(new(min[0], min[1], min[2]), new(max[0], max[1], max[2]));
        return box;
    }

    public uint Layers(int row) => layerBits[row];

    /// <summary>Takes a row out; the last row, if it is another one, now has its number.</summary>
    public void RemoveAt(int row)
    {
        int last = --Count;
        foreach (float[] column in (ReadOnlySpan<float[]>)[centerX, centerY, centerZ, extentX, extentY, extentZ])
            column[row] = column[last];
        SetLayers(row, layerBits[last], casterBits[last] != 0);
        SetLayers(last, 0);
    }

    /// <summary>
    /// Writes the rows on the wanted layers that touch the space inside all planes, in ascending order, and returns how
    /// many there are. The result must have room for every row.
    /// </summary>
    /// <param name="casters">Only what casts shadows.</param>
    public int Collect(ReadOnlySpan<Plane> planes, uint layers, Span<int> result, bool casters = false)
    {
        uint[] column = casters ? casterBits : layerBits;
        int found = 0;
        for (int row = 0; row < Count; row += Vector256<uint>.Count)
        {
            uint inside = ~Outside(planes, column, layers, row).ExtractMostSignificantBits() & 0xFF;
            for (uint bits = inside; bits != 0; bits &= bits - 1)
                result[found++] = row + BitOperations.TrailingZeroCount(bits);
        }
        return found;
    }

    /// <summary>Whether anything that casts shadows touches the space.</summary>
    public bool AnyCaster(ReadOnlySpan<Plane> planes)
    {
        for (int row = 0; row < Count; row += Vector256<uint>.Count)
            if (Outside(planes, casterBits, uint.MaxValue, row) != Vector256<uint>.AllBitsSet)
                return true;
        return false;
    }

    /// <summary>
    /// How far from a point the casters that touch the space reach in a direction; negative infinity where there is none.
    /// </summary>
    public float ReachOfCasters(ReadOnlySpan<Plane> planes, Vector3 from, Vector3 direction)
    {
        Vector256<float> nowhere = Vector256.Create(float.NegativeInfinity);
        Vector256<float> farthest = nowhere;
        for (int row = 0; row < Count; row += Vector256<float>.Count)
        {
            Vector256<float> outside = Outside(planes, casterBits, uint.MaxValue, row).AsSingle();
            Vector256<float> reach =
                (Load(centerX, row) - Vector256.Create(from.x)) * direction.x
                + (Load(centerY, row) - Vector256.Create(from.y)) * direction.y
                + (Load(centerZ, row) - Vector256.Create(from.z)) * direction.z
                + Load(extentX, row) * MathF.Abs(direction.x)
                + Load(extentY, row) * MathF.Abs(direction.y)
                + Load(extentZ, row) * MathF.Abs(direction.z);
            farthest = Vector256.MaxNative(farthest, Vector256.ConditionalSelect(outside, nowhere, reach));
        }
        float most = farthest[0];
        for (int i = 1; i < Vector256<float>.Count; i++)
            most = MathF.Max(most, farthest[i]);
        return most;
    }

    /// <summary>For eight rows at once: all bits of those that do not touch the space, or are on none of the layers.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    Vector256<uint> Outside(ReadOnlySpan<Plane> planes, uint[] column, uint layers, int row)
    {
        Vector256<uint> outside = Vector256.Equals(Load(column, row) & Vector256.Create(layers), Vector256<uint>.Zero);
        if (outside == Vector256<uint>.AllBitsSet)
            return outside;
        Vector256<float> cx = Load(centerX, row);
        Vector256<float> cy = Load(centerY, row);
        Vector256<float> cz = Load(centerZ, row);
        Vector256<float> ex = Load(extentX, row);
        Vector256<float> ey = Load(extentY, row);
        Vector256<float> ez = Load(extentZ, row);
        foreach (ref readonly Plane plane in planes)
        {
            Vector3 n = plane.normal;
            Vector256<float> reach = cx * n.x + cy * n.y + cz * n.z;
            reach += ex * MathF.Abs(n.x) + ey * MathF.Abs(n.y) + ez * MathF.Abs(n.z);
            outside |= Vector256.LessThan(reach, Vector256.Create(-plane.distance)).AsUInt32();
        }
        return outside;
    }

    static Vector256<T> Load<T>(T[] column, int row) =>
        Vector256.LoadUnsafe(ref MemoryMarshal.GetArrayDataReference(column), (nuint)row);

    void Grow()
    {
        int capacity = Capacity * 2;
        Array.Resize(ref centerX, capacity);
        Array.Resize(ref centerY, capacity);
        Array.Resize(ref centerZ, capacity);
        Array.Resize(ref extentX, capacity);
        Array.Resize(ref extentY, capacity);
        Array.Resize(ref extentZ, capacity);
        Array.Resize(ref layerBits, capacity);
        Array.Resize(ref casterBits, capacity);
    }
}
