namespace Engine.Rendering;

/// <summary>
/// A second copy of the object data, in the order of the drawn instances. With software rendering, looking up the object in a
/// table takes longer than the rest of a vertex shader. Vertex shaders therefore read a uniform block that contains a section of
/// this copy.
/// </summary>
static unsafe class DrawnObjects
{
    public const string BlockName = "DrawnObjects";
    public const int Binding = MaterialLayout.Binding + 1;

    /// <summary>The number of objects per block. A uniform block has at most 64 KB.</summary>
    const int ObjectsPerBlock = 512;

    static readonly int blockSize = ObjectsPerBlock * sizeof(ObjectData);
    static readonly StreamBuffer stream = new(1 << 19);
    static ObjectData* block;
    static int writtenCount;

    /// <summary>Gets or sets whether shaders are compiled to read the block.</summary>
    public static bool IsEnabled { get; set; }

    /// <summary>Gets or sets whether the current program reads the block.</summary>
    public static bool AreReadByProgram { get; set; }

    /// <summary>Gets the GLSL definition that makes a vertex shader read the block.</summary>
    public static string Definition { get; } = $"#define DRAWN_OBJECTS {ObjectsPerBlock}\n";

    /// <summary>
    /// Binds the block for the next draw. Returns how many of the instances it covers; the caller must draw the others
    /// separately.
    /// </summary>
    public static int Bind(int first, int count)
    {
        if (!AreReadByProgram)
            return count;
        int blockIndex = first / ObjectsPerBlock;
        int end = Math.Min(first + count, (blockIndex + 1) * ObjectsPerBlock);
        if (stream.IsEmpty)
            writtenCount = 0;
        if (writtenCount < end)
            WriteUpTo(end);
        Bindings.BindUniforms(Binding, stream.Buffer, stream.RegionStart + blockIndex * blockSize, blockSize);
        return end - first;
    }

    static void WriteUpTo(int end)
    {
        ReadOnlySpan<int> objectIndices = Streams.Instances.WrittenRecords;
        ReadOnlySpan<ObjectData> objects = Streams.Objects.WrittenRecords;
        while (writtenCount < end)
        {
            int indexInBlock = writtenCount % ObjectsPerBlock;
            if (indexInBlock == 0)
                block = (ObjectData*)stream.Append(blockSize, out _);
            ReadOnlySpan<int> newIndices = objectIndices[
                writtenCount..Math.Min(end, writtenCount - indexInBlock + ObjectsPerBlock)
            ];
            var target = new Span<ObjectData>(block + indexInBlock, newIndices.Length);
            for (int i = 0; i < target.Length; i++)
            {
                target[i] = objects[newIndices[i]];
                target[i].Index = (uint)newIndices[i];
            }
            writtenCount += newIndices.Length;
        }
    }
}
