namespace Engine.Rendering;

// Drawing what the scene holds. All of it takes effect after what the pass's command buffer has recorded so far.
public sealed partial class RenderContext
{
    static readonly ShaderTagId shadowCaster = new("ShadowCaster");
    static readonly RendererDraws draws = new();

    /// <summary>Finds out what a camera sees. The result is good for this frame.</summary>
    public CullingResults Cull(ref CullingParameters parameters) => CullingResults.Cull(parameters);

    public void DrawSceneRenderers(CullingResults results, in DrawingSettings drawing, in FilteringSettings filtering) =>
        Draw(results, drawing, filtering, default);

    /// <summary>The same with some state of the shaders replaced.</summary>
    public void DrawSceneRenderers(
        CullingResults results,
        in DrawingSettings drawing,
        in FilteringSettings filtering,
        in RenderStateBlock state
    ) => Draw(results, drawing, filtering, new(state));

    /// <summary>
    /// The same with state that depends on each material: on the value that its shader has for a tag. An empty value
    /// stands for every other, and for shaders without the tag.
    /// </summary>
    public void DrawSceneRenderers(
        CullingResults results,
        in DrawingSettings drawing,
        in FilteringSettings filtering,
        string tag,
        string[] tagValues,
        RenderStateBlock[] states
    ) => Draw(results, drawing, filtering, new(tag, tagValues, states));

    /// <summary>Draws what casts shadows into one tile of a light's shadow map, with the view that is set.</summary>
    public void DrawShadowCasters(in ShadowDrawingSettings settings)
    {
        FlushPassBuffer();
        settings.cullingResults.DrawShadowCasters(draws, settings, shadowCaster);
    }

    /// <summary>Draws what casts shadows into one tile with other passes than those for shadows, for example to see its colours.</summary>
    public void DrawShadowCasters(
        CullingResults results,
        in DrawingSettings drawing,
        in FilteringSettings filtering,
        in ShadowSplitData tile
    )
    {
        FlushPassBuffer();
        results.DrawCasters(draws, drawing, filtering, tile);
    }

    void Draw(CullingResults results, in DrawingSettings drawing, in FilteringSettings filtering, in RenderStates states)
    {
        FlushPassBuffer();
        results.Draw(draws, drawing, filtering, states);
    }
}
