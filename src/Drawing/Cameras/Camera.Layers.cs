namespace Engine;

// Hides all layers from a camera while another camera shows the scene.
public sealed partial class Camera : IStoreHooks
{
    [Stored("isBlind")]
    bool areLayersHidden;

    /// <summary>The culling mask that <see cref="RestoreLayers"/> restores.</summary>
    [Stored("sight")]
    LayerMask savedCullingMask;

    /// <summary>Clears the culling mask until <see cref="RestoreLayers"/> is called.</summary>
    [NoVAzaviz]
    public void HideAllLayers()
    {
        if (!areLayersHidden)
            savedCullingMask = cullingMask;
        (areLayersHidden, cullingMask) = (true, default);
    }

    /// <summary>Restores the culling mask that <see cref="HideAllLayers"/> cleared.</summary>
    [NoVAzaviz]
    public void RestoreLayers()
    {
        if (areLayersHidden)
            (areLayersHidden, cullingMask) = (false, savedCullingMask);
    }

    void IStoreHooks.BeforeStoring() { }

    /// <summary>
    /// Restores the culling mask of a loaded or copied camera, because the code that called <see cref="HideAllLayers"/> only
    /// restores the original camera.
    /// </summary>
    void IStoreHooks.AfterLoading() => RestoreLayers();
}
