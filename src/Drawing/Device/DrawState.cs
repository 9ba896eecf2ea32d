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
    static int form;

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

    /// <param name="mesh">What is drawn; none for vertices without a mesh.</param>
    /// <param name="canBeMissing">The picture is whole without it.</param>
    /// <returns>False when the draw has to be left out, as the driver is not ready for it.</returns>
    public static bool Apply(Material wanted, int wantedPass, PropertySheet? block, MeshBase? mesh, bool canBeMissing)
    {
        int wantedForm = Device.DrawsNewThingsLater && mesh is not null ? mesh.Form : 0;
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
            && wantedForm == form
        )
            return true;
        keyword = wantedKeyword;
        if (!Set(wanted, wantedPass, block, mesh, canBeMissing))
        {
            Disturb();
            return false;
        }
        material = wanted;
        pass = wantedPass;
        version = wanted.Version;
        plain = block is null;
        form = wantedForm;
        return true;
    }

    static bool Set(Material wanted, int wantedPass, PropertySheet? block, MeshBase? mesh, bool canBeMissing)
    {
        FrameStatistics.PassChanges++;
        RenderTargets.Ensure();
        Shader shader = wanted.shader;
        ShaderPass shaderPass = shader.Pass(wantedPass);
        KeywordMask keywords = shader.Keywords.Global | wanted.KeywordMask;
        if (keyword != 0)
            keywords |= shader.Keywords.Mask(keyword);
        if (WithoutLamps)
        {
            KeywordMask leaner = keywords | shader.Keywords.Mask(noLamps);
            // The program that knows lamps gives the same picture, and others need it too: until this frame's are made it is quick enough.
            if (!ProgramCompiler.IsBusy || !Globals.Keywords[lamps] || shaderPass.HasProgram(leaner.Variant))
                keywords = leaner;
        }
        if (replaced.mask == RenderStateMask.Nothing && !shaderPass.State.IsOpen)
            StateCache.Apply(shaderPass.State.Fixed);
        else
            SetOpenState(shaderPass.State, wanted, block);

        if (FirstDraws.CanWait)
        {
            bool isReady = BindReady(shaderPass, keywords, wanted, block, mesh, canBeMissing);
            if (isReady && !FirstDraws.IsRehearsal)
                return true;
            // What is blended comes on top of a picture that is there.
            canBeMissing |= FirstDraws.AnyCanBeMissing || StateCache.Blends;
            if (canBeMissing || FirstDraws.IsRehearsal)
            {
                FirstDraws.LeaveOut(isReady, canBeMissing);
                return false;
            }
        }
        GpuProgram program = Bind(shaderPass.Program(keywords.Variant), keywords.Switches, wanted, block, mesh);
        if (Device.DrawsNewThingsLater)
        {
            FirstDraws.Note(program, mesh);
            program.NoteShared(block, wanted.Values);
        }
        return true;
    }

    /// <summary>Binds the program, or the most similar one that the driver is ready to draw with. False when there is none.</summary>
    /// <param name="isThing">What it reads of what all read can be as before; a pass that makes a picture of others needs those.</param>
    static bool BindReady(
        ShaderPass shaderPass,
        KeywordMask keywords,
        Material wanted,
        PropertySheet? block,
        MeshBase? mesh,
        bool isThing
    )
    {
        if (shaderPass.FindProgram(keywords.Variant) is { } found)
        {
            GpuProgram program = Bind(found, keywords.Switches, wanted, block, mesh);
            if (FirstDraws.IsDone(program, mesh))
            {
                program.NoteShared(block, wanted.Values);
                return true;
            }
            FirstDraws.Begin(program, mesh, block, wanted.Values);
        }
        foreach (GpuProgram similar in shaderPass.StandIns(keywords.Variant))
        {
            GpuProgram other = Bind(similar, keywords.Switches, wanted, block, mesh);
            if (!FirstDraws.IsDone(other, mesh) && !(isThing && BindFormer(similar, keywords.Switches, wanted, block, mesh)))
                continue;
            FirstDraws.Missing++;
            return true;
        }
        return false;
    }

    /// <summary>
    /// What all things read can have another form by now, as the picture of their surroundings has as soon as it is there: the driver may be
    /// ready for the former one. The material's own values are bound already.
    /// </summary>
    static bool BindFormer(GpuProgram program, uint switches, Material wanted, PropertySheet? block, MeshBase? mesh)
    {
        program.Use(switches);
        program.BindFormer(block, wanted.Values);
        return FirstDraws.IsDone(program, mesh);
    }

    /// <summary>Returns the program that takes the place of the given one for such a draw, mostly that itself.</summary>
    static GpuProgram Bind(GpuProgram program, uint switches, Material wanted, PropertySheet? block, MeshBase? mesh)
    {
        for (GpuProgram? next = program; next is not null; next = FirstDraws.InPlaceOf(program, mesh))
        {
            program = next;
            program.Use(switches);
            program.Bind(block, wanted.Values);
        }
        if (!program.ReadsMaterial)
            return program;
        MaterialLayout layout = wanted.shader.Layout;
        if (block is null)
            wanted.Block.Bind(layout, wanted.Values);
        else
            MaterialBlock.Bind(layout, block, wanted.Values);
        return program;
    }

    static void SetOpenState(PassState own, Material wanted, PropertySheet? block)
    {
        FixedState state = own.IsOpen ? own.Read(block, wanted.Values) : own.Fixed;
        if ((replaced.mask & RenderStateMask.Stencil) != 0)
        {
            state.Stencil = replaced.stencilState;
            state.StencilReference = (byte)replaced.stencilReference;
        }
        StateCache.Apply(state);
    }
}
