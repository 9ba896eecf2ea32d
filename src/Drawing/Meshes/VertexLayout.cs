using Engine.Rendering;
using Silk.NET.OpenGL;

namespace Engine;

/// <summary>Specifies a vertex attribute. The numbers are the locations in content/shaders/include/Vertex.glsl.</summary>
public enum VertexChannel
{
    Position = 0,
    Normal = 1,
    Tangent = 2,
    Color = 3,
    UV0 = 4,
    UV1 = 5,
    UV2 = 6,
    UV3 = 7,
    UV4 = 8,
    UV5 = 9,
    UV6 = 10,
    UV7 = 11,
    BoneWeights = 12,
    BoneIndices = 13,
}

/// <summary>
/// The memory layout of a vertex: a sequence of channels without gaps, each in its own format. Use
/// <see cref="GraphicsFormat.R8G8B8A8_UNorm"/> for a color of four bytes.
/// </summary>
public sealed class VertexLayout
{
    /// <summary>The attribute location of the position in the previous frame, which shaders for motion vectors read.</summary>
    internal const uint PreviousPosition = 14;

    readonly Attribute[] attributes;

    public VertexLayout(params ReadOnlySpan<(VertexChannel channel, GraphicsFormat format)> channels)
    {
        attributes = new Attribute[channels.Length];
        for (int i = 0; i < channels.Length; i++)
        {
            var (channel, format) = channels[i];
            attributes[i] = Attribute.Create(channel, format, Stride);
            Stride += FormatInfo.Get(format).BlockBytes;
        }
    }

    /// <summary>Creates the layout for the channels of a mesh, with 32 bits for each component.</summary>
    internal VertexLayout(VertexChannels channels)
    {
        var configured = new List<Attribute>();
        for (int channel = 0; channel < VertexChannels.Count; channel++)
        {
            int components = channels.GetComponentCount(channel);
            if (components == 0)
                continue;
            bool isInteger = channel == VertexChannels.BoneIndices;
            VertexAttribType type = isInteger ? VertexAttribType.UnsignedInt : VertexAttribType.Float;
            configured.Add(new((uint)channel, components, type, false, isInteger, (uint)Stride));
            Stride += components * 4;
        }
        attributes = [.. configured];
    }

    /// <summary>Gets a hash code that is equal for equal layouts.</summary>
    internal int LayoutHash => field != 0 ? field : field = attributes.Aggregate(1, HashCode.Combine);

    /// <summary>Gets the size of a vertex in bytes.</summary>
    public int Stride { get; }

    /// <summary>Configures a vertex array to read the channels from one of its buffer bindings.</summary>
    internal void Connect(uint vertexArray, uint binding)
    {
        foreach (ref readonly Attribute attribute in attributes.AsSpan())
            attribute.Connect(vertexArray, attribute.Location, binding);
        ConnectPreviousPosition(vertexArray, binding);
    }

    /// <summary>
    /// Configures a vertex array to read the positions of the previous frame from a buffer with the same layout.
    /// </summary>
    internal void ConnectPreviousPosition(uint vertexArray, uint binding)
    {
        foreach (ref readonly Attribute attribute in attributes.AsSpan())
            if (attribute.Location == (uint)VertexChannel.Position)
                attribute.Connect(vertexArray, PreviousPosition, binding);
    }

    internal static void DisconnectAll(uint vertexArray)
    {
        for (uint location = 0; location <= PreviousPosition; location++)
            Device.Gl.DisableVertexArrayAttrib(vertexArray, location);
    }

    readonly record struct Attribute(
        uint Location,
        int Components,
        VertexAttribType Type,
        bool IsNormalized,
        bool IsInteger,
        uint Offset
    )
    {
        public static Attribute Create(VertexChannel channel, GraphicsFormat format, int offset)
        {
            var info = FormatInfo.Get(format);
            bool isFloat = info.Type is PixelType.Float or PixelType.HalfFloat;
            bool isSupported =
                isFloat || info.Type is >= PixelType.Byte and <= PixelType.UnsignedInt or PixelType.UnsignedInt2101010Rev;
            if (!isSupported || info.IsSrgb || info.Class is not (FormatClass.Color or FormatClass.Integer))
                throw new NotSupportedException($"Vertices cannot have the format {format}.");
            bool isInteger = info.Class == FormatClass.Integer;
            return new(
                (uint)channel,
                info.Channels,
                (VertexAttribType)info.Type,
                !isFloat && !isInteger,
                isInteger,
                (uint)offset
            );
        }

        public void Connect(uint vertexArray, uint location, uint binding)
        {
            GL gl = Device.Gl;
            gl.EnableVertexArrayAttrib(vertexArray, location);
            gl.VertexArrayAttribBinding(vertexArray, location, binding);
            if (IsInteger)
                gl.VertexArrayAttribIFormat(vertexArray, location, Components, (VertexAttribIType)Type, Offset);
            else
                gl.VertexArrayAttribFormat(vertexArray, location, Components, Type, IsNormalized, Offset);
        }
    }
}
