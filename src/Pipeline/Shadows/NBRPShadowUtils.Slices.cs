using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Draws further casters into a shadow tile, by commands that are added to the buffer.</summary>
public delegate void OnDrawShadowDelegate(CommandBuffer cmd);

// Drawing into shadow maps.
public static partial class NBRPShadowUtils
{
    /// <summary>
    /// Called for every tile of every shadow map, with the tile's view set, for what the scene's renderers do not show. It
    /// can be joined and left on any thread.
    /// </summary>
    public static event OnDrawShadowDelegate? OnDrawShadow;

    /// <summary>Draws one tile of the bound shadow map.</summary>
    /// <param name="isKept">Only the scene's renderers are drawn.</param>
    public static void RenderShadowSlice(
        PassRenderContext ctx,
        in ShadowSliceData slice,
        in ShadowDrawingSettings settings,
        bool isKept = false
    )
    {
        CommandBuffer cmd = ctx.cmd;
        cmd.SetGlobalDepthBias(1f, 2.5f);
        cmd.SetViewport(new(slice.offsetX, slice.offsetY, slice.resolution, slice.resolution));
        cmd.SetViewProjection(slice.viewMatrix, slice.projectionMatrix, settings.splitData);
        ctx.context.DrawShadowCasters(settings);
        foreach (OnDrawShadowDelegate caster in Delegate.EnumerateInvocationList(isKept ? null : OnDrawShadow))
        {
            // Some of what can be wrong with its commands shows only when they run.
            try
            {
                caster(cmd);
                ctx.Execute();
            }
            catch (Exception e)
            {
                cmd.Clear();
                ctx.graph.Log.Error($"a caster of shadows failed: {e}");
            }
        }
        cmd.DisableScissorRect();
        cmd.SetGlobalDepthBias(0f, 0f);
        ctx.Execute();
    }
}
