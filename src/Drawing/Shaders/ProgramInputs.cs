/*
 * Resolves the inputs of a linked program to values and hands them to OpenGL. ProgramReflection
 * creates the inputs once per program and fixes their locations, units and bindings; afterwards
 * each input looks its property up in the two sheets that the caller passes. Numbers are uploaded
 * only when they change, while textures, images and buffers are bound on each call and fall back
 * to a substitute or an empty binding if nothing is set. For images and buffers, AddBarrier is a
 * separate step for the caller to run ahead of Bind, and Bind then stores the caller's run number
 * on resources that the program can write.
 */
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>The inputs that a linked program declares, with their assigned bindings.</summary>
sealed class ProgramInputs
{
    public required FrameTable[] Tables { get; init; }
    public required SharedBlock[] Blocks { get; init; }
    /// <summary>
    /// Excludes members of uniform blocks and the switches uniform, whose location is in
    /// SwitchesLocation.
    /// </summary>
    public required UniformInput[] Uniforms { get; init; }
    public required TextureInput[] Textures { get; init; }
    public required ImageInput[] Images { get; init; }
    /// <summary>
    /// The block at index i has the binding 8 + i, because ProgramReflection numbers the buffers
    /// after the frame tables.
    /// </summary>
    public required BufferInput[] Buffers { get; init; }
    public required bool ReadsMaterial { get; init; }
    public required bool ReadsDrawnObjects { get; init; }
    /// <summary>
    /// It is -1 if the program has no active switches uniform.
    /// </summary>
    public required int SwitchesLocation { get; init; }

    /// <summary>Gets whether the program can write to images or storage buffers.</summary>
    public bool Writes { get; init; }
}

/// <summary>A uniform outside of uniform blocks.</summary>
sealed class UniformInput(uint program, int property, int location, UniformLayout layout)
{
    /// <summary>
    /// Mirrors what the program holds. It starts with zeros, which is also what OpenGL gives a
    /// uniform without an initializer when linking, so a first value of zero needs no upload. Code
    /// that sets the same uniform elsewhere would make the mirror stale.
    /// </summary>
    readonly byte[] uploadedData = new byte[layout.Size];
    /// <summary>
    /// Reused by each call to avoid allocations, so one instance must not be set from two threads
    /// at once.
    /// </summary>
    readonly byte[] newData = new byte[layout.Size];

    /// <summary>
    /// Converts the property to the bytes that the uniform expects and uploads them if they differ
    /// from the last upload. The ProgramUniform calls name the program, so it need not be the
    /// current one.
    /// </summary>
    public unsafe void Set(PropertySheet? firstSheet, PropertySheet? secondSheet)
    {
        if (PropertyLookup.TryGetNumber(property, firstSheet, secondSheet, out var kind, out var value))
            layout.Write(newData, kind, value);
        else
            Array.Clear(newData);
        // Comparing bytes covers all types and whole arrays with one test.
        if (newData.AsSpan().SequenceEqual(uploadedData))
            return;
        newData.CopyTo(uploadedData, 0);
        GL gl = Device.Gl;
        uint count = (uint)layout.Count;
        fixed (byte* data = uploadedData)
        {
            // A vector has one column, so a vec3 is (3, 1) and a mat3 is (3, 3). The data must be
            // packed without padding, which ReadUniform ensures through the strides it sets.
            switch (layout.NumberType, layout.Rows, layout.Columns)
            {
                case (UniformNumberType.Float, 1, 1):
                    gl.ProgramUniform1(program, location, count, (float*)data);
                    break;
                case (UniformNumberType.Float, 2, 1):
                    gl.ProgramUniform2(program, location, count, (float*)data);
                    break;
                case (UniformNumberType.Float, 3, 1):
                    gl.ProgramUniform3(program, location, count, (float*)data);
                    break;
                case (UniformNumberType.Float, 4, 1):
                    gl.ProgramUniform4(program, location, count, (float*)data);
                    break;
                case (UniformNumberType.Float, 3, 3):
                    // False means that the data is already in column-major order.
                    gl.ProgramUniformMatrix3(program, location, count, false, (float*)data);
                    break;
                case (UniformNumberType.Float, 4, 4):
                    gl.ProgramUniformMatrix4(program, location, count, false, (float*)data);
                    break;
                case (UniformNumberType.Int, 1, 1):
                    gl.ProgramUniform1(program, location, count, (int*)data);
                    break;
                case (UniformNumberType.Int, 2, 1):
                    gl.ProgramUniform2(program, location, count, (int*)data);
                    break;
                case (UniformNumberType.Int, 3, 1):
                    gl.ProgramUniform3(program, location, count, (int*)data);
                    break;
                case (UniformNumberType.Int, 4, 1):
                    gl.ProgramUniform4(program, location, count, (int*)data);
                    break;
                case (UniformNumberType.UInt, 1, 1):
                    gl.ProgramUniform1(program, location, count, (uint*)data);
                    break;
                case (UniformNumberType.UInt, 2, 1):
                    gl.ProgramUniform2(program, location, count, (uint*)data);
                    break;
                case (UniformNumberType.UInt, 3, 1):
                    gl.ProgramUniform3(program, location, count, (uint*)data);
                    break;
                case (UniformNumberType.UInt, 4, 1):
                    gl.ProgramUniform4(program, location, count, (uint*)data);
                    break;
                // Each layout that ProgramReflection.GetLayout returns has a case above. A type
                // that is added there needs a case here too.
                default:
                    throw new NotSupportedException(
                        $"Uniforms with the type {layout.NumberType} {layout.Columns}x{layout.Rows} are not supported."
                    );
            }
        }
    }
}

