/*
 * Supplies the inherited pool logic with new render textures, each constructed from a description.
 */
using Engine;

namespace NimbraRenderer;

sealed class TextureResourcePool : ResoucePool<RenderTextureDescription, RenderTexture>
{
    protected override RenderTexture Create(in RenderTextureDescription description) => new(description);
}
