using Engine;

namespace NimbraRenderer;

sealed class TextureResourcePool : ResoucePool<RenderTextureDescription, RenderTexture>
{
    protected override RenderTexture Make(in RenderTextureDescription description) => new(description);
}
