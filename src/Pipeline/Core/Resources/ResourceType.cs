/*
 * Indexes the two-entry table arrays of NBRPRenderResourceManager, so values must stay 0 and 1.
 */
namespace NimbraRenderer;

public enum ResourceType
{
    Texture = 0,
    ComputeBuffer = 1,
}
