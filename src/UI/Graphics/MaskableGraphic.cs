namespace Engine.UI;

/// <summary>
/// The base class for elements that can be excluded from the clipping by parent masks. As the shape of a mask, an element is
/// always clipped.
/// </summary>
[ScriptApi]
public abstract class MaskableGraphic : Graphic
{
    /// <summary>Gets or sets whether masks above the element clip it.</summary>
    [Stored]
    public bool maskable
    {
        get;
        set
        {
            field = value;
            Contents?.MarkOrderChanged();
        }
    } = true;

    internal override void AddParts(CanvasContents contents, in ElementContext context) =>
        base.AddParts(contents, maskable ? context : context with { Clip = ClipArea.Unlimited, Stencil = 0 });
}
