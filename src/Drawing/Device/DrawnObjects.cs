namespace Engine.Rendering;

/// <summary>
/// The objects of all instances once more, in the order in which those are drawn. Where the processor draws, a vertex shader that looks
/// something up in a table takes longer for that than for all the rest. There it reads a uniform block, which shows a window of them.
/// </summary>
static unsafe class DrawnObjects
{
    public const string BlockName = "DrawnObjects";
    public const int Binding = MaterialLayout.Binding + 1;

    /// <summary>A block has 64 kilobytes at most.</summary>
    const int WindowSize = 512;

    static readonly int windowBytes = WindowSize * sizeof(ObjectData);
    static readonly StreamBuffer stream = new(1 << 19);
    static ObjectData* window;
    static int count;

    /// <summary>Whether shaders are compiled to read the block.</summary>
    public static bool AreUsed { get; set; }

    /// <summary>The current program reads it.</summary>
    public static bool AreRead { get; set; }

    /// <summary>Tells a vertex shader to read it.</summary>
    public static string Definition { get; } = $"#define DRAWN_OBJECTS {WindowSize}\n";

    /// <summary>Shows the next draw its instances, or as many of the first ones as it can see at once, and returns how many.</summary>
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
