/*
 * Gives depth sizes as literal bit counts, because TextureDesc.GetDescriptor casts them to int.
 */
namespace NimbraRenderer;

public enum DepthBits
{
    None = 0,
    Depth8 = 8,
    Depth16 = 16,
    Depth24 = 24,
    Depth32 = 32,
}