/// <summary>
/// A texture sampler. <paramref name="DefaultName"/> is the name of the texture that the shader declares as the default.
/// </summary>
readonly record struct TextureInput(
    int Property,
    int Location,
    int Unit,
    TextureDimension Dimension,
    bool IsInteger,
    bool HasComparison,
    string DefaultName
)
{
    /// <summary>Binds the texture. Returns a hash code of its format that can influence how drivers compile shaders.</summary>
    public int Bind(PropertySheet? firstSheet, PropertySheet? secondSheet)
    {
        Texture texture = FindTexture(firstSheet, secondSheet, out uint sampler);
        return Bind(texture, sampler);
    }

    public int Bind(Texture texture, uint sampler)
    {
        Bindings.BindTexture(Unit, texture.Use(), sampler);
        DrawBatch.AddBoundTexture(texture);
        // HashCode uses a random seed per process, so the result must not be stored or compared
        // across runs.
        return HashCode.Combine(texture.SignatureBits, sampler);
    }

    /// <summary>
    /// Resolves the texture with the same fallbacks as Bind, so for the same sheets both refer to
    /// the same texture and sampler, but binds nothing.
    /// </summary>
    public TextureSignature GetSignature(PropertySheet? firstSheet, PropertySheet? secondSheet, out uint sampler) =>
        FindTexture(firstSheet, secondSheet, out sampler).Signature;

    public Texture FindTexture(PropertySheet? firstSheet, PropertySheet? secondSheet, out uint sampler)
    {
        var texture = PropertyLookup.GetResource<Texture>(Property, firstSheet, secondSheet, out int mip);
        // A texture of the wrong dimension counts as missing, because a sampler cannot read it. If
        // a cube map is set for a sampler2D, for example, the default texture is used instead.
        // Only 2D defaults are searched by name first.
        if (texture is null || texture.dimension != Dimension)
            texture =
                Dimension == TextureDimension.Tex2D && DefaultTextures.FindByName(DefaultName) is { } defaultTexture
                    ? defaultTexture
                    : DefaultTextures.GetForSampler(Dimension, IsInteger, HasComparison, DefaultName);
        // Comparison takes precedence, since a shadow sampler needs a sampler object that compares
        // depths. Otherwise the mip from the lookup serves as a flag for clamping to the edge.
        sampler =
            HasComparison ? texture.CompareSampler
            : mip == PropertySheet.ClampedMip ? texture.EdgeSampler
            : texture.Sampler;
        return texture;
    }
}

