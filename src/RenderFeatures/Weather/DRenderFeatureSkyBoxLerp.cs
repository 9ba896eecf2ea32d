using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Draws the blended skyboxes of <see cref="SkyBoxLerp"/> for cameras that have no other sky.</summary>
[ScriptApi]
public sealed class DRenderFeatureSkyBoxLerp : INBRPRenderFeature
{
    const int AfterSky = (int)InjectPoint.RenderSkyBox + 1;

    public static readonly int _Tex0 = Shader.PropertyToID("_Tex0");
    public static readonly int _Tex1 = Shader.PropertyToID("_Tex1");
    public static readonly int _Weight = Shader.PropertyToID("_Weight");
    public static readonly int _Exposure = Shader.PropertyToID("_Exposure");
    public static readonly int _Rotation = Shader.PropertyToID("_Rotation");

    readonly RenderFunc<DummyData> render;

    public Material? m_skyBoxMat;
    public Mesh? m_skyboxSphere;

    Matrix4x4 m_skyMatrix;

    public DRenderFeatureSkyBoxLerp() => render = Render;

    static SkyBoxLerp Skies => VolumeManager.stack.GetComponent<SkyBoxLerp>();

    public override bool IsActive(NBRPRenderGraph graph)
    {
        Camera camera = graph.FrameData.cameraData.camera;
        SkyBoxLerp skies = Skies;
        return (camera.cameraType == CameraType.SceneView || camera.clearFlags != CameraClearFlags.Skybox)
            && !graph.FrameData.cameraData.drawsOver
            && skies.active
            && skies.sky0.value.Exists()
            && skies.sky1.value.Exists()
            && base.IsActive(graph);
    }

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(RenderPassNameConst.DrawSkyBoxPass, AfterSky, SetUp, render);

    /// <summary>
    /// Returns the two skyboxes with the highest weights, and the fraction of the first one. If weights are equal, the skybox
    /// with the lower number is omitted.
    /// </summary>
    internal static (Cubemap? First, Cubemap? Second, float Share) Choose(SkyBoxLerp skies)
    {
        var (w0, w1, w2) = (skies.weight0.value, skies.weight1.value, skies.weight2.value);
        if (w0 <= w1 && w0 <= w2)
            return (skies.sky1.value, skies.sky2.value, Share(w1, w2));
        if (w1 <= w0 && w1 <= w2)
            return (skies.sky0.value, skies.sky2.value, Share(w0, w2));
        return (skies.sky0.value, skies.sky1.value, Share(w0, w1));

        static float Share(float first, float second) => first + second > 0f ? first / (first + second) : 1f;
    }

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.ColorBuffer);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
        ctx.pass.CanMerge = ctx.graph.IsTBDR();
    }

    void Render(PassRenderContext ctx, ref DummyData data)
    {
        if (!m_skyBoxMat.Exists() || !m_skyboxSphere.Exists())
            return;
        SkyBoxLerp skies = Skies;
        var (first, second, share) = Choose(skies);
        m_skyBoxMat.SetTexture(_Tex0, first);
        m_skyBoxMat.SetTexture(_Tex1, second);
        m_skyBoxMat.SetFloat(_Weight, share);
        m_skyBoxMat.SetFloat(_Exposure, skies.exposure.value);
        m_skyBoxMat.SetFloat(_Rotation, skies.rotation.value);
        Vector3 eye = ctx.graph.FrameData.cameraData.camera.transform.position;
        m_skyMatrix = Matrix4x4.TRS(eye, Quaternion.identity, Vector3.one * skies.skyScale.value);
        ctx.cmd.DrawMesh(m_skyboxSphere, m_skyMatrix, m_skyBoxMat, 0, -1);
        ctx.Execute();
    }
}
