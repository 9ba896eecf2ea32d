using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Draws additional shadow casters into a shadow map tile, by adding commands to the buffer.</summary>
public delegate void OnDrawShadowDelegate(CommandBuffer cmd);

// Methods for drawing shadow maps.
public static partial class NBRPShadowUtils
{
    /// <summary>
    /// Raised for each shadow map tile while the tile's view is set, except for stored shadows of static objects. Listeners
    /// draw casters that have no renderer in the scene. They can be added and removed on any thread.
    /// </summary>
    public static event OnDrawShadowDelegate? OnDrawShadow;

    /// <summary>Draws one tile of the bound shadow map.</summary>
    /// <param name="isStored">
    /// Whether the shadow map is stored for later frames. If so, <see cref="OnDrawShadow"/> is not raised.
    /// </param>
    public static void RenderShadowSlice(
        PassRenderContext ctx,
        in ShadowSliceData slice,
        in ShadowDrawingSettings settings,
        bool isStored = false
    )
    {
        CommandBuffer cmd = ctx.cmd;
        cmd.SetGlobalDepthBias(1f, 2.5f);
        cmd.SetViewport(new(slice.offsetX, slice.offsetY, slice.resolution, slice.resolution));
        cmd.SetViewProjection(slice.viewMatrix, slice.projectionMatrix, settings.splitData);
        ctx.context.DrawShadowCasters(settings);
        foreach (OnDrawShadowDelegate listener in Delegate.EnumerateInvocationList(isStored ? null : OnDrawShadow))
        {
            // Execute the commands here, because some errors only occur during execution.
            try
            {
                listener(cmd);
                ctx.Execute();
            }
            catch (Exception e)
            {
                cmd.Clear();
                ctx.graph.Log.Error($"Cannot draw the shadow caster of a listener: {e}");
            }
        }
        cmd.DisableScissorRect();
        cmd.SetGlobalDepthBias(0f, 0f);
        ctx.Execute();
    }
}
