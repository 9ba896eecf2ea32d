namespace Engine.Rendering;

// Draws the renderers of the scene. Commands that the command buffer of the pass already contains are executed first.
public sealed partial class RenderContext
{
    static readonly ShaderTagId shadowCaster = new("ShadowCaster");
    static readonly RendererDraws rendererDraws = new();

    /// <summary>Culls the view of a camera. The result is valid for the current frame.</summary>
    public CullingResults Cull(ref CullingParameters parameters) => CullingResults.Cull(parameters);

    public void DrawSceneRenderers(CullingResults results, in DrawingSettings drawing, in FilteringSettings filtering) =>
        Draw(results, drawing, filtering, default);

    /// <summary>Draws renderers with a render state that overrides parts of the shaders' own.</summary>
    public void DrawSceneRenderers(
        CullingResults results,
        in DrawingSettings drawing,
        in FilteringSettings filtering,
        in RenderStateBlock state
    ) => Draw(results, drawing, filtering, new(state));

    /// <summary>
    /// Draws renderers with a render state that depends on the value of a shader tag. The state with an empty tag value applies
    /// to all other shaders.
    /// </summary>
    public void DrawSceneRenderers(
        CullingResults results,
        in DrawingSettings drawing,
        in FilteringSettings filtering,
        string tag,
        string[] tagValues,
        RenderStateBlock[] states
    ) => Draw(results, drawing, filtering, new(tag, tagValues, states));

    /// <summary>Draws the shadow casters of one tile of a light's shadow map. The view must already be set.</summary>
    public void DrawShadowCasters(in ShadowDrawingSettings settings)
    {
        FlushPassBuffer();
        settings.cullingResults.DrawShadowCasters(rendererDraws, settings, shadowCaster);
    }

    /// <summary>
    /// Draws the shadow casters of one tile with other passes than "ShadowCaster", for example to get their colors.
    /// </summary>
    public void DrawShadowCasters(
        CullingResults results,
        in DrawingSettings drawing,
        in FilteringSettings filtering,
        in ShadowSplitData tile
    )
    {
        FlushPassBuffer();
        results.DrawCasters(rendererDraws, drawing, filtering, tile);
    }

    void Draw(CullingResults results, in DrawingSettings drawing, in FilteringSettings filtering, in RenderStates states)
    {
        FlushPassBuffer();
        results.Draw(rendererDraws, drawing, filtering, states);
    }
}
