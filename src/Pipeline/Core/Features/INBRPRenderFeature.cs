using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The base class for render features, which add passes to the frames of a camera. All cameras with the same configuration share
/// the feature object, so do not store data of a single camera in it.
/// </summary>
[ScriptApi]
public abstract class INBRPRenderFeature : SettingsAsset
{
    /// <summary>Whether the current quality level allows the feature.</summary>
    public bool QualityEnable = true;

    public bool Enable = true;

    /// <summary>Sets the class name as the default name, because features are looked up by name.</summary>
    protected INBRPRenderFeature() => name = GetType().Name;

    /// <summary>Gets whether the feature writes to the camera's target itself, so that the final blit is not needed.</summary>
    public virtual bool WritesBackBuffer => false;

    /// <summary>Adds the passes of this frame. Only called for active features, in the order of the configuration.</summary>
    public abstract void AddRenderPasses(NBRPRenderGraph graph, RenderContext context);

    /// <summary>
    /// Called for each active feature at the start of the frame, after all passes have been added. Override this method to
    /// shift the projection, or to create textures that persist between frames or that other features use before the passes of
    /// this feature run. Declare these textures as outputs of the context's pass.
    /// </summary>
    public virtual void PrepareFrame(PassSetUpContext ctx) { }

    /// <summary>Releases the resources of the feature. Called when no camera uses the configuration any more.</summary>
    public virtual void Dispose() { }

    /// <summary>
    /// Returns whether the feature is active. Called once per camera and frame, before any feature adds passes.
    /// </summary>
    public virtual bool IsActive(NBRPRenderGraph graph) => Enable && QualityEnable;

    /// <summary>
    /// Called when the feature becomes active for a camera, and in the camera's first frame if it is active. Several cameras can
    /// call this method in succession, so repeated calls must have no side effects.
    /// </summary>
    public virtual void OnActive(RenderContext context, CommandBuffer cmd) { }

    /// <summary>
    /// Called when the feature becomes inactive for a camera, and in the camera's first frame if it is inactive. Several cameras
    /// can call this method in succession.
    /// </summary>
    public virtual void OnDeactive(RenderContext context, CommandBuffer cmd) { }
}
