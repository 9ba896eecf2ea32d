using System.Runtime.CompilerServices;

namespace Engine.Rendering;

/// <summary>
/// A command of a <see cref="CommandBuffer"/>. Commands are unmanaged structs and refer to objects by the index that
/// <see cref="CommandList.AddObject"/> has returned.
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
        public int DataSize;
    }

    readonly List<MaterialPropertyBlock> propertyBlocks = [];
    byte[] memory = GC.AllocateUninitializedArray<byte>(1024, pinned: true);
    object?[] objects = new object?[32];
    int objectCount;
    int blockCount;

    /// <summary>Gets the number of recorded bytes, which is also the offset of the next command.</summary>
    public int Length { get; private set; }

    public void Add<T>(in T command, ReadOnlySpan<byte> data = default)
        where T : unmanaged, ICommand<T>
    {
        int size = sizeof(Header) + Align(sizeof(T)) + Align(data.Length);
        if (Length + size > memory.Length)
            Grow(Length + size);
        fixed (byte* start = &memory[Length])
        {
            *(Header*)start = new()
            {
                Run = &Run<T>,
                Size = size,
                DataSize = data.Length,
            };
            Unsafe.WriteUnaligned(start + sizeof(Header), command);
            data.CopyTo(new(start + sizeof(Header) + Align(sizeof(T)), data.Length));
        }
        Length += size;
    }

    /// <summary>Stores an object until the list is cleared and returns its index, or -1 for null.</summary>
    public int AddObject(object? o)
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
    public int AddCopy(MaterialPropertyBlock? block)
    {
        if (block is null || block.isEmpty)
            return -1;
        if (blockCount == propertyBlocks.Count)
            propertyBlocks.Add(new());
        MaterialPropertyBlock copy = propertyBlocks[blockCount++];
        copy.Values.Clear();
        copy.Values.CopyFrom(block.Values);
        return AddObject(copy);
    }

    public T Get<T>(int index)
        where T : class => Unsafe.As<T>(objects[index])!;

    public T? GetOrNull<T>(int index)
        where T : class => index < 0 ? null : Get<T>(index);

    public void Run(int from, int to)
    {
        fixed (byte* start = memory)
            for (byte* command = start + from; command < start + to; command += ((Header*)command)->Size)
                ((Header*)command)->Run(command + sizeof(Header), ((Header*)command)->DataSize, this);
    }

    public void Clear()
    {
        Array.Clear(objects, 0, objectCount);
        Length = objectCount = blockCount = 0;
    }

    static void Run<T>(byte* command, int dataSize, CommandList list)
        where T : unmanaged, ICommand<T> => T.Run(in *(T*)command, list, new(command + Align(sizeof(T)), dataSize));

    static int Align(int size) => (size + 7) & ~7;

    void Grow(int minSize)
    {
        var newMemory = GC.AllocateUninitializedArray<byte>(Math.Max(minSize, memory.Length * 2), pinned: true);
        memory.AsSpan(0, Length).CopyTo(newMemory);
        memory = newMemory;
    }
}
