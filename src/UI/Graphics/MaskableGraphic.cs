namespace Engine.UI;

/// <summary>An element that masks above it cut: all but the masks' own shapes are.</summary>
[ScriptApi]
public abstract class MaskableGraphic : Graphic
{
    [Stored("maskable")]
    bool isMaskable = true;

    /// <summary>Off for what is to be seen whole, whatever masks stand above it.</summary>
    public bool maskable
    {
        get => isMaskable;
        set
        {
            isMaskable = value;
            Picture?.NoteOrder();
        }
    }

    internal override void Show(CanvasPicture picture, in ElementContext context) =>
        base.Show(picture, isMaskable ? context : context with { Clip = Clip.None, Stencil = 0 });
}
