using System.Runtime.CompilerServices;

namespace Engine.Rendering;

/// <summary>
/// A command of a command buffer. Commands are unmanaged structs; the list stores the objects that they use and returns an index
/// for each.
/// </summary>
interface ICommand<T>
    where T : unmanaged, ICommand<T>
{
    /// <param name="data">The data that was recorded in addition to the fields of the command.</param>
    static abstract void Run(in T command, CommandList list, ReadOnlySpan<byte> data);
}

/// <summary>
/// A list of commands in contiguous memory. Each command follows a header with the address of the method that runs it. The memory
/// is kept when the list is cleared, so recording a similar frame does not allocate.
/// </summary>
sealed unsafe class CommandList
{
    struct Header
    {
        public delegate* <byte*, int, CommandList, void> Run;
        public int Size;
        public int DataBytes;
    }

    readonly List<MaterialPropertyBlock> blocks = [];
    byte[] memory = GC.AllocateUninitializedArray<byte>(1024, pinned: true);
    object?[] objects = new object?[32];
    int objectCount;
    int blockCount;

    /// <summary>Gets the number of recorded bytes, which is also the offset of the next command.</summary>
    public int Length { get; private set; }

    public void Add<T>(in T command, ReadOnlySpan<byte> data = default)
        where T : unmanaged, ICommand<T>
    {
        int size = sizeof(Header) + Aligned(sizeof(T)) + Aligned(data.Length);
        if (Length + size > memory.Length)
            Grow(Length + size);
        fixed (byte* start = &memory[Length])
        {
            *(Header*)start = new()
            {
                Run = &Run<T>,
                Size = size,
                DataBytes = data.Length,
            };
            Unsafe.WriteUnaligned(start + sizeof(Header), command);
            data.CopyTo(new(start + sizeof(Header) + Aligned(sizeof(T)), data.Length));
        }
        Length += size;
    }

    /// <summary>Stores an object until the list is cleared and returns its index, or -1 for null.</summary>
    public int Keep(object? o)
    {
        if (o is null)
            return -1;
        if (objectCount > 0 && ReferenceEquals(objects[objectCount - 1], o))
            return objectCount - 1;
        if (objectCount == objects.Length)
            Array.Resize(ref objects, objectCount * 2);
        objects[objectCount] = o;
        return objectCount++;
    }

    /// <summary>
    /// Stores a copy of a property block, because callers reuse one block for many draws. Returns its index, or -1 if it is null
    /// or empty.
    /// </summary>
    public int KeepCopy(MaterialPropertyBlock? block)
    {
        if (block is null || block.isEmpty)
            return -1;
        if (blockCount == blocks.Count)
            blocks.Add(new());
        MaterialPropertyBlock copy = blocks[blockCount++];
        copy.Values.Clear();
        copy.Values.CopyFrom(block.Values);
        return Keep(copy);
    }

    public T Get<T>(int number)
        where T : class => Unsafe.As<T>(objects[number])!;

    public T? Find<T>(int number)
        where T : class => number < 0 ? null : Get<T>(number);

    public void Run(int from, int to)
    {
        fixed (byte* start = memory)
            for (byte* at = start + from; at < start + to; at += ((Header*)at)->Size)
                ((Header*)at)->Run(at + sizeof(Header), ((Header*)at)->DataBytes, this);
    }

    public void Clear()
    {
        Array.Clear(objects, 0, objectCount);
        Length = objectCount = blockCount = 0;
    }

    static void Run<T>(byte* command, int dataBytes, CommandList list)
        where T : unmanaged, ICommand<T> => T.Run(in *(T*)command, list, new(command + Aligned(sizeof(T)), dataBytes));

    static int Aligned(int bytes) => (bytes + 7) & ~7;

    void Grow(int needed)
    {
        var larger = GC.AllocateUninitializedArray<byte>(Math.Max(needed, memory.Length * 2), pinned: true);
        memory.AsSpan(0, Length).CopyTo(larger);
        memory = larger;
    }
}
