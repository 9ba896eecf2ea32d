using Engine;
using Engine.UI;
using VoskEngine;

namespace VoskPallad;

/// <summary>
/// Loads the picture that an element is to show. The newest wish for an element counts, whichever comes last, and also a picture that it
/// is given meanwhile is a newer one. A copy of the element waits for the same picture.
/// </summary>
sealed class ComingPicture : Component
{
    /// <summary>Empty when nothing is coming.</summary>
    [Stored]
    string path = "";

    /// <summary>It will be shown by way of the atlas.</summary>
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
