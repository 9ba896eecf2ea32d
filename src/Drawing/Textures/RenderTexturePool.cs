namespace Engine.Rendering;

/// <summary>
/// Render textures that were given back, to be taken again by whoever asks for the same description, the latest first.
/// One that nobody has wanted for some frames is destroyed.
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
            throw new InvalidOperationException($"{texture} was not taken from the pool, or is back already");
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
