using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>The inputs of a program.</summary>
sealed class ProgramInputs
{
    public required FrameTable[] Tables { get; init; }
    public required SharedBlock[] Blocks { get; init; }
    public required UniformInput[] Uniforms { get; init; }
    public required TextureInput[] Textures { get; init; }
    public required ImageInput[] Images { get; init; }
    public required BufferInput[] Buffers { get; init; }
    public required bool ReadsMaterial { get; init; }
    public required bool ReadsDrawnObjects { get; init; }
    public required int SwitchesLocation { get; init; }

    /// <summary>Gets whether the program can write to images or storage buffers.</summary>
    public bool Writes { get; init; }
}

/// <summary>A uniform outside of uniform blocks.</summary>
sealed class UniformInput(uint program, int property, int location, UniformShape shape)
{
    readonly byte[] current = new byte[shape.Bytes];
    readonly byte[] wanted = new byte[shape.Bytes];

    public unsafe void Set(PropertySheet? first, PropertySheet? second)
    {
        if (PropertyLookup.Number(property, first, second, out var kind, out var value))
            shape.Write(wanted, kind, value);
        else
            Array.Clear(wanted);
        if (wanted.AsSpan().SequenceEqual(current))
            return;
        wanted.CopyTo(current, 0);
        GL gl = Device.Gl;
        uint count = (uint)shape.Count;
        fixed (byte* data = current)
        {
            switch (shape.Number, shape.Rows, shape.Columns)
            {
                case (UniformNumber.Float, 1, 1):
                    gl.ProgramUniform1(program, location, count, (float*)data);
                    break;
                case (UniformNumber.Float, 2, 1):
                    gl.ProgramUniform2(program, location, count, (float*)data);
                    break;
                case (UniformNumber.Float, 3, 1):
                    gl.ProgramUniform3(program, location, count, (float*)data);
                    break;
                case (UniformNumber.Float, 4, 1):
                    gl.ProgramUniform4(program, location, count, (float*)data);
                    break;
                case (UniformNumber.Float, 3, 3):
                    gl.ProgramUniformMatrix3(program, location, count, false, (float*)data);
                    break;
                case (UniformNumber.Float, 4, 4):
                    gl.ProgramUniformMatrix4(program, location, count, false, (float*)data);
                    break;
                case (UniformNumber.Int, 1, 1):
                    gl.ProgramUniform1(program, location, count, (int*)data);
                    break;
                case (UniformNumber.Int, 2, 1):
                    gl.ProgramUniform2(program, location, count, (int*)data);
                    break;
                case (UniformNumber.Int, 3, 1):
                    gl.ProgramUniform3(program, location, count, (int*)data);
                    break;
                case (UniformNumber.Int, 4, 1):
                    gl.ProgramUniform4(program, location, count, (int*)data);
                    break;
                case (UniformNumber.UInt, 1, 1):
                    gl.ProgramUniform1(program, location, count, (uint*)data);
                    break;
                case (UniformNumber.UInt, 2, 1):
                    gl.ProgramUniform2(program, location, count, (uint*)data);
                    break;
                case (UniformNumber.UInt, 3, 1):
                    gl.ProgramUniform3(program, location, count, (uint*)data);
                    break;
                case (UniformNumber.UInt, 4, 1):
                    gl.ProgramUniform4(program, location, count, (uint*)data);
                    break;
                default:
                    throw new NotSupportedException(
                        $"Uniforms with the type {shape.Number} {shape.Columns}x{shape.Rows} are not supported."
                    );
            }
        }
    }
}

