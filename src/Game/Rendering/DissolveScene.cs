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

    static readonly RenderTexture?[] viewTextures = new RenderTexture?[COUNT];
    static readonly SceneObject?[] cameraCopies = new SceneObject?[COUNT];

    static DissolveScene() => Screen.SizeChanged += ResizeActiveCopies;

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
        Object.Destroy(cameraCopies[index]);
        var copy = new SceneObject(TEXTURE_NAME + "Camera");
        cameraCopies[index] = copy;
        copy.transform.SetPositionAndRotation(main.transform.position, main.transform.rotation);
        NimbraAdditionalCameraData data = main.GetComponent<NimbraAdditionalCameraData>() is { } mainData
            ? copy.AddComponentCopy(mainData)
            : copy.AddComponent<NimbraAdditionalCameraData>();
        data.cullingLayerMask &= ~(1 << layer);
        Camera camera = copy.AddComponentCopy(main);
        // Some effects render additional layers that the camera data does not exclude.
        camera.cullingMask &= ~(1 << layer);
        camera.targetTexture = GetFittingTexture(index);
        camera.Render();
    }

    /// <summary>Lets the main camera show a blend of the two views.</summary>
    /// <param name="threshold">The progress of the dissolve: 0 shows the first view, 1 the second.</param>
    public static void LerpDissolve(float threshold)
    {
        foreach (SceneObject? copy in cameraCopies)
            if (copy.Exists())
                copy.SetActive(false);
        if (Camera.main is not { } main)
            return;
        NimbraAdditionalCameraData data = main.GetOrAddComponent<NimbraAdditionalCameraData>();
        data.renderConfigIndex = DISSOLVE_CONFIG_INDEX;
        if (dissolveMat is not { } material)
            return;
        material.SetTexture(DISSOLVE_TEX0, GetTexture(0));
        material.SetTexture(DISSOLVE_TEX1, GetTexture(1));
        material.SetFloat(THRESHOLD, threshold);
    }

    /// <summary>Releases the textures and destroys the copies of the camera.</summary>
    public static void Release()
    {
        for (int i = 0; i < COUNT; i++)
        {
            viewTextures[i]?.Release();
            Object.Destroy(cameraCopies[i]);
            cameraCopies[i] = null;
        }
    }

    static RenderTexture GetTexture(int index) =>
        viewTextures[index] is { } texture && texture.Exists() ? texture : viewTextures[index] = CreateTexture(index);

    /// <summary>Returns the texture of a view. If its size differs from the window, a new texture is created.</summary>
    static RenderTexture GetFittingTexture(int index)
    {
        RenderTexture texture = GetTexture(index);
        if ((texture.width, texture.height) == (Screen.width, Screen.height))
            return texture;
        Object.Destroy(texture);
        return GetTexture(index);
    }

    static RenderTexture CreateTexture(int index) =>
        new(Screen.width, Screen.height, 16, RenderTextureFormat.ARGB32) { name = TEXTURE_NAME + index };

    static void ResizeActiveCopies()
    {
        for (int i = 0; i < COUNT; i++)
            if (cameraCopies[i] is { activeInHierarchy: true } copy && copy.Exists())
            {
                Camera camera = copy.GetComponent<Camera>()!;
                camera.targetTexture = GetFittingTexture(i);
                // Render immediately, because the texture may be shown in this frame.
                camera.Render();
            }
    }
}
