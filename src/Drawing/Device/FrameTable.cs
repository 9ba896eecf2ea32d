using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>The part of <see cref="FrameTable{T}"/> that does not depend on the record type.</summary>
abstract class FrameTable
{
    static readonly Dictionary<string, FrameTable> tablesByName = [];
    static int lastBinding;

    private protected readonly StreamBuffer Stream;

    private protected FrameTable(string name, int regionSize)
    {
        Stream = new(regionSize);
        Binding = lastBinding++;
        tablesByName.Add(name, this);
    }

    /// <summary>Gets the shader storage binding that all programs use for the table.</summary>
    public int Binding { get; }

    public static FrameTable? Find(string blockName)
    {
        _ = Streams.Objects; // Accessing a table runs the static constructor, which creates all tables.
        return tablesByName.GetValueOrDefault(blockName);
    }

    public void Bind()
    {
        if (Stream.IsEmpty)
            WriteNeutralRecord();
        Bindings.BindStorage(Binding, Stream.Buffer, Stream.RegionStart, Stream.RegionSize);
    }

    private protected abstract void WriteNeutralRecord();
}

/// <summary>
/// A list of records that is rewritten in each frame. Shaders read it as the storage block with the same name. Entry 0 always
/// exists and contains the neutral value.
/// </summary>
sealed unsafe class FrameTable<T>(string name, T neutral, int capacity = 1024) : FrameTable(name, GetRegionSize(capacity))
    where T : unmanaged
{
    public T Neutral => neutral;

    static int GetRegionSize(int capacity) => (int)System.Numerics.BitOperations.RoundUpToPowerOf2((uint)(capacity * sizeof(T)));

    /// <summary>
    /// Adds records. The caller must write them in order and not read them, because the memory may be on the GPU. The span is
    /// valid until the next call.
    /// </summary>
    public Span<T> Add(int count, out int first)
    {
        if (Stream.IsEmpty)
            WriteNeutralRecord();
        byte* memory = Stream.Append(count * sizeof(T), out int offset);
        first = offset / sizeof(T);
        return new(memory, count);
    }

    /// <summary>
    /// Gets the records that this frame has written. Only read them with software rendering, where they are in main memory.
    /// </summary>
    public ReadOnlySpan<T> WrittenRecords => MemoryMarshal.Cast<byte, T>(Stream.WrittenData);

    private protected override void WriteNeutralRecord() => Unsafe.WriteUnaligned(Stream.Append(sizeof(T), out _), neutral);
}
