using System.Numerics;

namespace Engine.Rendering;

/// <summary>A piece of device memory that the program writes straight into.</summary>
readonly unsafe record struct MeshBlock(uint Buffer, int Offset, int Size, nint Memory)
{
    public Span<T> Room<T>(int count)
        where T : unmanaged => new((void*)Memory, count);
}

/// <summary>
/// The memory of meshes that the program writes itself, in blocks that are kept for as long as the mesh shows them. Sizes are
/// powers of two, so that a block that is given back fits the next one who asks; it rests until the device is done with the
/// frame.
/// </summary>
static unsafe class MeshMemory
{
    const int SmallestBlock = 256;
    const int BufferSize = 1 << 20;

    /// <summary>Larger blocks have a buffer to themselves.</summary>
    const int LargestShared = BufferSize / 4;

    static readonly Stack<MeshBlock>[] free = Lists<Stack<MeshBlock>>(32);
    static readonly Stack<MeshBlock>[] resting = Lists<Stack<MeshBlock>>(FramePace.Frames);
    static uint buffer;
    static byte* memory;
    static int used = BufferSize;

    public static MeshBlock Take(int bytes)
    {
        int size = (int)BitOperations.RoundUpToPowerOf2((uint)Math.Max(bytes, SmallestBlock));
        if (free[BitOperations.Log2((uint)size)].TryPop(out MeshBlock block))
            return block;
        if (size > LargestShared)
        {
            uint own = MappedBuffer.Create(size, out byte* ownMemory);
            return new(own, 0, size, (nint)ownMemory);
        }
        if (used + size > BufferSize)
        {
            buffer = MappedBuffer.Create(BufferSize, out memory);
            used = 0;
        }
        block = new(buffer, used, size, (nint)(memory + used));
        used += size;
        return block;
    }

    /// <summary>What the block holds can still be drawn until the frame ends.</summary>
    public static void GiveBack(MeshBlock block)
    {
        if (block.Buffer != 0)
            resting[FramePace.Place].Push(block);
    }

    /// <summary>The device is done with the frame whose place the new one takes.</summary>
    public static void EndFrame()
    {
        while (resting[FramePace.Place].TryPop(out MeshBlock block))
            free[BitOperations.Log2((uint)block.Size)].Push(block);
    }

    static T[] Lists<T>(int count)
        where T : new()
    {
        var lists = new T[count];
        foreach (ref T list in lists.AsSpan())
            list = new();
        return lists;
    }
}
