namespace Engine.UI;

/// <summary>The settings for the layout of a text. Lengths are in units of the canvas.</summary>
public record struct TextSettings
{
    public Font Font { get; set; }
    public float Size { get; set; }
    public Color Color { get; set; }

    /// <summary>Gets or sets whether tags format the text. Otherwise they are displayed as text.</summary>
    public bool IsRich { get; set; }

    /// <summary>Gets or sets whether lines are wrapped at the width of the area.</summary>
    public bool Wraps { get; set; }

    /// <summary>
    /// Gets or sets whether lines that do not fit into the height are hidden. The first line is always displayed.
    /// </summary>
    public bool Truncates { get; set; }

    /// <summary>Gets or sets the line spacing as a multiple of the font's line height.</summary>
    public float LineSpacing { get; set; }
    public Alignment Alignment { get; set; }

    /// <summary>Gets or sets the area for the text. A width or height of 0 is unlimited.</summary>
    public Rect Area { get; set; }

    /// <summary>Gets or sets the number of screen pixels per unit.</summary>
    public float PixelsPerUnit { get; set; }
}
