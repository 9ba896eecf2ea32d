namespace Engine.UI;

/// <summary>An element that masks above it cut: all but the masks' own shapes are.</summary>
[ScriptApi]
public abstract class MaskableGraphic : Graphic
{
    /// <summary>Off for what is to be seen whole, whatever masks stand above it.</summary>
    [Stored]
    public bool maskable
    {
        get;
        set
        {
            field = value;
            Picture?.NoteOrder();
        }
    } = true;

    internal override void Show(CanvasPicture picture, in ElementContext context) =>
        base.Show(picture, maskable ? context : context with { Clip = Clip.None, Stencil = 0 });
}
