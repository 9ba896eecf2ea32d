using Engine;
using NimbraRenderer;
using Object = Engine.Object;

namespace VoskEngine;

/// <summary>
/// Dissolves one view of the scene into another. Two copies of the main camera capture the views, and the main camera then blends
/// them. Afterwards, the caller must restore the renderer configuration of the main camera.
/// </summary>
public static class DissolveScene
{
    const int COUNT = 2;

    /// <summary>The index of the pipeline's renderer configuration that blends the two textures.</summary>
    const int DISSOLVE_CONFIG_INDEX = 3;
    const string TEXTURE_NAME = "Dissolve_";
    const string DISSOLVE_TEX0 = "_DisTex0";
    const string DISSOLVE_TEX1 = "_DisTex1";
    const string THRESHOLD = "_Threshold";

    static readonly RenderTexture?[] m_RenderTexture = new RenderTexture?[COUNT];
    static readonly SceneObject?[] m_CloneObj = new SceneObject?[COUNT];

    static DissolveScene() => Screen.SizeChanged += FitRunningCopies;

    static Material? dissolveMat
    {
        get
        {
            if (!field.Exists())
                field = NimbraRenderPipelineAsset
                    .nimbraAsset?.m_RendererConfigArray.ElementAtOrDefault(DISSOLVE_CONFIG_INDEX)
                    ?.m_RendererFeatures.OfType<DRenderFeatureDissolve>()
                    .FirstOrDefault()
                    ?.dissolveMaterial;
            return field;
        }
    }

    /// <summary>
    /// Captures the view of the main camera. The captured view is updated in each frame until <see cref="LerpDissolve"/> is
    /// called.
    /// </summary>
    /// <param name="index">The index of the view: 0 or 1.</param>
    /// <param name="layer">The layer that is not captured.</param>
    public static void Capture(int index, int layer)
    {
        if (index is < 0 or >= COUNT || Camera.main is not { } main)
            return;
        Object.Destroy(m_CloneObj[index]);
        var copy = new SceneObject(TEXTURE_NAME + "Camera");
        m_CloneObj[index] = copy;
        copy.transform.SetPositionAndRotation(main.transform.position, main.transform.rotation);
        NimbraAdditionalCameraData data = main.GetComponent<NimbraAdditionalCameraData>() is { } own
            ? copy.AddCopy(own)
            : copy.AddComponent<NimbraAdditionalCameraData>();
        data.cullingLayerMask &= ~(1 << layer);
        Camera camera = copy.AddCopy(main);
        // Some effects render additional layers that the camera data does not exclude.
        camera.cullingMask &= ~(1 << layer);
        camera.targetTexture = Fit(index);
        camera.Render();
    }

    /// <summary>Lets the main camera show a blend of the two views.</summary>
    /// <param name="threshold">The progress of the dissolve: 0 shows the first view, 1 the second.</param>
    public static void LerpDissolve(float threshold)
    {
        foreach (SceneObject? copy in m_CloneObj)
            if (copy.Exists())
                copy.SetActive(false);
        if (Camera.main is not { } main)
            return;
        NimbraAdditionalCameraData data = main.GetOrAddComponent<NimbraAdditionalCameraData>();
        data.renderConfigIndex = DISSOLVE_CONFIG_INDEX;
        if (dissolveMat is not { } material)
            return;
        material.SetTexture(DISSOLVE_TEX0, TextureOf(0));
        material.SetTexture(DISSOLVE_TEX1, TextureOf(1));
        material.SetFloat(THRESHOLD, threshold);
    }

    /// <summary>Releases the textures and destroys the copies of the camera.</summary>
    public static void Release()
    {
        for (int i = 0; i < COUNT; i++)
        {
            m_RenderTexture[i]?.Release();
            Object.Destroy(m_CloneObj[i]);
            m_CloneObj[i] = null;
        }
    }

    static RenderTexture TextureOf(int index) =>
        m_RenderTexture[index] is { } texture && texture.Exists() ? texture : m_RenderTexture[index] = Make(index);

    /// <summary>Returns the texture of a view. If its size differs from the window, a new texture is created.</summary>
    static RenderTexture Fit(int index)
    {
        RenderTexture texture = TextureOf(index);
        if ((texture.width, texture.height) == (Screen.width, Screen.height))
            return texture;
        Object.Destroy(texture);
        return TextureOf(index);
    }

    static RenderTexture Make(int index) =>
        new(Screen.width, Screen.height, 16, RenderTextureFormat.ARGB32) { name = TEXTURE_NAME + index };

    static void FitRunningCopies()
    {
        for (int i = 0; i < COUNT; i++)
            if (m_CloneObj[i] is { activeInHierarchy: true } copy && copy.Exists())
            {
                Camera camera = copy.GetComponent<Camera>()!;
                camera.targetTexture = Fit(i);
                // Render immediately, because the texture may be shown in this frame.
                camera.Render();
            }
    }
}
