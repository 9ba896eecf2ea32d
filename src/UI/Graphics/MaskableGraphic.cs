namespace Engine.UI;

/// <summary>
/// The base class for elements that masks above them can clip. Only the shapes of masks themselves cannot be clipped.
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
