using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// One piece of rendering that a configuration switches on or off. Every camera with that configuration shares the object,
/// so what belongs to one camera has no place in it.
/// </summary>
[ScriptApi]
public abstract class INBRPRenderFeature : SettingsAsset
{
    /// <summary>Off where the quality settings drop the feature.</summary>
    public bool QualityEnable = true;

    public bool Enable = true;

    /// <summary>Features are found by their names; one that its file does not name is called like its class.</summary>
    protected INBRPRenderFeature() => name = GetType().Name;

    /// <summary>Brings the picture to the camera's target itself, so that the final blit need not.</summary>
    public virtual bool WritesBackBuffer => false;

    /// <summary>Adds the passes of this frame; called for active features only, in the order of the configuration.</summary>
    public abstract void AddRenderPasses(NBRPRenderGraph graph, RenderContext context);

    /// <summary>
    /// Called for active features at the start of the frame, when all passes have been added and the first one is set up:
    /// here a feature shifts the projection, and creates textures that passes before its own refer to or that keep their
    /// content from frame to frame. Declare them as outputs of the context's pass.
    /// </summary>
    public virtual void PrepareFrame(PassSetUpContext ctx) { }

    /// <summary>The configuration is no longer in use: lets go of what the feature has made.</summary>
    public virtual void Dispose() { }

    /// <summary>Asked once for every camera and frame, before any feature adds passes.</summary>
    public virtual bool IsActive(NBRPRenderGraph graph) => Enable && QualityEnable;

    /// <summary>
    /// The feature has become active for a camera, or is active in the camera's first frame. Several cameras call it one
    /// after the other, so a second call must do no harm.
    /// </summary>
    public virtual void OnActive(RenderContext context, CommandBuffer cmd) { }

    /// <summary>As <see cref="OnActive"/>, for a feature that is not active any more, or not in the camera's first frame.</summary>
    public virtual void OnDeactive(RenderContext context, CommandBuffer cmd) { }
}
