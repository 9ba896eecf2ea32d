namespace Engine.UI;

/// <summary>
/// Cuts everything below its object along the edges of its rectangle. It costs next to nothing: use it for what scrolls. A mask within
/// a mask shows what lies in both.
/// </summary>
[ScriptApi]
public sealed class RectMask : UIComponent
{
    public override void OnSizeChanged()
    {
        base.OnSizeChanged();
        Picture?.NoteOrder();
    }

    internal override void OnMoved() => NoteOrder();

    internal override void Confine(CanvasPicture picture, ref ElementContext below) =>
        below.Clip = below.Clip.With(rectTransform.rect, picture.PlaceOf(rectTransform));
}
