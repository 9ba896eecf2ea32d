using System.Diagnostics.CodeAnalysis;

namespace Engine.UI;

/// <summary>
/// A text. Parts of it can look different: color=red or color=#RRGGBB, size=30, b and i in angle brackets, each with its end, as
/// &lt;b&gt;so&lt;/b&gt;.
/// </summary>
[ScriptApi]
public class Label : MaskableGraphic, ILayoutElement
{
    /// <summary>Labels are laid out one after the other, so one generator serves them all.</summary>
    protected static readonly TextGenerator generator = new();

    [Stored("text")]
    string content = "";

    [Stored("font")]
    Font? letters;

    float? wantedWidth;
    (float ForWidth, float Height)? wantedHeight;

    /// <summary>How much larger the label was shown in the last frame than its canvas has it.</summary>
    float shownScale;

    /// <summary>The same for what its letters were drawn for.</summary>
    float drawnScale = 1f;

    public virtual string text
    {
        get => content;
        set
        {
            if (content == value)
                return;
            content = value ?? "";
            NoteText();
        }
    }

    /// <summary>The common fonts until another one is set. They also have what that does not.</summary>
    [AllowNull]
    public Font font
    {
        get => letters.Exists() ? letters : Font.standard;
        set => Set(ref letters, value);
    }

    [Stored]
    public float fontSize
    {
        get;
        set => Set(ref field, value);
    } = 24f;

    /// <summary>Off for a text that is shown as it is, whatever tags it seems to hold: what players write, for one.</summary>
    [Stored]
    public bool supportRichText
    {
        get;
        set => Set(ref field, value);
    } = true;

    /// <summary>Where the text stands in the rectangle.</summary>
    [Stored]
    public Alignment alignment
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>From line to line, as a multiple of what the font asks for.</summary>
    [Stored]
    public float lineSpacing
    {
        get;
        set => Set(ref field, value);
    } = 1f;

    /// <summary>What is longer than the rectangle goes on in the next line.</summary>
    [Stored]
    public bool wraps
    {
        get;
        set => Set(ref field, value);
    } = true;

    /// <summary>Lines that do not fit into the rectangle are left out, but for the first.</summary>
    [Stored]
    public bool truncates
    {
        get;
        set => Set(ref field, value);
    } = true;

    /// <summary>How many pixels of the screen are as long as one unit: letters are drawn for this size.</summary>
    public float pixelsPerUnit => canvas?.pixelsPerUnit is > 0f and var density ? density : 1f;

    /// <summary>The width of the text when no line has to end.</summary>
    public virtual float preferredWidth =>
        wantedWidth ??= generator.GetPreferredWidth(wantedText, GetGenerationSettings(rectTransform.rect.size));

    /// <summary>The height of the text in the rectangle's width.</summary>
    public virtual float preferredHeight
    {
        get
        {
            Vector2 extents = rectTransform.rect.size;
            if (wantedHeight is not var (width, height) || width != extents.x)
            {
                height = generator.GetPreferredHeight(wantedText, GetGenerationSettings(extents));
                wantedHeight = (extents.x, height);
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

    /// <summary>The pages of the atlas that its letters lie on.</summary>
    internal ulong UsedPages { get; private set; }

    /// <summary>What is laid out and drawn: the text, unless a subclass makes something else of it.</summary>
    protected virtual string shownText => content;

    /// <summary>What the label wants to have room for.</summary>
    protected virtual string wantedText => shownText;

    protected internal override bool StretchesToPixels => false;

    /// <summary>How a text is laid out in a place of this size; a direction in which that is 0 has no end.</summary>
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
            Place = new(rectTransform.rect.x, rectTransform.rect.y, extents.x, extents.y),
            PixelsPerUnit = pixelsPerUnit,
        };

    public override void SetLayoutDirty()
    {
        (wantedWidth, wantedHeight) = (null, null);
        base.SetLayoutDirty();
    }

    public override void OnEnable()
    {
        GlyphAtlas.Join(this);
        base.OnEnable();
    }

    public override void OnDisable()
    {
        base.OnDisable();
        GlyphAtlas.Leave(this);
    }

    /// <summary>In a panel that is shown enlarged letters are drawn for that size: once it keeps it, as it may only be growing.</summary>
    internal void FollowScale()
    {
        const float Unseen = 0.03f;
        float former = shownScale;
        shownScale = MathF.Max(((Vector3)Part.Place.GetColumn(1)).magnitude, 1f);
        if (shownScale != former || MathF.Abs(shownScale - drawnScale) <= drawnScale * Unseen)
            return;
        drawnScale = shownScale;
        SetVerticesDirty();
    }

    /// <summary>The size of a text that goes on in the next line at a width.</summary>
    protected Vector2 SizeWithin(string text, float maxWidth)
    {
        float width = MathF.Min(generator.GetPreferredWidth(text, GetGenerationSettings(default)), maxWidth);
        return new(width, generator.GetPreferredHeight(text, GetGenerationSettings(new(width, 0f))));
    }

    /// <summary>The size of a text that may not be higher than this.</summary>
    protected Vector2 SizeBelow(string text, float maxHeight)
    {
        float height = MathF.Min(generator.GetPreferredHeight(text, GetGenerationSettings(default)), maxHeight);
        return new(generator.GetPreferredWidth(text, GetGenerationSettings(new(0f, height))), height);
    }

    /// <summary>The text that is shown has changed.</summary>
    protected void NoteText()
    {
        SetVerticesDirty();
        SetLayoutDirty();
    }

    /// <summary>The text as it is drawn in the rectangle now, until another one is laid out.</summary>
    protected ReadOnlySpan<TextQuad> LayOut()
    {
        GlyphAtlas.AskedPages = 0;
        TextSettings settings = GetGenerationSettings(rectTransform.rect.size);
        generator.LayOut(shownText, settings with { PixelsPerUnit = settings.PixelsPerUnit * drawnScale });
        UsedPages = GlyphAtlas.AskedPages;
        if (generator.IsUnfinished)
            GlyphAtlas.Wait(this);
        return generator.Quads;
    }

    /// <summary>Adds letters that were laid out to a mesh.</summary>
    protected static void AddQuads(MeshBuilder vh, ReadOnlySpan<TextQuad> quads)
    {
        Span<UIVertex> corners = vh.AddQuads(quads.Length);
        for (int i = 0; i < quads.Length; i++)
            quads[i].Write(corners.Slice(i * 4, 4));
    }

    protected override void OnPopulateMesh(MeshBuilder vh) => AddQuads(vh, LayOut());

    /// <summary>Sets what the text looks like.</summary>
    protected void Set<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value))
            return;
        field = value;
        NoteText();
    }
}
