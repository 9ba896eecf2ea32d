using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>What a program needs of a table without knowing what is in it.</summary>
abstract class FrameTable
{
    static readonly Dictionary<string, FrameTable> byName = [];
    static int lastBinding;

    private protected readonly StreamBuffer Stream;

    private protected FrameTable(string name, int regionSize)
    {
        Stream = new(regionSize);
        Binding = lastBinding++;
        byName.Add(name, this);
    }

    /// <summary>The storage binding that every program finds the table at.</summary>
    public int Binding { get; }

    public static FrameTable? Find(string blockName)
    {
        _ = Streams.Objects; // Makes the tables, should this be their first use.
        return byName.GetValueOrDefault(blockName);
    }

    public void Bind()
    {
        if (Stream.IsFresh)
            Begin();
        Bindings.Storage(Binding, Stream.Buffer, Stream.RegionStart, Stream.RegionSize);
    }

    private protected abstract void Begin();
}

/// <summary>
/// A list of records that is written anew each frame and that shaders read as the storage block of the same name. Entry 0
/// is always there and holds the neutral value.
/// </summary>
sealed unsafe class FrameTable<T>(string name, T neutral, int capacity = 1024) : FrameTable(name, Size(capacity))
    where T : unmanaged
{
    public T Neutral => neutral;

    static int Size(int capacity) => (int)System.Numerics.BitOperations.RoundUpToPowerOf2((uint)(capacity * sizeof(T)));

    /// <summary>
    /// Room for records, to be written front to back and never read: the memory may belong to the device. The span is
    /// good until the next call.
    /// </summary>
    public Span<T> Add(int count, out int first)
    {
        if (Stream.IsFresh)
            Begin();
        byte* memory = Stream.Append(count * sizeof(T), out int offset);
        first = offset / sizeof(T);
        return new(memory, count);
    }

    /// <summary>What the frame has written so far: to be read only where the processor draws, whose memory it is.</summary>
    public ReadOnlySpan<T> Written => MemoryMarshal.Cast<byte, T>(Stream.Written);

    private protected override void Begin() => Unsafe.WriteUnaligned(Stream.Append(sizeof(T), out _), neutral);
}
