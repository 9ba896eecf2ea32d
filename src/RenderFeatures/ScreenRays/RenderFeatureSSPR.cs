/*
 * Computes a planar reflection with four compute dispatches that pass their results on through a
 * buffer and an intermediate texture. IsActive looks up the tagged plane object and keeps it for
 * GetPlane, so it has to run before Render. SetUp derives the reduced size from the quality
 * setting and allocates one buffer element per pixel. Render then clears the buffer, fills it,
 * resolves it to colors and filters these into the output texture. Each step reads what the
 * previous one wrote, so the order is fixed.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Screen-space planar reflections (SSPR): copies each pixel of the frame to the position where a plane reflects it. Transparent
/// objects such as water read the result as "SSPRReflection". The scene must contain an object with the tag "SSPRPlane".
/// </summary>
[ScriptApi]
public sealed class RenderFeatureSSPR : INBRPRenderFeature
{
    public const string SSPRTagName = "SSPRPlane";
    /// <summary>
    /// The edge length of a thread group in pixels, by which Render divides the texture size. It
    /// must match the group size declared in the kernels.
    /// </summary>
    const int GroupSize = 32;
    /// <summary>
    /// This kernel and the next are addressed by their position in the compute shader, whereas
    /// those in SSPRConstantBuffer.Kernels are found by name. Reordering the kernels in the shader
    /// therefore breaks these two numbers.
    /// </summary>
    const int ResolveKernel = 2;
    const int FilterKernel = 3;

    readonly RenderFunc<SSPRData> render;

    /// <summary>
    /// The compute shader with four kernels: "CSMain_Stretch", "CSClear", a kernel that reads the colors, and a kernel that fills
    /// gaps.
    /// </summary>
    public ComputeShader? m_shader;

    /// <summary>
    /// The result of the latest search. It is null if no object has the tag.
    /// </summary>
    SceneObject? ssprPlane;

    public RenderFeatureSSPR() => render = Render;

    /// <summary>
    /// The search for the plane comes last, so it runs only if the other conditions hold. It also
    /// refreshes ssprPlane. The object is required even if the settings define the plane by a
    /// height alone.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph)
        && m_shader.Exists()
        && VolumeManager.stack.GetComponent<SSPR>().IsActive()
        && GetSSPRPlane() is not null;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(SSPRConstantBuffer.SSPRPass, InjectPoint.RenderSSPR, SetUp, render);

    SceneObject? GetSSPRPlane() => ssprPlane = SceneObject.FindWithTag(SSPRTagName);

    /// <summary>
    /// The factor applies to each side, so Mobile computes a sixteenth of the pixels of Full. Full
    /// and undefined values use the camera's size.
    /// </summary>
    static float GetSSPRQulityScale(SSPR settings) =>
        settings.Quality.value switch
        {
            SSPRQuality.Mobile => 0.25f,
            SSPRQuality.Half => 0.5f,
            _ => 1f,
        };

    static void SetUp(PassSetUpContext ctx, ref SSPRData data)
    {
        float scale = GetSSPRQulityScale(VolumeManager.stack.GetComponent<SSPR>());
        CameraData camera = ctx.graph.FrameData.cameraData;
        ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthTexture);
        data.colorTexture = ctx.pass.InputTexture(RTNameConst.PrePassOut);
        // Truncation could give 0 for a very small camera, and a texture or buffer must not be
        // empty: 3 pixels at a scale of 0.25 give 0.75, which becomes 0 and is raised to 1.
        data.width = Math.Max((int)(scale * camera.pixelWidth), 1);
        data.height = Math.Max((int)(scale * camera.pixelHeight), 1);
        var desc = new TextureDesc(data.width, data.height)
        {
            colorFormat = GraphicsFormat.R8G8B8A8_UNorm,
            enableRandomWrite = true,
        };
        // Holds one unsigned integer per pixel of the reduced size, for example 480 * 270 = 129600
        // elements. The kernels must compute their index with the same width, which they receive
        // in PixelInfo.
        data.encoder = ctx.graph.CreateInternalComputeBuffer(
            SSPRConstantBuffer.Encoder,
            new(
                SSPRConstantBuffer.Encoder,
                data.width * data.height,
                sizeof(uint),
                ComputeBufferType.Structured,
                ComputeBufferMode.Immutable
            ),
            ctx.pass
        );
        data.internalTexture = ctx.graph.CreateInternalTexture(SSPRConstantBuffer.SSPRInternal, desc, ctx.pass);
        // Unlike the buffer and the intermediate texture, the result is not internal to this pass,
        // because later passes sample it.
        data.reflectTexture = ctx.graph.CreateTexture(SSPRConstantBuffer.SSPRResult, desc);
        ctx.pass.OutputTexture(data.reflectTexture, NBRPTextureUsage.Uniform);
    }

    void Render(PassRenderContext ctx, ref SSPRData data)
    {
        SSPR settings = VolumeManager.stack.GetComponent<SSPR>();
        CommandBuffer cmd = ctx.cmd;
        ComputeShader shader = m_shader!;
        cmd.EnableKeyword(NBRPShaderKeywords.SSPRENANLE);
        // The reciprocal of the scale, the number of camera pixels per reflection pixel along each
        // side: 1, 2 or 4.
        cmd.SetGlobalFloat(SSPRConstantBuffer.SSPRScale, 1f / GetSSPRQulityScale(settings));
        cmd.SetComputeVector(
            shader,
            SSPRConstantBuffer.StretchInfo,
            new(settings.StretchCameraDirection.value, settings.StretchThreshold.value, settings.StretchIntensity.value, 0f)
        );
        // The components xy hold the size of a pixel in texture coordinates, and zw the size of
        // the texture in pixels.
        cmd.SetComputeVector(
            shader,
            SSPRConstantBuffer.PixelInfo,
            new(1f / data.width, 1f / data.height, data.width, data.height)
        );
        // The third component passes on the blend factor of the volume, by which the reflection
        // can fade in and out.
        cmd.SetComputeVector(
            shader,
            SSPRConstantBuffer.FadeOutParams,
            new(settings.FadeOutVerticle.value, settings.FadeOutHorizontal.value, settings.Enable.blendFactor, 0f)
        );
        cmd.SetComputeFloat(shader, SSPRConstantBuffer.StartDistance, settings.StartDistance.value);
        // Shaders of the reflecting surface use the plane to distort the reflection by the waves.
        cmd.SetGlobalVector(SSPRConstantBuffer.PlaneInfo, GetPlane(settings));

        // Rounds up, so that the last, partly filled group is included: 540 pixels give (540 + 31)
        // / 32 = 17 groups.
        int width = (data.width + GroupSize - 1) / GroupSize;
        int height = (data.height + GroupSize - 1) / GroupSize;
        ComputeBuffer? encoder = ctx.pass.GetGraphicBuffer(data.encoder);
        RenderTargetId resolvedColor = ctx.pass.GetGraphicIdentier(data.internalTexture);
        // Buffers are bound per kernel, so the same buffer is bound again for each kernel that
        // uses it.
        foreach (string kernelName in SSPRConstantBuffer.Kernels)
        {
            int kernelIndex = shader.FindKernel(kernelName);
            cmd.SetComputeBuffer(shader, kernelIndex, SSPRConstantBuffer.ReflectBuffer, encoder);
            cmd.Dispatch(shader, kernelIndex, width, height, 1);
        }
        // The resolve step turns the buffer into colors, which it reads from the frame bound as
        // SceneColor. The binding must precede the dispatch.
        cmd.SetComputeTexture(shader, ResolveKernel, SSPRConstantBuffer.ReflectionResolve, resolvedColor);
        cmd.SetComputeBuffer(shader, ResolveKernel, SSPRConstantBuffer.ReflectBuffer, encoder);
        ctx.SetGlobalTexture(data.colorTexture, SSPRConstantBuffer.SceneColor);
        cmd.Dispatch(shader, ResolveKernel, width, height, 1);
        RenderTargetId result = ctx.pass.GetGraphicIdentier(data.reflectTexture);
        // The filter reads the resolved colors and writes to a separate texture, so that its input
        // stays unchanged while neighboring pixels are processed.
        cmd.SetComputeTexture(shader, FilterKernel, SSPRConstantBuffer.ReflectFilter, result);
        cmd.SetComputeTexture(shader, FilterKernel, SSPRConstantBuffer.ReflectionResolve, resolvedColor);
        cmd.Dispatch(shader, FilterKernel, width, height, 1);
    }

    /// <summary>Returns the plane as its normal (xyz) and its distance from the origin (w).</summary>
    Vector4 GetPlane(SSPR settings)
    {
        // The height is used if the settings ask for it or if the object no longer exists.
        if (!settings.UseTagObjectTransform.value || !ssprPlane.Exists())
            return new(0f, 1f, 0f, settings.WaterHeight.value);
        Transform transform = ssprPlane.transform;
        Vector3 normal = transform.rotation * Vector3.up;
        // A point p lies on the plane if dot(p, normal) equals w. An unrotated object at (5, 3, 2)
        // gives the normal (0, 1, 0) and w = 3, the same as a WaterHeight of 3.
        return new(normal.x, normal.y, normal.z, Vector3.Dot(transform.position, normal));
    }

    /// <summary>
    /// Carries the handles and the reduced size from SetUp to Render, so that the dispatches cover
    /// exactly the allocated textures.
    /// </summary>
    struct SSPRData
    {
        public ResourceProxy colorTexture;
        public ResourceProxy encoder;
        public ResourceProxy internalTexture;
        public ResourceProxy reflectTexture;
        public int width;
        public int height;
    }

    static class SSPRConstantBuffer
    {
        public const string SSPRPass = "SSPR";
        public const string Encoder = "SSPREncoder";
        public const string SSPRInternal = "SSPRInternal";
        public const string SSPRResult = "SSPROutput";
        /// <summary>
        /// Render dispatches these in array order. The buffer must be cleared before it is filled,
        /// or entries of an earlier frame would remain.
        /// </summary>
        public static readonly string[] Kernels = ["CSClear", "CSMain_Stretch"];
        public static readonly int ReflectBuffer = Shader.PropertyToID("ReflectBuffer");
        public static readonly int PixelInfo = Shader.PropertyToID("PixelInfo");
        public static readonly int StretchInfo = Shader.PropertyToID("StretchInfo");
        public static readonly int PlaneInfo = Shader.PropertyToID("PlaneInfo");
        public static readonly int FadeOutParams = Shader.PropertyToID("FadeOutParams");
        public static readonly int SSPRScale = Shader.PropertyToID("SSPRScale");
        public static readonly int ReflectionResolve = Shader.PropertyToID("ReflectionResolve");
        public static readonly int SceneColor = Shader.PropertyToID("SceneColor");
        public static readonly int ReflectFilter = Shader.PropertyToID("ReflectFilter");
        public static readonly int StartDistance = Shader.PropertyToID("StartDistance");
    }
}
