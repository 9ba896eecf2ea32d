using Engine;
using Engine.Rendering;
using VoskPallad;

namespace NimbraRenderer;

/// <summary>
/// Draws crowds of animated instances after the other opaque objects, and adds their shadows to the shadow maps.
/// </summary>
[ScriptApi]
public sealed class DRenderFeatureAnimationInstance : INBRPRenderFeature
{
    const string passName = "AnimationInstanceRender";

    static readonly OnDrawShadowDelegate onDrawShadow = OnDrawShadow;
    static readonly Action<CommandBuffer> onDrawMotion = static cmd => AnimationInstanceMgr.Instance.RenderMotion(cmd);

    /// <summary>
    /// The last result of <see cref="IsActive"/>. It is static because the event handlers must be registered only once, even if
    /// the cameras use different configurations. <see cref="IsActive"/> runs for each camera before its shadows are drawn.
    /// </summary>
    static bool isActive;

    public override bool IsActive(NBRPRenderGraph graph)
    {
        bool active = base.IsActive(graph) && AnimationInstanceMgr.IsActive() && IsVisible(graph.FrameData);
        if (active == isActive)
            return active;
        isActive = active;
        if (active)
        {
            NBRPShadowUtils.OnDrawShadow += onDrawShadow;
            RenderFeatureMotionVector.OnDrawMotion += onDrawMotion;
        }
        else
        {
            NBRPShadowUtils.OnDrawShadow -= onDrawShadow;
            RenderFeatureMotionVector.OnDrawMotion -= onDrawMotion;
        }
        return active;
    }

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass<DummyData>(passName, (InjectPoint)DInjectPoint.RenderAnimationInstance, SetUp, Render);

    /// <summary>Returns whether the camera displays any layer with instances.</summary>
    static bool IsVisible(NBRPRenderingData frame)
    {
        int visibleLayers = frame.cameraData.camera.cullingMask.value & frame.addtionalCameraData.cullingLayerMask.value;
        return (visibleLayers & AnimationInstanceMgr.Instance.activeLayers.value) != 0;
    }

    static void OnDrawShadow(CommandBuffer cmd)
    {
        if (AnimationInstanceMgr.IsActive())
            AnimationInstanceMgr.Instance.RenderShadow(cmd);
    }

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        LightingInputs.DeclareShadows(ctx);
        LightingInputs.DeclareSkylight(ctx);
        LightingInputs.DeclareLightGrid(ctx);
        ctx.pass.OutputTexture(RTNameConst.ColorBuffer, NBRPTextureUsage.ColorBuffer);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
        ctx.pass.CanMerge = ctx.graph.IsTBDR();
    }

    static void Render(PassRenderContext ctx, ref DummyData data)
    {
        LightingInputs.SetSkylightKeyword(ctx);
        LightingInputs.SetTintKeyword(ctx);
        AnimationInstanceMgr.Instance.Render(ctx.cmd, isShadow: false);
    }
}
