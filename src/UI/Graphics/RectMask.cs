namespace Engine.UI;

/// <summary>
/// Clips everything below its object to its rectangle. It is fast, so use it for scrolling content. Elements in nested masks are
/// visible only where all masks overlap.
/// </summary>
[ScriptApi]
public sealed class RectMask : UIComponent
{
    public override void OnSizeChanged()
    {
        base.OnSizeChanged();
        Contents?.MarkOrderChanged();
    }

    internal override void OnMoved() => MarkOrderChanged();

    internal override void LimitChildren(CanvasContents contents, ref ElementContext childContext) =>
        childContext.Clip = childContext.Clip.Intersect(rectTransform.rect, contents.GetLocalToCanvas(rectTransform));
}
