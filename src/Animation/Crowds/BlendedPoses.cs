using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;
using Engine;

namespace VoskPallad;

/// <summary>
/// Blends the poses of the visible characters on the CPU once per frame. This is faster for software rendering, where the vertex
/// shader would blend the baked poses for every vertex in every draw call. The blended poses are stored below the baked ones in
/// the same texture, so shaders can use them in the same way.
/// </summary>
sealed class BlendedPoses
{
    /// <summary>The maximum number of characters. The poses of others are blended by the vertex shader.</summary>
    const int Room = 512;

    readonly Vector128<float>[] baked;
    readonly Vector128<float>[] blended;
    readonly int width;
    readonly int blockWidth;
    readonly int blockHeight;
    readonly int across;
    readonly int above;
    readonly int below;
    int count;

    public BlendedPoses(AnimationFile.Texels texels, int blockWidth, int blockHeight)
    {
        (width, this.blockWidth, this.blockHeight) = (texels.Width, blockWidth, blockHeight);
        across = width / blockWidth;
        above = texels.Height / blockHeight;
        below = Math.Clamp(DeviceInfo.maxTextureSize / blockHeight - above, 0, (Room + across - 1) / across);
        baked = Widen(texels);
        blended = new Vector128<float>[width * below * blockHeight];
        texture = new(width, (above + below) * blockHeight, GraphicsFormat.R32G32B32A32_SFloat) { filterMode = FilterMode.Point };
        texture.WriteRawTextureData(new(0, 0, width, above * blockHeight), MemoryMarshal.AsBytes(baked.AsSpan()));
        texture.Apply(updateMipmaps: false, makeNoLongerReadable: true);
    }

    public Texture2D texture { get; }

    public void Clear() => count = 0;

    /// <summary>Adds a visible character of this frame.</summary>
    /// <param name="values">
    /// The current frame, the frame of the previous animation or -1, and the progress of the transition.
    /// </param>
    /// <returns>The same values for the blended pose.</returns>
    public Vector4 Add(Vector4 values)
    {
        float share = values.y < 0f ? 1f : values.z;
        if (share >= 1f && float.IsInteger(values.x) || count == across * below)
            return values;
        int place = count++;
        var pose = blended.AsSpan(Start(place));
        for (int row = 0; row < blockHeight; row++)
            pose.Slice(row * width, blockWidth).Clear();
        AddAt(pose, values.x, share);
        if (share < 1f)
            AddAt(pose, values.y, 1f - share);
        return new(above * across + place, -1f, 1f, values.w);
    }

    /// <summary>Uploads the blended poses to the GPU.</summary>
    public void Send()
    {
        int rows = (count + across - 1) / across * blockHeight;
        if (rows > 0)
            texture.WriteRawTextureData(
                new(0, above * blockHeight, width, rows),
                MemoryMarshal.AsBytes(blended.AsSpan(0, rows * width))
            );
    }

    /// <summary>
    /// Adds the baked pose at a position in an animation, multiplied by a weight. Two baked frames are interpolated.
    /// </summary>
    void AddAt(Span<Vector128<float>> pose, float place, float share)
    {
        int frame = (int)place;
        float along = place - frame;
        var from = baked.AsSpan(Start(frame));
        var to = along > 0f ? baked.AsSpan(Start(frame + 1)) : from;
        for (int row = 0; row < blockHeight * width; row += width)
            Add(
                pose.Slice(row, blockWidth),
                from.Slice(row, blockWidth),
                to.Slice(row, blockWidth),
                share * (1f - along),
                share * along
            );
    }

    static void Add(
        Span<Vector128<float>> sum,
        ReadOnlySpan<Vector128<float>> a,
        ReadOnlySpan<Vector128<float>> b,
        float shareOfA,
        float shareOfB
    )
    {
        for (int i = 0; i < sum.Length && i < a.Length && i < b.Length; i++)
            sum[i] += a[i] * shareOfA + b[i] * shareOfB;
    }

    int Start(int block) => block / across * blockHeight * width + block % across * blockWidth;

    Vector128<float>[] Widen(AnimationFile.Texels texels)
    {
        var wide = new Vector128<float>[width * above * blockHeight];
        var numbers = MemoryMarshal.Cast<byte, Half>(texels.Data.Span);
        for (int i = 0; i < wide.Length; i++)
            wide[i] = Vector128.Create(
                (float)numbers[i * 4],
                (float)numbers[i * 4 + 1],
                (float)numbers[i * 4 + 2],
                (float)numbers[i * 4 + 3]
            );
        return wide;
    }
}
