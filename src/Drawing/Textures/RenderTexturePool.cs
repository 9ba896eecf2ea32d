namespace Engine.Rendering;

/// <summary>
/// A pool of temporary render textures. Released textures are reused for requests with the same description, the most recently
/// released first. Textures that were not used for <see cref="MaxUnusedFrames"/> frames are destroyed.
/// </summary>
static class RenderTexturePool
{
    const int MaxUnusedFrames = 10;

    static readonly List<(RenderTexture Texture, RenderTextureDescription Key, long ReleaseFrame)> freeTextures = [];

    public static RenderTexture Get(in RenderTextureDescription description)
    {
        for (int i = freeTextures.Count - 1; i >= 0; i--)
        {
            if (!freeTextures[i].Key.Equals(description))
                continue;
            RenderTexture texture = freeTextures[i].Texture;
            freeTextures.RemoveAt(i);
            if (!texture.Exists())
                continue;
            texture.PoolKey = description;
            return texture;
        }
        return new(description) { name = "Temporary", PoolKey = description };
    }

    public static void Release(RenderTexture? texture)
    {
        if (texture is null)
            return;
        if (texture.PoolKey is not { } key)
            throw new InvalidOperationException($"{texture} is not a temporary texture, or was already released.");
        texture.PoolKey = null;
        texture.filterMode = FilterMode.Bilinear;
        texture.wrapMode = TextureWrapMode.Clamp;
        freeTextures.Add((texture, key, Device.FrameNumber));
    }

    public static void EndFrame()
    {
        for (int i = freeTextures.Count - 1; i >= 0; i--)
        {
            if (Device.FrameNumber - freeTextures[i].ReleaseFrame <= MaxUnusedFrames)
                continue;
            Object.Destroy(freeTextures[i].Texture);
            freeTextures.RemoveAt(i);
        }
    }
}
