/*
 * Draws a sphere around the camera with a blend of two skyboxes. IsActive decides by camera and
 * settings, and AddRenderPasses queues a pass just after the regular skybox point. In Render,
 * SelectSkyboxes reduces the three weighted skyboxes to two and one fraction, which go to the
 * material before the mesh is drawn.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws the blended skyboxes of <see cref="SkyBoxLerp"/> for cameras that have no other sky, and for all scene view cameras.
/// </summary>
[ScriptApi]
public sealed class DRenderFeatureSkyBoxLerp : INBRPRenderFeature
{
    const int AfterSkyPoint = (int)InjectPoint.RenderSkyBox + 1;

    public static readonly int _Tex0 = Shader.PropertyToID("_Tex0");
    public static readonly int _Tex1 = Shader.PropertyToID("_Tex1");
    public static readonly int _Weight = Shader.PropertyToID("_Weight");
    public static readonly int _Exposure = Shader.PropertyToID("_Exposure");
    public static readonly int _Rotation = Shader.PropertyToID("_Rotation");

    readonly RenderFunc<DummyData> render;

    public Material? m_skyBoxMat;
    public Mesh? m_skyboxSphere;

    Matrix4x4 skyMatrix;

    public DRenderFeatureSkyBoxLerp() => render = Render;

    static SkyBoxLerp Settings => VolumeManager.stack.GetComponent<SkyBoxLerp>();

    public override bool IsActive(NBRPRenderGraph graph)
    {
        Camera camera = graph.FrameData.cameraData.camera;
        SkyBoxLerp settings = Settings;
        // The check uses the "active" member of the volume component, not the isActive parameter.
        // The third skybox is not required.
        return (camera.cameraType == CameraType.SceneView || camera.clearFlags != CameraClearFlags.Skybox)
            && !graph.FrameData.cameraData.drawsOverOthers
            && settings.active
            && settings.sky0.value.Exists()
            && settings.sky1.value.Exists()
            && base.IsActive(graph);
    }

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(RenderPassNameConst.DrawSkyBoxPass, AfterSkyPoint, SetUp, render);

    /// <summary>
    /// Returns the two skyboxes with the highest weights in their numerical order, and the weight of the first as a fraction of
    /// the sum of both weights. If several skyboxes share the lowest weight, the first of them is omitted.
    /// </summary>
    internal static (Cubemap? First, Cubemap? Second, float FirstFraction) SelectSkyboxes(SkyBoxLerp settings)
    {
        var (w0, w1, w2) = (settings.weight0.value, settings.weight1.value, settings.weight2.value);
        // Weights of 0.2, 0.6 and 0.2 omit the first skybox, although the third ties with it, and
        // give 0.6 / 0.8 = 0.75 for the second.
        if (w0 <= w1 && w0 <= w2)
            return (settings.sky1.value, settings.sky2.value, GetFraction(w1, w2));
        if (w1 <= w0 && w1 <= w2)
            return (settings.sky0.value, settings.sky2.value, GetFraction(w0, w2));
        // Reached when the third weight is lower than both others, since ties were handled above.
        return (settings.sky0.value, settings.sky1.value, GetFraction(w0, w1));

        // Avoids dividing zero by zero. If all weights are 0, the result is the second skybox with
        // a fraction of 1, so it is shown alone.
        static float GetFraction(float first, float second) => first + second > 0f ? first / (first + second) : 1f;
    }

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.ColorBuffer);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
        ctx.pass.CanMerge = ctx.graph.IsTBDR();
    }

    void Render(PassRenderContext ctx, ref DummyData data)
    {
        // IsActive does not check these two assets, so a missing one leaves the pass without a
        // draw.
        if (!m_skyBoxMat.Exists() || !m_skyboxSphere.Exists())
            return;
        SkyBoxLerp settings = Settings;
        var (first, second, fraction) = SelectSkyboxes(settings);
        m_skyBoxMat.SetTexture(_Tex0, first);
        m_skyBoxMat.SetTexture(_Tex1, second);
        m_skyBoxMat.SetFloat(_Weight, fraction);
        m_skyBoxMat.SetFloat(_Exposure, settings.exposure.value);
        m_skyBoxMat.SetFloat(_Rotation, settings.rotation.value);
        Vector3 cameraPosition = ctx.graph.FrameData.cameraData.camera.transform.position;
        // Centering the sphere on the camera keeps the sky at the same distance wherever the
        // camera moves. The matrix has no rotation because the angle goes to the material.
        skyMatrix = Matrix4x4.TRS(cameraPosition, Quaternion.identity, Vector3.one * settings.skyScale.value);
        // The pass index -1 draws all passes of the material.
        ctx.cmd.DrawMesh(m_skyboxSphere, skyMatrix, m_skyBoxMat, 0, -1);
        ctx.Execute();
    }
}
