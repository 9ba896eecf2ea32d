namespace Engine.Rendering;

/// <summary>Sets the OpenGL state for a material pass. Consecutive draws with the same pass do not change any state.</summary>
static class DrawState
{
    static Material? material;
    static int pass;
    static int version;
    static bool plain;
    static int form;

    // The keyword of the property block, which may contain no other values.
    static int keyword;
    static RenderStateBlock replaced;

    static readonly int lamps = KeywordSet.Id("_ADDITIONAL_LIGHTS");

    // NO_LAMPS programs do not depend on _ADDITIONAL_LIGHTS. Both keywords are always set together, so that one program covers
    // both cases.
    static readonly KeywordSet noLamps = new() { [KeywordSet.Id("NO_LAMPS")] = true, [lamps] = true };

    /// <summary>
    /// Gets or sets whether no local light reaches the next draws. With software rendering, shaders have a separate variant for
    /// this case, because a loop without iterations costs as much as one with a single light.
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

    /// <summary>Marks the cached state as invalid. Must be called after a change of anything that draws depend on.</summary>
    public static void Disturb() => material = null;

    /// <summary>Overrides parts of the shaders' render state. The default value removes the override.</summary>
    public static void Replace(in RenderStateBlock state)
    {
        if (state == replaced)
            return;
        replaced = state;
        Disturb();
    }

    /// <param name="mesh">The mesh to draw, or null for vertices without a mesh.</param>
    /// <param name="canBeMissing">Whether the draw may be skipped while the driver is not ready for it.</param>
    /// <returns>False if the draw must be skipped because the driver is not ready for it.</returns>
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
            // The regular program gives the same result and other objects need it as well. Use it if this frame has already
            // waited for a compilation.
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
            // Blended draws may be skipped, because something is already visible behind them.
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

    /// <summary>
    /// Binds the program, or the most similar program for which the driver is ready. Returns false if there is none.
    /// </summary>
    /// <param name="isThing">
    /// Whether the draw shows an object, for which older versions of global textures are acceptable. Passes that process other
    /// textures need the current ones.
    /// </param>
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
    /// Binds older versions of global textures whose format or dimension has changed, for example reflections, because the driver
    /// may still be ready for those. The material's own values must already be bound.
    /// </summary>
    static bool BindFormer(GpuProgram program, uint switches, Material wanted, PropertySheet? block, MeshBase? mesh)
    {
        program.Use(switches);
        program.BindFormer(block, wanted.Values);
        return FirstDraws.IsDone(program, mesh);
    }

    /// <summary>Binds a program or its replacement for this kind of draw, and returns the bound program.</summary>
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
