using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;
using Engine;

namespace VoskPallad;

/// <summary>
/// The poses that figures have in this frame, for when the processor draws: there each of their vertices would blend the baked ones, in
/// every draw that shows it. They lie below those in the same texture, and shaders find them as if they had been baked.
/// </summary>
sealed class BlendedPoses
{
    /// <summary>So many figures have room. The vertices of others blend.</summary>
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

    /// <summary>Takes up a figure that is seen in this frame.</summary>
    /// <param name="values">Its place in its animation, that in the one before or -1, and how far it has come from there.</param>
    /// <returns>The same for its blended pose.</returns>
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

    /// <summary>Brings the poses to the device.</summary>
    public void Send()
    {
        int rows = (count + across - 1) / across * blockHeight;
        if (rows > 0)
            texture.WriteRawTextureData(
                new(0, above * blockHeight, width, rows),
                MemoryMarshal.AsBytes(blended.AsSpan(0, rows * width))
            );
    }

    /// <summary>Adds a share of the two baked poses around a place in an animation.</summary>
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
