using Engine;
using Engine.UI;

/// <summary>The type of component that displays the surface of a card.</summary>
public enum ScratchCardRenderType
{
    MeshRenderer = 0,
    SpriteRenderer = 1,
    CanvasRenderer = 2,
}

/// <summary>
/// Sets up a scratch card: assigns missing cameras and materials, and activates the surface that <see cref="RenderType"/>
/// selects.
/// </summary>
public sealed class ScratchCardManager : Component
{
    const string MaskProgressCutOffField = "_CutOff";

    public Camera? MainCamera;
    public ScratchCardRenderType RenderType;

    /// <summary>The image that is scratched off.</summary>
    public Sprite? ScratchSurfaceSprite;

    /// <summary>Whether the image has transparent areas, which are ignored when the progress is measured.</summary>
    public bool ScratchSurfaceSpriteHasAlpha;

    /// <summary>The opacity below which an area counts as transparent.</summary>
    public float MaskProgressCutOffValue = 0.33f;

    /// <summary>The texture with the shape of the brush.</summary>
    public Texture? EraseTexture;
    public Vector2 EraseTextureScale = Vector2.one;
    public ScratchCard? Card;
    public ScratchCard.ScratchMode Mode;
    public EraseProgress? Progress;

    /// <summary>The object with the surface for <see cref="ScratchCardRenderType.MeshRenderer"/>.</summary>
    public SceneObject? MeshCard;

    /// <summary>The object with the surface for <see cref="ScratchCardRenderType.SpriteRenderer"/>.</summary>
    public SceneObject? SpriteCard;

    /// <summary>The object with the surface for <see cref="ScratchCardRenderType.CanvasRenderer"/>.</summary>
    public SceneObject? ImageCard;

    public Shader? MaskShader;
    public Shader? BrushShader;
    public Shader? MaskProgressShader;
    public Shader? MaskProgressCutOffShader;

    Material? eraserMaterial;

    public override void OnCreate()
    {
        if (!Card.Exists())
        {
            Debug.LogError("ScratchCardManager has no card: set the field Card.", this);
            return;
        }
        if (!Card.MainCamera.Exists())
            Card.MainCamera = MainCamera.Exists() ? MainCamera : Camera.main;
        Debug.Log(Camera.main);
        if (!Card.UICamera.Exists())
            Card.UICamera = SceneObject.Find("UICamera")?.GetComponent<Camera>();
        Texture? texture = ScratchSurfaceSprite?.texture;
        if (!Card.ScratchSurface.Exists())
            Card.ScratchSurface = CreateMaterial(MaskShader, texture);
        if (!Card.Eraser.Exists())
            Card.Eraser = eraserMaterial = CreateMaterial(BrushShader, EraseTexture);
        Card.BrushScale = EraseTextureScale;
        Card.Mode = Mode;
        if (!Card.Progress.Exists())
            AddProgress(Card);
        ShowSurface(Card, texture);
    }

    public void SetEraseTexture(Texture texture)
    {
        if ((eraserMaterial ?? Card?.Eraser) is { } eraser)
            eraser.mainTexture = texture;
    }

    public void ResetScratchCard() => Card?.Reset();

    static Material CreateMaterial(Shader? shader, Texture? texture)
    {
        Material material = shader.Exists() ? new(shader) : new();
        material.mainTexture = texture;
        return material;
    }

    void AddProgress(ScratchCard card)
    {
        card.Progress = CreateMaterial(ScratchSurfaceSpriteHasAlpha ? MaskProgressCutOffShader : MaskProgressShader, null);
        if (ScratchSurfaceSpriteHasAlpha)
            card.Progress.SetFloat(MaskProgressCutOffField, MaskProgressCutOffValue);
    }

    void ShowSurface(ScratchCard card, Texture? texture)
    {
        SceneObject? selectedSurface = RenderType switch
        {
            ScratchCardRenderType.MeshRenderer => MeshCard,
            ScratchCardRenderType.SpriteRenderer => SpriteCard,
            ScratchCardRenderType.CanvasRenderer => ImageCard,
            _ => null,
        };
        if (!selectedSurface.Exists())
            return;
        foreach (SceneObject? surface in (ReadOnlySpan<SceneObject?>)[MeshCard, SpriteCard, ImageCard])
            if (surface.Exists())
                surface.SetActive(surface == selectedSurface);
        card.Surface = selectedSurface.transform;
        if (selectedSurface.GetComponent<RawImage>() is { } image)
            (image.texture, image.material) = (texture, card.ScratchSurface);
        else if (selectedSurface.GetComponent<Renderer>() is { } renderer)
        {
            renderer.sharedMaterial = card.ScratchSurface;
            if (renderer is SpriteRenderer spriteRenderer)
                spriteRenderer.sprite = ScratchSurfaceSprite;
        }
    }
}
