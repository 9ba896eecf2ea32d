namespace Engine.Rendering;

/// <summary>
/// A linked program and its inputs, which are found by name: shared uniform blocks and tables, and textures, buffers and plain
/// uniforms from the property sheets of a draw.
/// </summary>
sealed class GpuProgram(uint handle, ProgramInputs inputs, ProgramCompiler compiler)
{
    public const string SwitchesName = "engineSwitches";

    readonly (Texture? texture, uint sampler)[] shared = new (Texture?, uint)[inputs.Textures.Length];
    long sharedIn = -1;
    uint switches;
    SheetState seen;
    GpuProgram? successor;
    bool hasSuccessor;

    public TextureInput[] Textures => inputs.Textures;
    public ImageInput[] Images => inputs.Images;

    /// <summary>Gets whether the program is a compute shader.</summary>
    public bool Computes { get; init; }

    /// <summary>Gets or sets whether the program was used for a draw.</summary>
    public bool IsDrawn { get; set; }

    /// <summary>
    /// Gets or sets whether the driver has compiled the program for a draw on this thread. Mesa's llvmpipe modifies the program
    /// then, and no longer finds the shaders that other threads have compiled from copies for further kinds of draws.
    /// </summary>
    public bool IsWorn { get; set; }

    /// <summary>Gets a hash code of the formats of the bound textures that can influence how drivers compile shaders.</summary>
    public int TextureForms { get; private set; }

    public uint Handle => handle;
    public bool ReadsMaterial => inputs.ReadsMaterial;

    /// <summary>
    /// Returns an identical program that has not been used for a draw yet, or null while another thread is creating it.
    /// </summary>
    public GpuProgram? Successor()
    {
        if (!hasSuccessor)
            compiler.Begin();
        else if (compiler.IsLinked)
            successor ??= compiler.Finish() ?? LoudProgram.Instance;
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
        if (this == LoudProgram.Instance)
            return;
        Bindings.DeleteProgram(handle);
        if (successor is not null)
            successor.Delete();
        else if (hasSuccessor)
            compiler.Abandon();
    }

    /// <summary>Binds the program with the tables and uniform blocks that all programs share.</summary>
    public void Use(uint wantedSwitches)
    {
        DrawBatch.ClearBoundInputs();
        Bindings.Program(handle);
        if (wantedSwitches != switches && inputs.SwitchesLocation >= 0)
            Device.Gl.Uniform1(inputs.SwitchesLocation, switches = wantedSwitches);
        foreach (FrameTable table in inputs.Tables)
            table.Bind();
        foreach (SharedBlock block in inputs.Blocks)
            block.Bind();
        DrawnObjects.AreRead = inputs.ReadsDrawnObjects;
    }

    /// <summary>
    /// Binds the inputs of the program: from the first sheet that contains a value, otherwise from the global values.
    /// </summary>
    public void Bind(PropertySheet? first, PropertySheet? second)
    {
        var state = new SheetState(first, second);
        if (state != seen)
        {
            seen = state;
            foreach (UniformInput uniform in inputs.Uniforms)
                uniform.Set(first, second);
        }
        TextureForms = 0;
        foreach (ref readonly TextureInput texture in inputs.Textures.AsSpan())
            TextureForms = HashCode.Combine(TextureForms, texture.Bind(first, second));
        // Insert barriers for previous writes before any resource is marked as written by this run.
        foreach (ref readonly ImageInput image in inputs.Images.AsSpan())
            image.Settle(first, second);
        foreach (ref readonly BufferInput buffer in inputs.Buffers.AsSpan())
            buffer.Settle(first, second);
        long run = inputs.Writes ? ShaderWrites.Begin() : 0;
        foreach (ref readonly ImageInput image in inputs.Images.AsSpan())
            image.Bind(first, second, run);
        foreach (ref readonly BufferInput buffer in inputs.Buffers.AsSpan())
            buffer.Bind(first, second, run);
    }

    /// <summary>
    /// Records the global textures for which the driver is ready. Only the first call in a frame has an effect.
    /// </summary>
    public void NoteShared(PropertySheet? first, PropertySheet? second)
    {
        if (sharedIn == Device.FrameNumber)
            return;
        sharedIn = Device.FrameNumber;
        for (int i = 0; i < shared.Length; i++)
            shared[i] = PropertyLookup.IsShared(Textures[i].Property, first, second)
                ? (Textures[i].Find(first, second, out uint sampler), sampler)
                : default;
    }

    /// <summary>
    /// Binds the recorded textures in place of global textures whose format has changed since. If a recorded texture was
    /// destroyed or is a current render target, a plain texture with the same format is bound.
    /// </summary>
    public void BindFormer(PropertySheet? first, PropertySheet? second)
    {
        TextureForms = 0;
        for (int i = 0; i < shared.Length; i++)
        {
            TextureInput input = Textures[i];
            Texture texture = input.Find(first, second, out uint sampler);
            if (
                shared[i] is ({ } former, var formerSampler)
                && (former.Form != texture.Form || formerSampler != sampler)
                && PropertyLookup.IsShared(input.Property, first, second)
            )
                (texture, sampler) = (
                    former.Exists() && !RenderTargets.IsBound(former) ? former : DefaultTextures.Like(former, input.Default),
                    formerSampler
                );
            TextureForms = HashCode.Combine(TextureForms, input.Bind(texture, sampler));
        }
    }
}

/// <summary>Identifies the values of a draw, so that uniforms are only set when they may have changed.</summary>
readonly record struct SheetState(PropertySheet? First, int FirstVersion, PropertySheet? Second, int SecondVersion, int Globals)
{
    public SheetState(PropertySheet? first, PropertySheet? second)
        : this(first, first?.Version ?? 0, second, second?.Version ?? 0, Rendering.Globals.UniformVersion) { }
}
