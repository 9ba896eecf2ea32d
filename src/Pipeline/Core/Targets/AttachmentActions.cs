using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The load, store and clear actions that the graph has chosen for an attachment.</summary>
/// <param name="Clear">The buffers that are cleared after binding.</param>
readonly record struct AttachmentActions(LoadAction Load, StoreAction Store, ClearFlags Clear, Color Color)
{
    /// <summary>
    /// Gets whether the previous content is kept, so that an attachment that is already bound need not be bound again.
    /// </summary>
    public bool KeepsContent => Load == LoadAction.Load && Clear == ClearFlags.None;
}
