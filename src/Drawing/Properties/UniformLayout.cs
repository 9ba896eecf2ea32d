using System.Runtime.InteropServices;

namespace Engine.Rendering;

enum UniformNumberType : byte
{
    Float,
    Int,
    UInt,
}

/// <summary>
/// The memory layout of a number, vector or matrix, or an array of them, in a uniform block or a plain uniform.
/// </summary>
/// <param name="Columns">The number of columns, which is 1 except for matrices.</param>
/// <param name="Count">The number of array elements, or 1 for a single value.</param>
/// <param name="Stride">The number of bytes from one element to the next.</param>
/// <param name="ColumnStride">The number of bytes from one column to the next.</param>
readonly record struct UniformLayout(UniformNumberType NumberType, int Rows, int Columns, int Count, int Stride, int ColumnStride)
{
    public int Size => (Count - 1) * Stride + (Columns - 1) * ColumnStride + Rows * 4;

    /// <summary>
    /// Writes a value to memory. Missing components are left unchanged and extra components are dropped. A single number is
    /// converted to the declared type; arrays are copied bit by bit.
    /// </summary>
    public void Write(Span<byte> target, ValueKind kind, ReadOnlySpan<uint> value)
    {
        var (rows, columns) = kind switch
        {
            ValueKind.Vector => (4, 1),
            ValueKind.Matrix => (4, 4),
            _ => (1, 1),
        };
        if (value.Length == 1)
        {
            if (Rows == 1)
                MemoryMarshal.Write(target, Convert(kind, value[0]));
            else
                MemoryMarshal.Write(target, value[0]);
            return;
        }
        int elements = Math.Min(value.Length / (rows * columns), Count);
        if (rows == Rows && columns == Columns && ColumnStride == rows * 4 && Stride == columns * ColumnStride)
        {
            MemoryMarshal.AsBytes(value[..(elements * rows * columns)]).CopyTo(target);
            return;
        }
        int copiedSize = Math.Min(rows, Rows) * 4;
        for (int i = 0; i < elements; i++)
        for (int column = 0; column < Math.Min(columns, Columns); column++)
            MemoryMarshal
                .AsBytes(value.Slice((i * columns + column) * rows, rows))[..copiedSize]
                .CopyTo(target[(i * Stride + column * ColumnStride)..]);
    }

    uint Convert(ValueKind kind, uint bits) =>
        (kind, NumberType) switch
        {
            (ValueKind.Int, UniformNumberType.Float) => BitConverter.SingleToUInt32Bits((int)bits),
            (ValueKind.Float, UniformNumberType.Int or UniformNumberType.UInt) => (uint)
                (int)BitConverter.UInt32BitsToSingle(bits),
            _ => bits,
        };
}
