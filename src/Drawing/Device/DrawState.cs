namespace Engine.Rendering;

/// <summary>Sets the OpenGL state for a material pass. Consecutive draws with the same pass do not change any state.</summary>
static class DrawState
{
    static Material? material;
    static int pass;
    static int version;
    static bool hasNoBlock;
    static int formatHash;

    // The keyword of the property block, which may contain no other values.
    static int keyword;
    static RenderStateBlock overrideState;

    static readonly int additionalLights = KeywordSet.GetId("_ADDITIONAL_LIGHTS");

    // NO_LAMPS programs do not depend on _ADDITIONAL_LIGHTS. Both keywords are always set together, so that one program covers
    // both cases.
    static readonly KeywordSet withoutLocalLights = new() { [KeywordSet.GetId("NO_LAMPS")] = true, [additionalLights] = true };

    /// <summary>
    /// Gets or sets whether no local light reaches the next draws. With software rendering, shaders have a separate variant for
    /// this case, because a loop without iterations costs as much as one with a single light.
    /// </summary>
    public static bool WithoutLocalLights
    {
        get;
        set
        {
            if (value == field)
                return;
            field = value;
            Invalidate();
        }
    }

    /// <summary>Marks the cached state as invalid. Must be called after a change of anything that draws depend on.</summary>
    public static void Invalidate() => material = null;

    /// <summary>Overrides parts of the shaders' render state. The default value removes the override.</summary>
    public static void Override(in RenderStateBlock state)
    {
        if (state == overrideState)
            return;
        overrideState = state;
        Invalidate();
    }

    /// <param name="mesh">The mesh to draw, or null for vertices without a mesh.</param>
    /// <param name="canSkip">Whether the draw may be skipped while the driver is not ready for it.</param>
    /// <returns>False if the draw must be skipped because the driver is not ready for it.</returns>
    public static bool Apply(Material newMaterial, int newPass, PropertySheet? block, MeshBase? mesh, bool canSkip)
    {
        int newFormatHash = Device.CompilesInBackground && mesh is not null ? mesh.FormatHash : 0;
        int newKeyword = block?.Keyword ?? 0;
        if (block is { Count: 0 })
            block = null;
        if (
            ReferenceEquals(newMaterial, material)
            && newPass == pass
            && newKeyword == keyword
            && block is null
            && hasNoBlock
            && newMaterial.Version == version
            && newFormatHash == formatHash
        )
            return true;
        keyword = newKeyword;
        if (!Set(newMaterial, newPass, block, mesh, canSkip))
        {
            Invalidate();
            return false;
        }
        material = newMaterial;
        pass = newPass;
        version = newMaterial.Version;
        hasNoBlock = block is null;
        formatHash = newFormatHash;
        return true;
    }

    static bool Set(Material newMaterial, int passIndex, PropertySheet? block, MeshBase? mesh, bool canSkip)
    {
        FrameStatistics.PendingPassChanges++;
        RenderTargets.EnsureBound();
        Shader shader = newMaterial.shader;
        ShaderPass shaderPass = shader.GetPass(passIndex);
        KeywordMask keywords = shader.Keywords.Global | newMaterial.KeywordMask;
        if (keyword != 0)
            keywords |= shader.Keywords.GetMask(keyword);
        if (WithoutLocalLights)
        {
            KeywordMask reducedKeywords = keywords | shader.Keywords.GetMask(withoutLocalLights);
            // The regular program gives the same result and other objects need it as well. Use it if this frame has already
            // waited for a compilation.
            if (
                !ProgramCompiler.HasWaited
                || !Globals.Keywords[additionalLights]
                || shaderPass.HasProgram(reducedKeywords.Variant)
            )
                keywords = reducedKeywords;
        }
        if (overrideState.mask == RenderStateMask.Nothing && !shaderPass.State.DependsOnProperties)
            StateCache.Apply(shaderPass.State.FixedState);
        else
            ApplyDynamicState(shaderPass.State, newMaterial, block);

        if (DriverWarmUp.CanSkipDraws)
        {
            bool isReady = BindReady(shaderPass, keywords, newMaterial, block, mesh, canSkip);
            if (isReady && !DriverWarmUp.IsWarmUpRun)
                return true;
            // Blended draws may be skipped, because something is already visible behind them.
            canSkip |= DriverWarmUp.CanSkipAnyDraw || StateCache.IsBlending;
            if (canSkip || DriverWarmUp.IsWarmUpRun)
            {
                DriverWarmUp.CountSkippedDraw(isReady, canSkip);
                return false;
            }
        }
        GpuProgram program = Bind(shaderPass.GetProgram(keywords.Variant), keywords.Switches, newMaterial, block, mesh);
        if (Device.CompilesInBackground)
        {
            DriverWarmUp.RecordDraw(program, mesh);
            program.RecordGlobalTextures(block, newMaterial.Values);
        }
        return true;
    }

