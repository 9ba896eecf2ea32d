using System.Diagnostics.CodeAnalysis;

namespace Engine.UI;

/// <summary>
/// Displays a text. Tags in angle brackets format parts of it: color=red or color=#RRGGBB, size=30, b and i. Each needs a closing
/// tag, for example &lt;b&gt;bold&lt;/b&gt;.
/// </summary>
[ScriptApi]
public class Label : MaskableGraphic, ILayoutElement
{
    /// <summary>The generator for all labels, which are laid out one after the other.</summary>
    protected static readonly TextGenerator generator = new();

    [Stored("text")]
    string content = "";

    [Stored("font")]
    Font? assignedFont;

    float? cachedWidth;
    (float ForWidth, float Height)? cachedHeight;

    /// <summary>The scale at which the label was displayed in the last frame, relative to its canvas.</summary>
    float lastScale;

    /// <summary>The scale for which the glyphs were drawn.</summary>
    float glyphScale = 1f;

    public virtual string text
    {
        get => content;
        set
        {
            if (content == value)
                return;
            content = value ?? "";
            MarkTextChanged();
        }
    }

    /// <summary>
    /// Gets or sets the font. The default is <see cref="Font.standard"/>, which also supplies the characters that another font
    /// does not contain.
    /// </summary>
    [AllowNull]
    public Font font
    {
        get => assignedFont.Exists() ? assignedFont : Font.standard;
        set => Set(ref assignedFont, value);
    }

    [Stored]
    public float fontSize
    {
        get;
        set => Set(ref field, value);
    } = 24f;

    /// <summary>
    /// Gets or sets whether tags format the text. Disable it for texts that must be displayed unchanged, such as texts that
    /// players have written.
    /// </summary>
    [Stored]
    public bool supportRichText
    {
        get;
        set => Set(ref field, value);
    } = true;

    /// <summary>Gets or sets the alignment of the text in the rectangle.</summary>
    [Stored]
    public Alignment alignment
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>Gets or sets the line spacing as a multiple of the font's line height.</summary>
    [Stored]
    public float lineSpacing
    {
        get;
        set => Set(ref field, value);
    } = 1f;

    /// <summary>Gets or sets whether lines are wrapped at the width of the rectangle.</summary>
    [Stored]
    public bool wraps
    {
        get;
        set => Set(ref field, value);
    } = true;

    /// <summary>
    /// Gets or sets whether lines that do not fit into the rectangle are hidden. The first line is always displayed.
    /// </summary>
    [Stored]
    public bool truncates
    {
        get;
        set => Set(ref field, value);
    } = true;

    /// <summary>Gets the number of screen pixels per unit of the canvas, or 1 without a canvas.</summary>
    public float pixelsPerUnit => canvas?.pixelsPerUnit is > 0f and var resolution ? resolution : 1f;

    /// <summary>Gets the width of the text without line wrapping.</summary>
    public virtual float preferredWidth =>
        cachedWidth ??= generator.GetPreferredWidth(measuredText, GetGenerationSettings(rectTransform.rect.size));

    /// <summary>Gets the height of the text when it is wrapped at the current width.</summary>
    public virtual float preferredHeight
    {
        get
        {
            Vector2 extents = rectTransform.rect.size;
            if (cachedHeight is not var (width, height) || width != extents.x)
            {
                height = generator.GetPreferredHeight(measuredText, GetGenerationSettings(extents));
                cachedHeight = (extents.x, height);
            }
            return height;
        }
    }

    public float minWidth => 0f;
    public float minHeight => 0f;
    public float flexibleWidth => -1f;
    public float flexibleHeight => -1f;
    public int layoutPriority => 0;

    public override Texture mainTexture => GlyphAtlas.Texture;

    public override Material? defaultMaterial => UIMaterials.Text;

    internal override Material? MaskMaterial => UIMaterials.TextMask;

    /// <summary>Gets the pages of the atlas that contain the glyphs of the label, one bit for each page.</summary>
    internal ulong UsedPages { get; private set; }

