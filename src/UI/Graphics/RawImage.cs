namespace Engine.UI;

/// <summary>Displays a texture or a part of it, for example the output of a camera, a video or a downloaded image.</summary>
[ScriptApi]
public class RawImage : MaskableGraphic
{
    [Stored("texture")]
    TextureReference textureReference;

    public Texture? texture
    {
        get => textureReference.Value;
        set
        {
            NotifyImageAssigned();
            if (textureReference.Value == value && !textureReference.IsMissing)
                return;
            textureReference = new(value);
            SetVerticesDirty();
            SetMaterialDirty();
        }
    }

    /// <summary>
    /// Gets or sets the displayed area of the texture. (0, 0, 1, 1) is the entire texture. Outside of it, the wrap mode of the
    /// texture applies.
    /// </summary>
    [Stored]
    public Rect uvRect
    {
        get;
        set
        {
            if (field == value)
                return;
            bool wasOnce = ShowsTextureOnce;
            field = value;
            SetVerticesDirty();
            if (ShowsTextureOnce != wasOnce)
                SetMaterialDirty();
        }
    } = new(0f, 0f, 1f, 1f);

    public override Texture? mainTexture =>
        textureReference.IsUnavailable ? null : textureReference.Value ?? Texture2D.whiteTexture;

    private protected override bool ShowsTextureOnce =>
        textureReference.Value.Exists() && uvRect is { xMin: >= 0f, yMin: >= 0f, xMax: <= 1f, yMax: <= 1f };

    protected override void OnPopulateMesh(MeshBuilder vh)
    {
        if (!textureReference.IsUnavailable)
            vh.AddRectangle(rectTransform.rect, uvRect, color);
    }
}
