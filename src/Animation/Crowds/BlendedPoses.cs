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
    /// <summary>
    /// The maximum number of blended poses, before rounding up to a full row of the texture. The vertex shader blends the poses
    /// of further characters.
    /// </summary>
    const int MaxCount = 512;

    readonly Vector128<float>[] bakedTexels;
    readonly Vector128<float>[] blendedTexels;
    readonly int width;
    readonly int blockWidth;
    readonly int blockHeight;
    readonly int blocksPerRow;
    readonly int bakedRows;
    readonly int blendedRows;
    int count;

    public BlendedPoses(AnimationFile.Texels texels, int blockWidth, int blockHeight)
    {
        (width, this.blockWidth, this.blockHeight) = (texels.Width, blockWidth, blockHeight);
        blocksPerRow = width / blockWidth;
        bakedRows = texels.Height / blockHeight;
        blendedRows = Math.Clamp(
            DeviceInfo.maxTextureSize / blockHeight - bakedRows,
            0,
            (MaxCount + blocksPerRow - 1) / blocksPerRow
        );
        bakedTexels = ReadTexels(texels);
        blendedTexels = new Vector128<float>[width * blendedRows * blockHeight];
        texture = new(width, (bakedRows + blendedRows) * blockHeight, GraphicsFormat.R32G32B32A32_SFloat)
        {
            filterMode = FilterMode.Point,
        };
        texture.WriteRawTextureData(new(0, 0, width, bakedRows * blockHeight), MemoryMarshal.AsBytes(bakedTexels.AsSpan()));
        texture.Apply(updateMipmaps: false, makeNoLongerReadable: true);
    }

    public Texture2D texture { get; }

    public void Clear() => count = 0;

    /// <summary>Adds a visible character of this frame.</summary>
    /// <param name="values">
    /// The current frame, the frame of the previous animation or -1, and the progress of the transition.
    /// </param>
    /// <returns>
    /// The corresponding values for the blended pose, or the unchanged values if the baked pose can be used or the texture is
    /// full.
    /// </returns>
    public Vector4 Add(Vector4 values)
    {
        float weight = values.y < 0f ? 1f : values.z;
        if (weight >= 1f && float.IsInteger(values.x) || count == blocksPerRow * blendedRows)
            return values;
        int index = count++;
        var pose = blendedTexels.AsSpan(GetOffset(index));
        for (int row = 0; row < blockHeight; row++)
            pose.Slice(row * width, blockWidth).Clear();
        AddFrame(pose, values.x, weight);
        if (weight < 1f)
            AddFrame(pose, values.y, 1f - weight);
        return new(bakedRows * blocksPerRow + index, -1f, 1f, values.w);
    }

    public void Upload()
    {
        int rows = (count + blocksPerRow - 1) / blocksPerRow * blockHeight;
        if (rows > 0)
            texture.WriteRawTextureData(
                new(0, bakedRows * blockHeight, width, rows),
                MemoryMarshal.AsBytes(blendedTexels.AsSpan(0, rows * width))
            );
    }

    /// <summary>
    /// Adds the baked pose at a position in an animation, multiplied by a weight. Two baked frames are interpolated.
    /// </summary>
    void AddFrame(Span<Vector128<float>> pose, float framePosition, float weight)
    {
        int frame = (int)framePosition;
        float fraction = framePosition - frame;
        var from = bakedTexels.AsSpan(GetOffset(frame));
        var to = fraction > 0f ? bakedTexels.AsSpan(GetOffset(frame + 1)) : from;
        for (int row = 0; row < blockHeight * width; row += width)
            Add(
                pose.Slice(row, blockWidth),
                from.Slice(row, blockWidth),
                to.Slice(row, blockWidth),
                weight * (1f - fraction),
                weight * fraction
            );
    }

    static void Add(
        Span<Vector128<float>> sum,
        ReadOnlySpan<Vector128<float>> a,
        ReadOnlySpan<Vector128<float>> b,
        float weightOfA,
        float weightOfB
    )
    {
        for (int i = 0; i < sum.Length && i < a.Length && i < b.Length; i++)
            sum[i] += a[i] * weightOfA + b[i] * weightOfB;
    }

    int GetOffset(int block) => block / blocksPerRow * blockHeight * width + block % blocksPerRow * blockWidth;

    Vector128<float>[] ReadTexels(AnimationFile.Texels texels)
    {
        var result = new Vector128<float>[width * bakedRows * blockHeight];
        var numbers = MemoryMarshal.Cast<byte, Half>(texels.Data.Span);
        for (int i = 0; i < result.Length; i++)
            result[i] = Vector128.Create(
                (float)numbers[i * 4],
                (float)numbers[i * 4 + 1],
                (float)numbers[i * 4 + 2],
                (float)numbers[i * 4 + 3]
            );
        return result;
    }
}
