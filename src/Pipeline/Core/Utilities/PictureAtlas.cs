using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Keeps pictures side by side in one texture. While they don't fit, all of them are made smaller.</summary>
/// <param name="shortage">What the log is told when some don't fit at their smallest size either.</param>
sealed class PictureAtlas(string name, Vector2Int size, GraphicsFormat format, string shortage)
{
    /// <summary>Pictures are made smaller by whole numbers up to this.</summary>
    const int MostShrunk = 16;
    const int SmallestSide = 4;

    /// <summary>How much wider a cube's picture is, folded open, than one of its sides.</summary>
    const int CubeScale = 2;

    /// <summary>The largest first, so that they leave no gaps; equal pictures one after the other.</summary>
    static readonly Comparison<AtlasPicture> bySize = static (a, b) =>
        a.Pixels != b.Pixels ? b.Pixels.CompareTo(a.Pixels)
        : a.Texture != b.Texture ? a.Texture.GetInstanceID().CompareTo(b.Texture.GetInstanceID())
        : a.User.CompareTo(b.User);

    readonly Texture2DAtlas atlas = new(size.x, size.y, format, name: name);
    int divisor = 1;

    /// <summary>The pixels that were asked for when the pictures last had to shrink.</summary>
    long requestBefore = long.MaxValue;
    bool isReported;

    public RenderTexture Texture => atlas.Texture;

    /// <summary>Sorts the pictures and tells where each lies. Those that don't fit come last and have no place.</summary>
    /// <param name="places">Scale (x, y) and offset (z, w) of texture coordinates.</param>
    public void Place(CommandBuffer cmd, List<AtlasPicture> pictures, List<Vector4> places)
    {
        pictures.Sort(bySize);
        long request = 0;
        for (int i = 0; i < pictures.Count; i++)
            if (i == 0 || pictures[i].Texture != pictures[i - 1].Texture)
                request += pictures[i].Pixels;
        int needed = Math.Max((int)MathF.Ceiling(MathF.Sqrt(request / ((float)size.x * size.y))), 1);
        if (needed < divisor && request < requestBefore)
        {
            atlas.Reset();
            divisor = needed;
        }
        if (TryPlace(cmd, pictures, places))
            return;
        // The pictures of earlier frames may be in the way.
        atlas.Reset();
        while (!TryPlace(cmd, pictures, places))
        {
            atlas.Reset();
            divisor = Math.Max(divisor + 1, needed);
            requestBefore = request;
        }
    }

    public void Release() => atlas.Release();

    /// <summary>False when the pictures have to shrink.</summary>
    bool TryPlace(CommandBuffer cmd, List<AtlasPicture> pictures, List<Vector4> places)
    {
        places.Clear();
        foreach (AtlasPicture picture in pictures)
        {
            Texture texture = picture.Texture;
            int scale = texture.dimension == TextureDimension.Cube ? CubeScale : 1;
            int width = Math.Max(texture.width * scale / divisor, SmallestSide);
            int height = Math.Max(texture.height * scale / divisor, SmallestSide);
            if (atlas.Find(texture, out Vector4 place))
                atlas.Refresh(cmd, texture);
            else if (!atlas.Add(cmd, texture, width, height, out place))
            {
                if (divisor <= MostShrunk)
                    return false;
                if (!isReported)
                    Debug.LogWarning(shortage);
                isReported = true;
                return true;
            }
            // Half a texel within its edges, so that nothing of the neighbours is mixed in.
            var (x, y) = (1f / size.x, 1f / size.y);
            places.Add(new(place.x - x, place.y - y, place.z + x * 0.5f, place.w + y * 0.5f));
        }
        return true;
    }
}

/// <summary>A picture and the number of whoever shows it.</summary>
readonly record struct AtlasPicture(int User, Texture Texture)
{
    public long Pixels => (long)Texture.width * Texture.height;
}
