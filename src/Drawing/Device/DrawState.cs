namespace Engine.Rendering;

/// <summary>
/// Brings the device into the state that a pass of a material asks for. Draws of the same pass that follow each other
/// find it there already.
/// </summary>
static class DrawState
{
    static Material? material;
    static int pass;
    static int version;
    static bool plain;

    // Of the property block, which may have nothing else.
    static int keyword;
    static RenderStateBlock replaced;

    static readonly int lamps = KeywordSet.Id("_ADDITIONAL_LIGHTS");

    // Without lamps it makes no difference whether there are any elsewhere: one program serves both cases.
    static readonly KeywordSet noLamps = new() { [KeywordSet.Id("NO_LAMPS")] = true, [lamps] = true };

    /// <summary>
    /// Lamps reach nothing of what is drawn next. Shaders have to be told where the processor draws: there a loop over no lamps costs as
    /// much as one over a single lamp.
    /// </summary>
    public static bool WithoutLamps
    {
        get;
        set
        {
            if (value == field)
                return;
            field = value;
            Disturb();
        }
    }

    /// <summary>Something that draws depend on has changed: the next one looks at everything again.</summary>
    public static void Disturb() => material = null;

    /// <summary>Puts some state in the place of the shaders' own; the default value gives them theirs back.</summary>
    public static void Replace(in RenderStateBlock state)
    {
        if (state == replaced)
            return;
        replaced = state;
        Disturb();
    }

    public static void Apply(Material wanted, int wantedPass, PropertySheet? block)
    {
        int wantedKeyword = block?.Keyword ?? 0;
        if (block is { Count: 0 })
            block = null;
        if (
            ReferenceEquals(wanted, material)
            && wantedPass == pass
            && wantedKeyword == keyword
            && block is null
            && plain
            && wanted.Version == version
        )
            return;
        keyword = wantedKeyword;
        Set(wanted, wantedPass, block);
        material = wanted;
        pass = wantedPass;
        version = wanted.Version;
        plain = block is null;
    }

    static void Set(Material wanted, int wantedPass, PropertySheet? block)
    {
        FrameStatistics.PassChanges++;
        RenderTargets.Ensure();
        var shader = wanted.shader;
        var shaderPass = shader.Pass(wantedPass);
        var keywords = shader.Keywords.Global | wanted.KeywordMask;
        if (keyword != 0)
            keywords |= shader.Keywords.Mask(keyword);
        if (WithoutLamps)
        {
            var leaner = keywords | shader.Keywords.Mask(noLamps);
            // The program that knows lamps gives the same picture, and others need it too: until this frame's are made it is quick enough.
            if (!ProgramCompiler.IsBusy || !Globals.Keywords[lamps] || shaderPass.HasProgram(leaner.Variant))
                keywords = leaner;
        }
        var program = shaderPass.Program(keywords.Variant);

        if (replaced.mask == RenderStateMask.Nothing && !shaderPass.State.IsOpen)
            StateCache.Apply(shaderPass.State.Fixed);
        else
            SetOpenState(shaderPass.State, wanted, block);

        program.Use(keywords.Switches);
        program.Bind(block, wanted.Values);
        if (!program.ReadsMaterial)
            return;
        if (block is null)
            wanted.Block.Bind(shader.Layout, wanted.Values);
        else
            MaterialBlock.Bind(shader.Layout, block, wanted.Values);
    }

    static void SetOpenState(PassState own, Material wanted, PropertySheet? block)
    {
        var state = own.IsOpen ? own.Read(block, wanted.Values) : own.Fixed;
        if ((replaced.mask & RenderStateMask.Stencil) != 0)
        {
            state.Stencil = replaced.stencilState;
            state.StencilReference = (byte)replaced.stencilReference;
        }
        StateCache.Apply(state);
    }
}
