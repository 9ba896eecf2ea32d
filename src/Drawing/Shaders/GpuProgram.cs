namespace Engine.Rendering;

/// <summary>
/// A linked program and its inputs, which are found by name: shared uniform blocks and tables, and textures, buffers and plain
/// uniforms from the property sheets of a draw.
/// </summary>
sealed class GpuProgram(uint handle, ProgramInputs inputs, ProgramCompiler compiler)
{
    public const string SwitchesName = "engineSwitches";

    readonly (Texture? texture, uint sampler)[] recordedTextures = new (Texture?, uint)[inputs.Textures.Length];
    long recordedFrame = -1;
    uint switches;
    SheetState lastState;
    GpuProgram? successor;
    bool hasSuccessor;

    public TextureInput[] Textures => inputs.Textures;
    public ImageInput[] Images => inputs.Images;

    public bool IsComputeShader { get; init; }

    /// <summary>Gets or sets whether the program was used for a draw.</summary>
    public bool WasUsed { get; set; }

    /// <summary>
    /// Gets or sets whether the driver has modified the program. Mesa's llvmpipe does this when it compiles the program for a
    /// draw on the main thread. It then no longer finds shaders that other threads have compiled from copies of the program.
    /// </summary>
    public bool IsModifiedByDriver { get; set; }

    /// <summary>Gets a hash code of the formats of the bound textures that can influence how drivers compile shaders.</summary>
    public int TextureFormatHash { get; private set; }

    public uint Handle => handle;
    public bool ReadsMaterial => inputs.ReadsMaterial;

    /// <summary>
    /// Returns an identical program that has not been used for a draw yet, or null while another thread is creating it.
    /// </summary>
    public GpuProgram? GetSuccessor()
    {
        if (!hasSuccessor)
            compiler.Start();
        else if (compiler.IsLinked)
            successor ??= compiler.Finish() ?? ErrorProgram.Instance;
        hasSuccessor = true;
        return successor;
    }

    /// <summary>Returns an identical OpenGL program for use on another thread. The caller must delete it.</summary>
    public uint Copy()
    {
        uint copy = compiler.Link().Program;
        foreach (TextureInput texture in Textures)
            Device.Gl.ProgramUniform1(copy, texture.Location, texture.Unit);
        foreach (ImageInput image in Images)
            Device.Gl.ProgramUniform1(copy, image.Location, image.Unit);
        return copy;
    }

    public void Delete()
    {
        if (this == ErrorProgram.Instance)
            return;
        Bindings.DeleteProgram(handle);
        if (successor is not null)
            successor.Delete();
        else if (hasSuccessor)
            compiler.Discard();
    }

    /// <summary>Binds the program with the tables and uniform blocks that all programs share.</summary>
    public void Use(uint newSwitches)
    {
        DrawBatch.ClearBoundInputs();
        Bindings.BindProgram(handle);
        if (newSwitches != switches && inputs.SwitchesLocation >= 0)
            Device.Gl.Uniform1(inputs.SwitchesLocation, switches = newSwitches);
        foreach (FrameTable table in inputs.Tables)
            table.Bind();
        foreach (SharedBlock block in inputs.Blocks)
            block.Bind();
        DrawnObjects.AreReadByProgram = inputs.ReadsDrawnObjects;
    }

    /// <summary>
    /// Binds the inputs of the program: from the first sheet that contains a value, otherwise from the global values.
    /// </summary>
    public void Bind(PropertySheet? firstSheet, PropertySheet? secondSheet)
    {
        var state = new SheetState(firstSheet, secondSheet);
        if (state != lastState)
        {
            lastState = state;
            foreach (UniformInput uniform in inputs.Uniforms)
                uniform.Set(firstSheet, secondSheet);
        }
        TextureFormatHash = 0;
        foreach (ref readonly TextureInput texture in inputs.Textures.AsSpan())
            TextureFormatHash = HashCode.Combine(TextureFormatHash, texture.Bind(firstSheet, secondSheet));
        // Insert barriers for previous writes before any resource is marked as written by this run.
        foreach (ref readonly ImageInput image in inputs.Images.AsSpan())
            image.AddBarrier(firstSheet, secondSheet);
        foreach (ref readonly BufferInput buffer in inputs.Buffers.AsSpan())
            buffer.AddBarrier(firstSheet, secondSheet);
        long run = inputs.Writes ? ShaderWrites.BeginRun() : 0;
        foreach (ref readonly ImageInput image in inputs.Images.AsSpan())
            image.Bind(firstSheet, secondSheet, run);
        foreach (ref readonly BufferInput buffer in inputs.Buffers.AsSpan())
            buffer.Bind(firstSheet, secondSheet, run);
    }

    /// <summary>
    /// Records the current global textures, because the driver has already compiled the program for their formats. Only the
    /// first call in a frame has an effect.
    /// </summary>
    public void RecordGlobalTextures(PropertySheet? firstSheet, PropertySheet? secondSheet)
    {
        if (recordedFrame == Device.FrameNumber)
            return;
        recordedFrame = Device.FrameNumber;
        for (int i = 0; i < recordedTextures.Length; i++)
            recordedTextures[i] = PropertyLookup.IsGlobal(Textures[i].Property, firstSheet, secondSheet)
                ? (Textures[i].FindTexture(firstSheet, secondSheet, out uint sampler), sampler)
                : default;
    }

    /// <summary>
    /// Binds the recorded textures in place of global textures whose format has changed since. If a recorded texture was
    /// destroyed or is a current render target, a single-color texture with the same format is bound.
    /// </summary>
    public void BindRecordedTextures(PropertySheet? firstSheet, PropertySheet? secondSheet)
    {
        TextureFormatHash = 0;
        for (int i = 0; i < recordedTextures.Length; i++)
        {
            TextureInput input = Textures[i];
            Texture texture = input.FindTexture(firstSheet, secondSheet, out uint sampler);
            if (
                recordedTextures[i] is ({ } recordedTexture, var recordedSampler)
                && (recordedTexture.Signature != texture.Signature || recordedSampler != sampler)
                && PropertyLookup.IsGlobal(input.Property, firstSheet, secondSheet)
            )
                (texture, sampler) = (
                    recordedTexture.Exists() && !RenderTargets.IsBound(recordedTexture)
                        ? recordedTexture
                        : DefaultTextures.GetWithFormatOf(recordedTexture, input.DefaultName),
                    recordedSampler
                );
            TextureFormatHash = HashCode.Combine(TextureFormatHash, input.Bind(texture, sampler));
        }
    }
}

/// <summary>Identifies the values of a draw, so that uniforms are only set when they may have changed.</summary>
readonly record struct SheetState(PropertySheet? First, int FirstVersion, PropertySheet? Second, int SecondVersion, int Globals)
{
    public SheetState(PropertySheet? first, PropertySheet? second)
        : this(first, first?.Version ?? 0, second, second?.Version ?? 0, Rendering.Globals.UniformVersion) { }
}
