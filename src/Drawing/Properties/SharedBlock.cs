namespace Engine.Rendering;

/// <summary>
/// A uniform block that several programs declare identically. Its members are global properties. It is uploaded before a draw if
/// a value has changed. If a global buffer with the name of the block is set, it replaces the members.
/// </summary>
sealed unsafe class SharedBlock
{
    /// <summary>
    /// The position of a global property in a block. A property that is in several blocks has a linked list of members.
    /// </summary>
    public sealed record Member(SharedBlock Block, int Offset, UniformShape Shape, Member? Next)
    {
        public void Write(ValueKind kind, ReadOnlySpan<uint> value)
        {
            Shape.Write(Block.values.AsSpan(Offset), kind, value);
            Block.changed = true;
        }
    }

    static readonly Dictionary<string, SharedBlock> byName = [];

    readonly int property;
    readonly byte[] values;
    bool changed = true;
    long frame = -1;
    uint buffer;
    int offset;

    SharedBlock(string name, int size)
    {
        property = Shader.PropertyToID(name);
        values = new byte[size];
        Binding = DrawnObjects.Binding + 1 + byName.Count;
        byName.Add(name, this);
    }

    public int Size => values.Length;

    /// <summary>Gets the uniform buffer binding that all programs use for the block.</summary>
    public int Binding { get; }

    public static SharedBlock? Find(string name) => byName.GetValueOrDefault(name);

    public static SharedBlock Declare(string name, int size, ReadOnlySpan<(int Property, int Offset, UniformShape Shape)> members)
    {
        var block = new SharedBlock(name, size);
        foreach (var (property, at, shape) in members)
            Globals.AddMember(property, block, at, shape);
        return block;
    }

    public void Bind()
    {
        if (PropertyLookup.Resource<ComputeBuffer>(property, null, null, out _) is { } given)
        {
            Bindings.Uniforms(Binding, given.Use(), 0, values.Length);
            return;
        }
        if (changed || frame != Device.FrameNumber)
        {
            byte* memory = Streams.Uniforms.Allocate(values.Length, DeviceLimits.UniformAlignment, out offset);
            values.CopyTo(new Span<byte>(memory, values.Length));
            buffer = Streams.Uniforms.Buffer;
            frame = Device.FrameNumber;
            changed = false;
        }
        Bindings.Uniforms(Binding, buffer, offset, values.Length);
    }
}
