using Engine;
using Engine.UI;
using VoskEngine;

namespace VoskPallad;

/// <summary>
/// Loads the texture that a UI element is going to show. Only the last request counts: a new request, or a texture that is
/// assigned in the meantime, cancels the previous one. A copy of the element loads the same texture.
/// </summary>
sealed class GraphicTextureLoader : Component
{
    /// <summary>The path of the requested texture, or an empty string if nothing is loading.</summary>
    [Stored]
    string path = "";

    /// <summary>Whether the texture will be added to the texture atlas.</summary>
    [Stored]
    bool isPacked;

    AssetLoad? load;

    public bool IsLoading => load is not null;

    public static void Load(Graphic element, string path, bool isPacked = false)
    {
        GraphicTextureLoader loader = element.GetOrAddComponent<GraphicTextureLoader>();
        loader.Cancel();
        (loader.path, loader.isPacked) = (path, isPacked);
        loader.StartLoading();
    }

    public void Cancel()
    {
        load?.Release();
        ResetRequest();
    }

    public override void OnCreate()
    {
        if (path != "" && !IsLoading)
            StartLoading();
    }

    protected override void DestroyCore()
    {
        base.DestroyCore();
        Cancel();
    }

    void StartLoading()
    {
        if (GetComponent<Graphic>() is not { } element)
            return;
        element.ImageAssigned += Cancel;
        load = new(path, typeof(Texture2D));
        load.PassTo<Texture2D>(
            element,
            texture =>
            {
                var (loadedPath, wasPacked) = (path, isPacked);
                ResetRequest();
                if (element is Image image)
                    image.Show(texture, loadedPath);
                else if (element is RawImage rawImage)
                    rawImage.Show(texture, wasPacked ? loadedPath : null);
            }
        );
    }

    void ResetRequest()
    {
        (path, load) = ("", null);
        if (GetComponent<Graphic>() is { } element)
            element.ImageAssigned -= Cancel;
    }
}
