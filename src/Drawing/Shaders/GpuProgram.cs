namespace Engine.Rendering;

/// <summary>
/// A linked program with everything that it reads from outside, each found by its name: the shared blocks and tables, and
/// textures, buffers and single numbers from the sheets of the draw.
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

    /// <summary>It has a kernel in place of the stages that draw.</summary>
    public bool Computes { get; init; }

    /// <summary>Something has been drawn with it.</summary>
    public bool IsDrawn { get; set; }

    /// <summary>
    /// The driver has compiled it for a draw on this thread. By that Mesa's "llvmpipe" changes it, and for other draws no longer finds what
    /// other threads have compiled from copies.
    /// </summary>
    public bool IsWorn { get; set; }

    /// <summary>The same number for all bound textures that drivers compile the same for.</summary>
    public int TextureForms { get; private set; }

    public uint Handle => handle;
    public bool ReadsMaterial => inputs.ReadsMaterial;

    /// <summary>The next program like this one, for draws that are new; null while another thread makes it.</summary>
    public GpuProgram? Successor()
    {
        if (!hasSuccessor)
            compiler.Begin();
        else if (compiler.IsLinked)
            successor ??= compiler.Finish() ?? LoudProgram.Instance;
        hasSuccessor = true;
        return successor;
    }

    /// <summary>Another program that is the same to the driver, for other threads.</summary>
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

    /// <summary>Makes the program current, with the tables and blocks that all programs share.</summary>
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
    /// Binds what the program asks for by name: from the first sheet that says something about it, then from the globals.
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
        // All of them settle what earlier runs wrote before any is marked as written by this one.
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

    /// <summary>The driver is ready for the textures that are bound: once a frame those are noted that all draws have in common.</summary>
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
    /// Binds the noted textures in place of common ones that have other forms by now, or plain ones like them if they are gone or drawn to.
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

/// <summary>Tells whether the numbers that a program fetches can have changed.</summary>
readonly record struct SheetState(PropertySheet? First, int FirstVersion, PropertySheet? Second, int SecondVersion, int Globals)
{
    public SheetState(PropertySheet? first, PropertySheet? second)
        : this(first, first?.Version ?? 0, second, second?.Version ?? 0, Rendering.Globals.UniformVersion) { }
}
