/*
 * Keeps a target's texture as an index into the command list, so the struct stays unmanaged and
 * fits in a command.
 */
namespace Engine.Rendering;

/// <summary>A <see cref="RenderTargetId"/> that is stored in a command.</summary>
readonly struct RecordedTarget(CommandList list, RenderTargetId id)
{
    readonly int texture = list.AddObject(id.Texture);
    readonly int property = id.Property;
    readonly int mip = id.Mip;
    readonly int slice = id.Slice;
    readonly RenderTargetId.Kind type = id.Type;

    /// <summary>
    /// Needs the list that recorded the target, not yet cleared; index -1 gives a null texture.
    /// </summary>
    public RenderTargetId GetId(CommandList list) => new(type, list.GetOrNull<Texture>(texture), property, mip, slice);
}
