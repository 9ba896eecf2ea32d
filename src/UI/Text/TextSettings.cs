namespace Engine.UI;

/// <summary>How a text is laid out. Lengths are those of the canvas.</summary>
public record struct TextSettings
{
    public Font Font { get; set; }
    public float Size { get; set; }
    public Color Color { get; set; }

    /// <summary>Tags in the text say how parts of it look; otherwise they are text like any other.</summary>
    public bool IsRich { get; set; }

    /// <summary>What does not fit into the width goes on in the next line.</summary>
    public bool Wraps { get; set; }

    /// <summary>Lines that do not fit into the height are left out, but for the first.</summary>
    public bool Truncates { get; set; }

    /// <summary>From line to line, as a multiple of what the font asks for.</summary>
    public float LineSpacing { get; set; }
    public Alignment Alignment { get; set; }

    /// <summary>The place for the text. In a direction in which it is 0 the text can be of any length.</summary>
    public Rect Place { get; set; }

    /// <summary>How many pixels of the screen are as long as one unit.</summary>
    public float PixelsPerUnit { get; set; }
}