    /// <summary>Gets the text that is laid out and drawn. Subclasses can return another one than <see cref="text"/>.</summary>
    protected virtual string displayedText => content;

    /// <summary>Gets the text from which the preferred size is calculated.</summary>
    protected virtual string measuredText => displayedText;

    protected internal override bool AlignsAllEdges => false;

    /// <summary>Returns the layout settings for an area of this size. A width or height of 0 is unlimited.</summary>
    [NoVAzaviz]
    public TextSettings GetGenerationSettings(Vector2 extents) =>
        new()
        {
            Font = font,
            Size = fontSize,
            Color = color,
            IsRich = supportRichText,
            Wraps = wraps,
            Truncates = truncates,
            LineSpacing = lineSpacing,
            Alignment = alignment,
            Area = new(rectTransform.rect.x, rectTransform.rect.y, extents.x, extents.y),
            PixelsPerUnit = pixelsPerUnit,
        };

    public override void SetLayoutDirty()
    {
        (cachedWidth, cachedHeight) = (null, null);
        base.SetLayoutDirty();
    }

    public override void OnEnable()
    {
        GlyphAtlas.AddLabel(this);
        base.OnEnable();
    }

    public override void OnDisable()
    {
        base.OnDisable();
        GlyphAtlas.RemoveLabel(this);
    }

    /// <summary>
    /// Redraws the glyphs for the current scale of the label, for example in an enlarged panel. This happens only when the scale
    /// no longer changes, so not during an animation.
    /// </summary>
    internal void UpdateGlyphScale()
    {
        const float Tolerance = 0.03f;
        float previous = lastScale;
        lastScale = MathF.Max(((Vector3)Part.LocalToCanvas.GetColumn(1)).magnitude, 1f);
        if (lastScale != previous || MathF.Abs(lastScale - glyphScale) <= glyphScale * Tolerance)
            return;
        glyphScale = lastScale;
        SetVerticesDirty();
    }

    /// <summary>Returns the size of a text that is wrapped at a maximum width.</summary>
    protected Vector2 GetSizeForWidth(string text, float maxWidth)
    {
        float width = MathF.Min(generator.GetPreferredWidth(text, GetGenerationSettings(default)), maxWidth);
        return new(width, generator.GetPreferredHeight(text, GetGenerationSettings(new(width, 0f))));
    }

    /// <summary>Returns the size of a text without line wrapping. The height is limited to a maximum.</summary>
    protected Vector2 GetSizeForHeight(string text, float maxHeight)
    {
        float height = MathF.Min(generator.GetPreferredHeight(text, GetGenerationSettings(default)), maxHeight);
        return new(generator.GetPreferredWidth(text, GetGenerationSettings(new(0f, height))), height);
    }

    protected void MarkTextChanged()
    {
        SetVerticesDirty();
        SetLayoutDirty();
    }

    /// <summary>Lays out the text and returns its quads. They are valid until another text is laid out.</summary>
    protected ReadOnlySpan<TextQuad> CreateQuads()
    {
        GlyphAtlas.RequestedPages = 0;
        TextSettings settings = GetGenerationSettings(rectTransform.rect.size);
        generator.Generate(displayedText, settings with { PixelsPerUnit = settings.PixelsPerUnit * glyphScale });
        UsedPages = GlyphAtlas.RequestedPages;
        if (generator.HasMissingGlyphs)
            GlyphAtlas.RebuildNextFrame(this);
        return generator.Quads;
    }

    /// <summary>Adds laid-out characters to a mesh.</summary>
    protected static void AddQuads(MeshBuilder vh, ReadOnlySpan<TextQuad> quads)
    {
        Span<UIVertex> corners = vh.AddQuads(quads.Length);
        for (int i = 0; i < quads.Length; i++)
            quads[i].Write(corners.Slice(i * 4, 4));
    }

    protected override void OnPopulateMesh(MeshBuilder vh) => AddQuads(vh, CreateQuads());

    /// <summary>Sets a property that affects the appearance of the text.</summary>
    protected void Set<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value))
            return;
        field = value;
        MarkTextChanged();
    }
}
