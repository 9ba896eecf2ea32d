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
    const int WindowSize = 512;

    static readonly int windowBytes = WindowSize * sizeof(ObjectData);
    static readonly StreamBuffer stream = new(1 << 19);
    static ObjectData* window;
    static int count;

    /// <summary>Gets or sets whether shaders are compiled to read the block.</summary>
    public static bool AreUsed { get; set; }

    /// <summary>Gets or sets whether the current program reads the block.</summary>
    public static bool AreRead { get; set; }

    /// <summary>Gets the GLSL definition that makes a vertex shader read the block.</summary>
    public static string Definition { get; } = $"#define DRAWN_OBJECTS {WindowSize}\n";

    /// <summary>
    /// Binds the block for the next draw. Returns how many of the instances it covers; the caller must draw the others
    /// separately.
    /// </summary>
    public static int Show(int first, int wanted)
    {
        if (!AreRead)
            return wanted;
        int shown = first / WindowSize;
        int end = Math.Min(first + wanted, (shown + 1) * WindowSize);
        if (stream.IsFresh)
            count = 0;
        if (count < end)
            AddUpTo(end);
        Bindings.Uniforms(Binding, stream.Buffer, stream.RegionStart + shown * windowBytes, windowBytes);
        return end - first;
    }

    static void AddUpTo(int end)
    {
        ReadOnlySpan<int> numbers = Streams.Instances.Written;
        ReadOnlySpan<ObjectData> objects = Streams.Objects.Written;
        while (count < end)
        {
            int place = count % WindowSize;
            if (place == 0)
                window = (ObjectData*)stream.Append(windowBytes, out _);
            ReadOnlySpan<int> added = numbers[count..Math.Min(end, count - place + WindowSize)];
            var room = new Span<ObjectData>(window + place, added.Length);
            for (int i = 0; i < room.Length; i++)
            {
                room[i] = objects[added[i]];
                room[i].Number = (uint)added[i];
            }
            count += added.Length;
        }
    }
}
