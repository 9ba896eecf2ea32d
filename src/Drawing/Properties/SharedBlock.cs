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
    public sealed record Member(SharedBlock Block, int Offset, UniformLayout Layout, Member? Next)
    {
        public void Write(ValueKind kind, ReadOnlySpan<uint> value)
        {
            Layout.Write(Block.values.AsSpan(Offset), kind, value);
            Block.isChanged = true;
        }
    }

    static readonly Dictionary<string, SharedBlock> blocksByName = [];

    readonly int property;
    readonly byte[] values;
    bool isChanged = true;
    long frame = -1;
    uint buffer;
    int offset;

    SharedBlock(string name, int size)
    {
        property = Shader.PropertyToID(name);
        values = new byte[size];
        Binding = DrawnObjects.Binding + 1 + blocksByName.Count;
        blocksByName.Add(name, this);
    }

    public int Size => values.Length;

    /// <summary>Gets the uniform buffer binding that all programs use for the block.</summary>
    public int Binding { get; }

    public static SharedBlock? Find(string name) => blocksByName.GetValueOrDefault(name);

    public static SharedBlock Declare(
        string name,
        int size,
        ReadOnlySpan<(int Property, int Offset, UniformLayout Layout)> members
    )
    {
        var block = new SharedBlock(name, size);
        foreach (var (property, memberOffset, layout) in members)
            Globals.AddMember(property, block, memberOffset, layout);
        return block;
    }

    public void Bind()
    {
        if (PropertyLookup.GetResource<ComputeBuffer>(property, null, null, out _) is { } globalBuffer)
        {
            Bindings.BindUniforms(Binding, globalBuffer.Use(), 0, values.Length);
            return;
        }
        if (isChanged || frame != Device.FrameNumber)
        {
            byte* memory = Streams.Uniforms.Allocate(values.Length, DeviceLimits.UniformAlignment, out offset);
            values.CopyTo(new Span<byte>(memory, values.Length));
            buffer = Streams.Uniforms.Buffer;
            frame = Device.FrameNumber;
            isChanged = false;
        }
        Bindings.BindUniforms(Binding, buffer, offset, values.Length);
    }
}
