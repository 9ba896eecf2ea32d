using Interpreter.Binding;

namespace Modules.Dido;

/// <summary>
/// A queue of slices that is read as one sequence of bytes. Adding and removing slices does not copy their bytes; only a read
/// across the border between two slices does.
/// </summary>
[PyType("dido.Stream")]
public sealed partial class Stream
{
    readonly Queue<Slice> slices = new();

    /// <summary>The number of bytes of the first slice that were already removed.</summary>
    int firstOffset;

    long size;

    [Py]
    public Stream() { }

    [Py(Doc = "Returns the number of bytes.")]
    public long Size() => size;

    [Py(Doc = "Returns whether the stream is empty.")]
    public bool Empty() => size == 0;

    /// <summary>Gets the bytes in order, as one slice for each slice that was added.</summary>
    public IEnumerable<Slice> Slices
    {
        get
        {
            int offset = firstOffset;
            foreach (Slice slice in slices)
            {
                yield return offset == 0 ? slice : slice.GetRange(offset, slice.Size);
                offset = 0;
            }
        }
    }

    [Py(Doc = "Replaces the content.")]
    public void Set(Slice data)
    {
        Clear();
        Append(data);
    }

    [Py]
    public void Set(Stream stream)
    {
        if (stream == this)
            return;
        Clear();
        Extand(stream);
    }

    [Py(Doc = "Adds bytes at the end.")]
    public void Append(Slice data)
    {
        if (data.Size == 0)
            return;
        slices.Enqueue(data);
        size += data.Size;
    }

    /// <summary>Adds the bytes of another stream at the end. The other stream keeps its bytes.</summary>
    [Py(Doc = "Adds the bytes of another stream at the end.")]
    public void Extand(Stream stream)
    {
        foreach (Slice slice in stream == this ? [.. stream.Slices] : stream.Slices)
            Append(slice);
    }

    [Py(Doc = "Adds the bytes of another stream at the end.")]
    public void Consume(Stream stream) => Extand(stream);

    /// <summary>Returns the first bytes without removing them.</summary>
    [Py(Doc = "Returns the first bytes without removing them.")]
    public Slice Peek(long count = long.MaxValue)
    {
        int length = ClampCount(count);
        if (length == 0)
            return default;
        Slice first = slices.Peek();
        if (first.Size - firstOffset >= length)
            return first.GetRange(firstOffset, firstOffset + length);

        var result = Slice.Allocate(length, out Span<byte> target);
        foreach (Slice slice in Slices)
        {
            var chunk = slice.Span[..Math.Min(slice.Size, target.Length)];
            chunk.CopyTo(target);
            target = target[chunk.Length..];
            if (target.IsEmpty)
                break;
        }
        return result;
    }

    [Py(Doc = "Returns the first bytes without removing them.")]
    public Slice Get(long count = long.MaxValue) => Peek(count);

    [Py("__bytes__")]
    public Slice ToBytes() => Peek();

    [Py(Doc = "Removes the first bytes and returns them.")]
    public Slice Take(long count = long.MaxValue)
    {
        Slice data = Peek(count);
        Ignore(data.Size);
        return data;
    }

    /// <summary>Removes the first bytes.</summary>
    [Py(Doc = "Removes the first bytes.")]
    public void Ignore(long count = long.MaxValue)
    {
        if (count >= size)
        {
            Clear();
            return;
        }
        if (count <= 0)
            return;
        size -= count;
        while (count >= slices.Peek().Size - firstOffset)
        {
            count -= slices.Dequeue().Size - firstOffset;
            firstOffset = 0;
        }
        firstOffset += (int)count;
    }

    void Clear()
    {
        slices.Clear();
        firstOffset = 0;
        size = 0;
    }

    int ClampCount(long count) => checked((int)Math.Clamp(count, 0, size));
}
