using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>What the graph has decided to do with an attachment when its pass binds it.</summary>
/// <param name="Clear">What is cleared after binding.</param>
readonly record struct AttachmentActions(LoadAction Load, StoreAction Store, ClearFlags Clear, Color Color)
{
    /// <summary>Binding changes nothing when the attachment is bound already.</summary>
    public bool Continues => Load == LoadAction.Load && Clear == ClearFlags.None;
}
