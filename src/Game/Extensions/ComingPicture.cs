using Engine;
using Engine.UI;
using VoskEngine;

namespace VoskPallad;

/// <summary>
/// Loads the texture that a UI element is going to show. Only the last request counts: a new request, or a texture that is
/// assigned in the meantime, cancels the previous one. A copy of the element loads the same texture.
/// </summary>
sealed class ComingPicture : Component
{
    /// <summary>The path of the requested texture, or an empty string if nothing is loading.</summary>
    [Stored]
    string path = "";

    /// <summary>Whether the texture will be added to the texture atlas.</summary>
    [Stored]
    bool isPacked;

    AssetLoad? load;

    public bool IsAwaited => load is not null;

    public static void Load(Graphic element, string path, bool isPacked = false)
    {
        ComingPicture coming = element.GetOrAddComponent<ComingPicture>();
        coming.Forget();
        (coming.path, coming.isPacked) = (path, isPacked);
        coming.Begin();
    }

    public void Forget()
    {
        load?.Release();
        End();
    }

    public override void OnCreate()
    {
        if (path != "" && !IsAwaited)
            Begin();
    }

    protected override void TakeApart()
    {
        base.TakeApart();
        Forget();
    }

    void Begin()
    {
        if (GetComponent<Graphic>() is not { } element)
            return;
        element.PictureGiven += Forget;
        load = new(path, typeof(Texture2D));
        load.GiveTo<Texture2D>(
            element,
            texture =>
            {
                var (shown, isShownPacked) = (path, isPacked);
                End();
                if (element is Image image)
                    image.Show(texture, shown);
                else if (element is RawImage raw)
                    raw.Show(texture, isShownPacked ? shown : null);
            }
        );
    }

    void End()
    {
        (path, load) = ("", null);
        if (GetComponent<Graphic>() is { } element)
            element.PictureGiven -= Forget;
    }
}
