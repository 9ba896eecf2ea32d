namespace Engine.Rendering;

/// <summary>
/// A pool of temporary render textures. Released textures are reused for requests with the same description, the most recently
/// released first. Textures that were not used for <see cref="FramesKept"/> frames are destroyed.
/// </summary>
static class RenderTexturePool
{
    const int FramesKept = 10;

    static readonly List<(RenderTexture Texture, RenderTextureDescription Key, long Since)> free = [];

    public static RenderTexture Take(in RenderTextureDescription description)
    {
        for (int i = free.Count - 1; i >= 0; i--)
        {
            if (!free[i].Key.Equals(description))
                continue;
            RenderTexture texture = free[i].Texture;
            free.RemoveAt(i);
            if (!texture.Exists())
                continue;
            texture.PoolKey = description;
            return texture;
        }
        return new(description) { name = "Temporary", PoolKey = description };
    }

    public static void Give(RenderTexture? texture)
    {
        if (texture is null)
            return;
        if (texture.PoolKey is not { } key)
            throw new InvalidOperationException($"{texture} is not a temporary texture, or was already released.");
        texture.PoolKey = null;
        texture.filterMode = FilterMode.Bilinear;
        texture.wrapMode = TextureWrapMode.Clamp;
        free.Add((texture, key, Device.FrameNumber));
    }

    public static void EndFrame()
    {
        for (int i = free.Count - 1; i >= 0; i--)
        {
            if (Device.FrameNumber - free[i].Since <= FramesKept)
                continue;
            Object.Destroy(free[i].Texture);
            free.RemoveAt(i);
        }
    }
}