/// <summary>An image that the program reads or writes per texel.</summary>
readonly record struct ImageInput(int Property, int Location, int Unit, BufferAccessARB Access)
{
    /// <summary>
    /// The image overloads of Bind do not call Use, so it has to happen here. A missing texture is
    /// skipped.
    /// </summary>
    public void AddBarrier(PropertySheet? firstSheet, PropertySheet? secondSheet) =>
        PropertyLookup.GetResource<Texture>(Property, firstSheet, secondSheet, out _)?.Use();

    public void Bind(PropertySheet? firstSheet, PropertySheet? secondSheet, long run)
    {
        // Without a texture, writes have no effect.
        if (PropertyLookup.GetResource<Texture>(Property, firstSheet, secondSheet, out int mip) is not { } texture)
        {
            // Texture 0 removes the image that an earlier program left on this unit, which would
            // otherwise receive the writes.
            Device.Gl.BindImageTexture((uint)Unit, 0, 0, false, 0, Access, InternalFormat.Rgba8);
            return;
        }
        DrawBatch.AddBoundTexture(texture);
        Bind(texture.Handle, mip, texture.dimension, texture.SampledFormat);
        if (Access == BufferAccessARB.ReadOnly)
            return;
        texture.LastShaderWrite = run;
        (texture as RenderTexture)?.MarkWritten();
    }

    /// <summary>
    /// Binds one mip level. For dimensions other than 2D, all layers are bound, so that the shader
    /// can address each slice or face. This overload does not record a write.
    /// </summary>
    public void Bind(uint texture, int mip, TextureDimension dimension, GraphicsFormat format) =>
        Device.Gl.BindImageTexture(
            (uint)Unit,
            texture,
            mip,
            dimension != TextureDimension.Tex2D,
            0,
            Access,
            (InternalFormat)FormatInfo.Get(format).Internal
        );

    /// <summary>Returns the format of the texture, or null if no texture is set.</summary>
    public TextureSignature? GetSignature(PropertySheet? firstSheet, PropertySheet? secondSheet) =>
        PropertyLookup.GetResource<Texture>(Property, firstSheet, secondSheet, out _)?.Signature;
}

/// <summary>A storage block whose content is the <see cref="ComputeBuffer"/> with the same name.</summary>
readonly record struct BufferInput(int Property, int Binding, bool IsWritten)
{
    /// <summary>
    /// Created on first use and shared by all bindings that lack a buffer. 0 means not created yet,
    /// as OpenGL never returns 0 as a buffer name.
    /// </summary>
    static uint emptyBuffer;

    public void AddBarrier(PropertySheet? firstSheet, PropertySheet? secondSheet) =>
        PropertyLookup.GetResource<ComputeBuffer>(Property, firstSheet, secondSheet, out _)?.Use();

    public void Bind(PropertySheet? firstSheet, PropertySheet? secondSheet, long run)
    {
        if (PropertyLookup.GetResource<ComputeBuffer>(Property, firstSheet, secondSheet, out _) is not { } buffer)
        {
            // Drivers may crash if a storage block has no buffer.
            Bindings.BindStorage(Binding, emptyBuffer != 0 ? emptyBuffer : emptyBuffer = CreateEmptyBuffer(), 0, 256);
            return;
        }
        // Use comes before the assignment below, so at that point the buffer still carries the run
        // of its previous write.
        Bindings.BindStorage(Binding, buffer.Use(), 0, buffer.Size);
        if (IsWritten)
            buffer.LastShaderWrite = run;
    }

    static uint CreateEmptyBuffer()
    {
        uint buffer = Device.Gl.CreateBuffer();
        // The size must cover the 256 bytes that Bind passes as the range. Without flags, the CPU
        // can neither map nor update the storage.
        Device.Gl.NamedBufferStorage<byte>(buffer, 256, new byte[256], BufferStorageMask.None);
        return buffer;
    }
}