/// <summary>
/// A texture sampler. <paramref name="Default"/> is the name of the texture that the shader declares as the default.
/// </summary>
readonly record struct TextureInput(
    int Property,
    int Location,
    int Unit,
    TextureDimension Dimension,
    bool Integers,
    bool Compares,
    string Default
)
{
    /// <summary>Binds the texture. Returns a hash code of its format that can influence how drivers compile shaders.</summary>
    public int Bind(PropertySheet? first, PropertySheet? second)
    {
        Texture texture = Find(first, second, out uint sampler);
        return Bind(texture, sampler);
    }

    public int Bind(Texture texture, uint sampler)
    {
        Bindings.Texture(Unit, texture.Use(), sampler);
        DrawBatch.AddBoundTexture(texture);
        return HashCode.Combine(texture.FormNumber, sampler);
    }

    public TextureForm FormOf(PropertySheet? first, PropertySheet? second, out uint sampler) =>
        Find(first, second, out sampler).Form;

    public Texture Find(PropertySheet? first, PropertySheet? second, out uint sampler)
    {
        var texture = PropertyLookup.Resource<Texture>(Property, first, second, out int mip);
        if (texture is null || texture.dimension != Dimension)
            texture =
                Dimension == TextureDimension.Tex2D && DefaultTextures.Named(Default) is { } named
                    ? named
                    : DefaultTextures.For(Dimension, Integers, Compares, Default);
        sampler =
            Compares ? texture.CompareSampler
            : mip == PropertySheet.EndsAtEdges ? texture.EdgeSampler
            : texture.Sampler;
        return texture;
    }
}

/// <summary>An image that the program reads or writes per texel.</summary>
readonly record struct ImageInput(int Property, int Location, int Unit, BufferAccessARB Access)
{
    public void Settle(PropertySheet? first, PropertySheet? second) =>
        PropertyLookup.Resource<Texture>(Property, first, second, out _)?.Use();

    public void Bind(PropertySheet? first, PropertySheet? second, long run)
    {
        // Without a texture, writes have no effect.
        if (PropertyLookup.Resource<Texture>(Property, first, second, out int mip) is not { } texture)
        {
            Device.Gl.BindImageTexture((uint)Unit, 0, 0, false, 0, Access, InternalFormat.Rgba8);
            return;
        }
        DrawBatch.AddBoundTexture(texture);
        Bind(texture.Handle, mip, texture.dimension, texture.SampledFormat);
        if (Access == BufferAccessARB.ReadOnly)
            return;
        texture.ShaderWrite = run;
        (texture as RenderTexture)?.MarkWritten();
    }

    public void Bind(uint texture, int mip, TextureDimension dimension, GraphicsFormat format) =>
        Device.Gl.BindImageTexture(
            (uint)Unit,
            texture,
            mip,
            dimension != TextureDimension.Tex2D,
            0,
            Access,
            (InternalFormat)FormatInfo.Of(format).Internal
        );

    /// <summary>Returns the format of the texture, or null if none is set.</summary>
    public TextureForm? FormOf(PropertySheet? first, PropertySheet? second) =>
        PropertyLookup.Resource<Texture>(Property, first, second, out _)?.Form;
}

/// <summary>A storage block whose content is the <see cref="ComputeBuffer"/> with the same name.</summary>
readonly record struct BufferInput(int Property, int Binding, bool Writes)
{
    static uint nothing;

    public void Settle(PropertySheet? first, PropertySheet? second) =>
        PropertyLookup.Resource<ComputeBuffer>(Property, first, second, out _)?.Use();

    public void Bind(PropertySheet? first, PropertySheet? second, long run)
    {
        if (PropertyLookup.Resource<ComputeBuffer>(Property, first, second, out _) is not { } buffer)
        {
            // Drivers may crash if a storage block has no buffer.
            Bindings.Storage(Binding, nothing != 0 ? nothing : nothing = Zeros(), 0, 256);
            return;
        }
        Bindings.Storage(Binding, buffer.Use(), 0, buffer.Bytes);
        if (Writes)
            buffer.ShaderWrite = run;
    }

    static uint Zeros()
    {
        uint buffer = Device.Gl.CreateBuffer();
        Device.Gl.NamedBufferStorage<byte>(buffer, 256, new byte[256], BufferStorageMask.None);
        return buffer;
    }
}