    /// <summary>
    /// Binds the program, or the most similar program for which the driver is ready. Returns false if there is none.
    /// </summary>
    /// <param name="showsObject">
    /// Whether the draw shows an object, for which older versions of global textures are acceptable. Passes that process other
    /// textures need the current ones.
    /// </param>
    static bool BindReady(
        ShaderPass shaderPass,
        KeywordMask keywords,
        Material newMaterial,
        PropertySheet? block,
        MeshBase? mesh,
        bool showsObject
    )
    {
        if (shaderPass.FindProgram(keywords.Variant) is { } existingProgram)
        {
            GpuProgram program = Bind(existingProgram, keywords.Switches, newMaterial, block, mesh);
            if (DriverWarmUp.IsReady(program, mesh))
            {
                program.RecordGlobalTextures(block, newMaterial.Values);
                return true;
            }
            DriverWarmUp.StartPreparing(program, mesh, block, newMaterial.Values);
        }
        foreach (GpuProgram substitute in shaderPass.FindSubstitutes(keywords.Variant))
        {
            GpuProgram boundProgram = Bind(substitute, keywords.Switches, newMaterial, block, mesh);
            if (
                !DriverWarmUp.IsReady(boundProgram, mesh)
                && !(showsObject && BindWithRecordedTextures(substitute, keywords.Switches, newMaterial, block, mesh))
            )
                continue;
            DriverWarmUp.MissingDraws++;
            return true;
        }
        return false;
    }

    /// <summary>
    /// Binds older versions of global textures whose format or dimension has changed, for example reflections, because the driver
    /// may still be ready for those. The material's own values must already be bound.
    /// </summary>
    static bool BindWithRecordedTextures(
        GpuProgram program,
        uint switches,
        Material newMaterial,
        PropertySheet? block,
        MeshBase? mesh
    )
    {
        program.Use(switches);
        program.BindRecordedTextures(block, newMaterial.Values);
        return DriverWarmUp.IsReady(program, mesh);
    }

    /// <summary>Binds a program or its replacement for this kind of draw, and returns the bound program.</summary>
    static GpuProgram Bind(GpuProgram program, uint switches, Material newMaterial, PropertySheet? block, MeshBase? mesh)
    {
        for (GpuProgram? replacement = program; replacement is not null; replacement = DriverWarmUp.GetReplacement(program, mesh))
        {
            program = replacement;
            program.Use(switches);
            program.Bind(block, newMaterial.Values);
        }
        if (!program.ReadsMaterial)
            return program;
        MaterialLayout layout = newMaterial.shader.Layout;
        if (block is null)
            newMaterial.UniformBlock.Bind(layout, newMaterial.Values);
        else
            MaterialBlock.Bind(layout, block, newMaterial.Values);
        return program;
    }

    static void ApplyDynamicState(PassState passState, Material newMaterial, PropertySheet? block)
    {
        FixedState state = passState.DependsOnProperties ? passState.Evaluate(block, newMaterial.Values) : passState.FixedState;
        if ((overrideState.mask & RenderStateMask.Stencil) != 0)
        {
            state.Stencil = overrideState.stencilState;
            state.StencilReference = (byte)overrideState.stencilReference;
        }
        StateCache.Apply(state);
    }
}
