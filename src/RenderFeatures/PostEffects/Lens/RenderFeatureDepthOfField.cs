/*
 * Simulates a camera lens with five full screen passes of one material. SetUp declares the
 * textures of a frame, and Render first calls PrepareRenderBokehDepthOfField to fill the material,
 * then draws the passes in a fixed order, each using results of earlier ones. The sample positions
 * of the blur live in bokehKernel, which is shared between frames and only recalculated if the
 * settings or the frame proportions change.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Blurs areas that are out of focus. Each blurred point takes the shape of the lens aperture.</summary>
[ScriptApi]
public sealed class RenderFeatureDepthOfField : RenderFeatureVolumeBase<DepthOfField>
{
    const int RingCount = 3;
    const int PointsInFirstRing = 7;
    /// <summary>
    /// The total of all rings: 7 + 14 + 21 = 42. It must change together with RingCount and
    /// PointsInFirstRing, or PrepareBokehKernel would write past the end of the array or leave
    /// unused entries.
    /// </summary>
    internal const int KernelSize = 42;
    /// <summary>
    /// The lower limit in meters for focus distance minus focal length. The settings allow a focus
    /// at 0.1 m with a 300 mm lens, where the difference would be -0.2.
    /// </summary>
    const float MinFocusDifference = 0.01f;

    static readonly int cocParams = Shader.PropertyToID("_CoCParams");
    static readonly int kernel = Shader.PropertyToID("_BokehKernel");
    static readonly int dofTexture = Shader.PropertyToID("_DofTexture");
    static readonly int fullCoc = Shader.PropertyToID("_FullCoCTexture");
    static readonly int sourceSize = Shader.PropertyToID("_SourceSize");
    static readonly int constants = Shader.PropertyToID("_BokehConstants");

    readonly RenderFunc<DepthOfFieldData> render;
    readonly Vector4[] bokehKernel = new Vector4[KernelSize];
    /// <summary>
    /// The inputs of the current kernel. They start at 0, and the maximum radius is positive for a
    /// real frame, so the first frame calculates the kernel.
    /// </summary>
    int bokehHash;
    float bokehMaxRadius;
    float bokehRCPAspect;

    /// <summary>
    /// The material with five passes: blur radius, downsampling to half size, aperture blur, filling of gaps, and combining the
    /// result with the sharp frame.
    /// </summary>
    public Material? m_BokehMat;

    public RenderFeatureDepthOfField() => render = Render;

    /// <summary>Returns the maximum blur radius as a fraction of the frame height.</summary>
    public static float GetMaxBokehRadiusInPixels(float viewportHeight) => MathF.Min(14f / viewportHeight, 0.05f);

    /// <summary>Returns whether the effect is active. It requires a perspective projection.</summary>
    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && !graph.FrameData.cameraData.camera.orthographic && m_BokehMat.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(RenderPassNameConst.DepthOfFieldPass, (int)PostEffectInjectPoint.RenderDepthOfField, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref DepthOfFieldData data)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        TextureDesc full = ctx.graph.GetDescription();
        TextureDesc half = NBRPRenderUtils.GetDescription(camera, GraphicsFormat.R16G16B16A16_SFloat, 0.5f);
        data.output = ctx.graph.CreateTexture("DepthOfFieldOutput", full, canAsPred: true);
        ctx.pass.OutputTexture(data.output, NBRPTextureUsage.Uniform);
        // The two half size textures alternate as source and target, because a pass can't read the
        // texture it draws to.
        data.blurPing = ctx.graph.CreateInternalTexture("_BlurPing", half, ctx.pass);
        data.blurPong = ctx.graph.CreateInternalTexture("_BlurPong", half, ctx.pass);
        data.fullCoCTexture = ctx.graph.CreateInternalTexture("_FullCoCTexture", full, ctx.pass);
        data.depthInput = ctx.pass.InputTexture(RTNameConst.DepthBuffer);
        data.colorInput = ctx.pass.InputTexture(RTNameConst.PrePassOut);
    }

    void Render(PassRenderContext ctx, ref DepthOfFieldData data)
    {
        Material material = m_BokehMat!;
        // Has to come before the first blit, since the passes read the properties it sets.
        PrepareRenderBokehDepthOfField(ctx.graph);
        NBRPRenderPass pass = ctx.pass;
        Params depthParams = pass.GetParam().Add(InputIDConst.DepthTexture, data.depthInput);
        pass.DoFullScreenBlit(ctx, material, 0, data.fullCoCTexture, depthParams);
        Params colorParams = pass.GetParam().Add(InputIDConst.SourceTexture, data.colorInput).Add(fullCoc, data.fullCoCTexture);
        pass.DoFullScreenBlit(ctx, material, 1, data.blurPing, colorParams);
        pass.DoFullScreenBlit(ctx, material, 2, data.blurPong, data.blurPing);
        // Overwrites the downsampled frame, which is no longer needed. The final blur is therefore
        // in blurPing, not blurPong.
        pass.DoFullScreenBlit(ctx, material, 3, data.blurPing, data.blurPong);
        Params combineParams = pass.GetParam()
            .Add(InputIDConst.SourceTexture, data.colorInput)
            .Add(dofTexture, data.blurPing)
            .Add(fullCoc, data.fullCoCTexture);
        pass.DoFullScreenBlit(ctx, material, 4, data.output, combineParams);
    }

    void PrepareRenderBokehDepthOfField(NBRPRenderGraph graph)
    {
        DepthOfField settings = volumeData;
        CameraData camera = graph.FrameData.cameraData;
        float width = camera.pixelWidth;
        float height = camera.pixelHeight;
        // A fraction of the height, despite the method name: 14 pixels, or 14 / 1080 = 0.013.
        // Below a height of 280, the limit of 0.05 applies.
        float maxRadius = GetMaxBokehRadiusInPixels(height);
        // Height divided by width, from sizes halved with integer division: 1920 x 1080 gives 540
        // / 960 = 0.5625.
        float rcpAspect = ((int)height / 2) / (float)((int)width / 2);
        Material material = m_BokehMat!;
        material.SetVector(cocParams, new(settings.focusDistance.value, GetBlurAtInfinity(settings), maxRadius, rcpAspect));
        int hash = settings.GetValueHash();
        // The hash covers the whole component, so a new focus distance also triggers a
        // recalculation, although the kernel only depends on the blades, radius and proportions.
        if ((hash, maxRadius, rcpAspect) != (bokehHash, bokehMaxRadius, bokehRCPAspect))
        {
            (bokehHash, bokehMaxRadius, bokehRCPAspect) = (hash, maxRadius, rcpAspect);
            PrepareBokehKernel(
                bokehKernel,
                maxRadius,
                rcpAspect,
                settings.bladeCount.value,
                settings.bladeCurvature.value,
                settings.bladeRotation.value
            );
        }
        material.SetVectorArray(kernel, bokehKernel);
        material.SetVector(sourceSize, new(width, height, 1f / width, 1f / height));
        material.SetVector(ShaderPropertyID._DownSampleScaleFactor, new(0.5f, 0.5f, 2f, 2f));
        // The size of one and two half size pixels relative to the frame height, the same unit as
        // the kernel offsets.
        material.SetVector(constants, new(2f / (int)height, 4f / (int)height, 0f, 0f));
    }

    /// <summary>
    /// Returns the blur of infinitely distant points: the diameter of the circle of confusion in millimeters, calculated with
    /// the thin lens formula. A value of 1 causes the maximum blur radius.
    /// </summary>
    internal static float GetBlurAtInfinity(DepthOfField settings)
    {
        // The focal length is in meters here, like the focus distance, but the aperture diameter
        // stays in millimeters, which gives a result in millimeters. With the default settings:
        // 0.05 * 8.93 / 9.95 = 0.045.
        float focalLength = settings.focalLength.value / 1000f;
        float apertureDiameter = settings.focalLength.value / settings.aperture.value;
        return focalLength * apertureDiameter / MathF.Max(settings.focusDistance.value - focalLength, MinFocusDifference);
    }

    /// <summary>Calculates the sample positions: three rings that are deformed to the polygon of the aperture blades.</summary>
    internal static void PrepareBokehKernel(
        Vector4[] kernel,
        float maxRadius,
        float rcpAspect,
        int bladeCount,
        float bladeCurvature,
        float bladeRotation
    )
    {
        float rotation = bladeRotation * Mathf.Deg2Rad;
        // Moves the rings outwards a little, so that their radii are 8/22, 15/22 and 1 instead of
        // 1/3, 2/3 and 1.
        const float gap = 1f / PointsInFirstRing;
        int index = 0;
        for (int ring = 1; ring <= RingCount; ring++)
        {
            float radius = (ring + gap) / (RingCount + gap);
            int pointCount = ring * PointsInFirstRing;
            for (int point = 0; point < pointCount; point++)
            {
                float phi = 2f * MathF.PI * point / pointCount;
                float bladeAngle = 2f * MathF.PI / bladeCount;
                // The angle to the middle of the nearest polygon edge, between -PI / bladeCount
                // and PI / bladeCount. Example with 5 blades of 72 degrees: 51.4 degrees belongs
                // to edge 1 and becomes -20.6.
                float angleInBlade = phi - bladeAngle * MathF.Floor((bladeCount * phi + MathF.PI) / (2f * MathF.PI));
                // The distance from the center to the polygon edge, if the corners are at 1. With
                // 5 blades, it is 0.81 in the middle of an edge. At least 3 blades are needed to
                // keep the cosines positive.
                float polygonRadius = MathF.Cos(MathF.PI / bladeCount) / MathF.Cos(angleInBlade);
                // The exponent blends the shapes: curvature 1 gives the power 0 and thus a circle,
                // curvature 0 the full polygon.
                float r = radius * MathF.Pow(polygonRadius, 1f - bladeCurvature) * maxRadius;
                // The rotation is applied after the polygon radius is known, so the whole shape
                // turns instead of the points sliding along its edges.
                float u = r * MathF.Cos(phi - rotation);
                float v = r * MathF.Sin(phi - rotation);
                // x, y and the length z are relative to the frame height. w is the horizontal
                // offset relative to the width, which keeps the blur round in a wide frame.
                kernel[index++] = new(u, v, MathF.Sqrt(u * u + v * v), u * rcpAspect);
            }
        }
    }

    struct DepthOfFieldData
    {
        public ResourceProxy output;
        public ResourceProxy fullCoCTexture;
        public ResourceProxy blurPing;
        public ResourceProxy blurPong;
        public ResourceProxy depthInput;
        public ResourceProxy colorInput;
    }
}
