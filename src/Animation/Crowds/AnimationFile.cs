using System.Buffers.Binary;
using System.Runtime.InteropServices;
using System.Text;
using Engine;

namespace VoskPallad;

/// <summary>
/// Reads a file of baked animations. It contains the animations, the extra bones and the textures with the poses. Every count is
/// compared with the remaining size of the file before memory is allocated. A damaged file is rejected as a whole.
/// </summary>
sealed class AnimationFile
{
    /// <summary>The size of a texel in bytes: four 16-bit floats.</summary>
    public const int TexelSize = 8;

    /// <summary>The maximum width and height of a texture. Many GPUs do not support larger textures.</summary>
    const int MaxTextureSize = 16384;

    readonly byte[] data;
    int offset;

    /// <exception cref="InvalidDataException">The file is damaged.</exception>
    public AnimationFile(byte[] data)
    {
        this.data = data;
        Info.listAniInfo = [.. ReadList(AnimationSize, ReadAnimation).OrderBy(animation => animation.animationNameHash)];
        Info.extraBoneInfo = ReadBool() ? ReadExtraBones() : null;
        int count = ReadCount(TextureSize);
        (BlockWidth, BlockHeight) = (ReadInt(), ReadInt());
        Textures = new Texels[count];
        for (int i = 0; i < count; i++)
            Textures[i] = ReadTexture();
        foreach (AnimationInfo animation in Info.listAniInfo)
            CheckFrames(animation);
    }

    // The minimum sizes of the entries in bytes. Strings may be empty.
    const int AnimationSize = 1 + 4 * 4 + 1 + 4 + 4;
    const int EventSize = 1 + 4 + 4 + 1 + 4 + 1;
    const int MotionSize = 2 * 12;
    const int BoneSize = 1 + 64;
    const int TextureSize = 3 * 4;

    public InstanceAnimationInfo Info { get; } = new();
    public int BlockWidth { get; }
    public int BlockHeight { get; }
    public Texels[] Textures { get; }

    public readonly record struct Texels(int Width, int Height, ReadOnlyMemory<byte> Data);

    AnimationInfo ReadAnimation()
    {
        var animation = new AnimationInfo
        {
            animationName = ReadString(),
            animationIndex = ReadInt(),
            textureIndex = ReadInt(),
            totalFrame = ReadInt(),
            fps = ReadInt(),
            rootMotion = ReadBool(),
            wrapMode = ReadInt(),
        };
        animation.animationNameHash = TextHash.Compute(animation.animationName);
        if (animation.rootMotion)
        {
            RequireRemaining(animation.totalFrame, MotionSize);
            animation.velocity = new Vector3[animation.totalFrame];
            animation.angularVelocity = new Vector3[animation.totalFrame];
            for (int i = 0; i < animation.totalFrame; i++)
                (animation.velocity[i], animation.angularVelocity[i]) = (ReadVector(), ReadVector());
        }
        animation.eventList = [.. ReadList(EventSize, ReadEvent)];
        return animation;
    }

    AnimationEvent ReadEvent() =>
        new()
        {
            function = ReadString(),
            floatParameter = ReadFloat(),
            intParameter = ReadInt(),
            stringParameter = ReadString(),
            time = ReadFloat(),
            objectParameter = ReadString(),
        };

    ExtraBoneInfo ReadExtraBones()
    {
        int count = ReadCount(BoneSize);
        var bones = new ExtraBoneInfo { extraBone = new string[count] };
        for (int i = 0; i < count; i++)
            bones.extraBone[i] = ReadString();
        bones.extraBindPose = MemoryMarshal.Cast<byte, Matrix4x4>(ReadBytes(count * 64L)).ToArray();
        return bones;
    }

    Texels ReadTexture()
    {
        int width = ReadInt(),
            height = ReadInt(),
            bytes = ReadInt();
        bool isValid =
            width is > 0 and <= MaxTextureSize
            && height is > 0 and <= MaxTextureSize
            && bytes == (long)width * height * TexelSize;
        if (!isValid || BlockWidth <= 0 || BlockWidth > width || BlockHeight <= 0 || BlockHeight > height)
            throw new InvalidDataException($"a texture has the invalid size {width} x {height} with {bytes} bytes");
        int start = offset;
        ReadBytes(bytes);
        return new(width, height, data.AsMemory(start, bytes));
    }

    /// <summary>Checks that the frames of an animation are inside one of the textures.</summary>
    void CheckFrames(AnimationInfo animation)
    {
        if ((uint)animation.textureIndex >= (uint)Textures.Length)
            throw new InvalidDataException($"the texture of \"{animation.animationName}\" does not exist");
        Texels texture = Textures[animation.textureIndex];
        long frames = (long)(texture.Width / BlockWidth) * (texture.Height / BlockHeight);
        if (
            animation.animationIndex < 0
            || animation.totalFrame < 1
            || (long)animation.animationIndex + animation.totalFrame > frames
        )
            throw new InvalidDataException($"\"{animation.animationName}\" has frames outside of its texture");
    }

    IEnumerable<T> ReadList<T>(int minSize, Func<T> read)
    {
        int count = ReadCount(minSize);
        for (int i = 0; i < count; i++)
            yield return read();
    }

    int ReadCount(int minSize)
    {
        int count = ReadInt();
        RequireRemaining(count, minSize);
        return count;
    }

    void RequireRemaining(long count, int size)
    {
        if (count < 0 || count * size > data.Length - offset)
            throw new InvalidDataException($"{count} entries do not fit into the remaining {data.Length - offset} bytes");
    }

    ReadOnlySpan<byte> ReadBytes(long bytes)
    {
        RequireRemaining(bytes, 1);
        offset += (int)bytes;
        return data.AsSpan(offset - (int)bytes, (int)bytes);
    }

    bool ReadBool() => ReadBytes(1)[0] != 0;

    int ReadInt() => BinaryPrimitives.ReadInt32LittleEndian(ReadBytes(4));

    float ReadFloat()
    {
        float value = BinaryPrimitives.ReadSingleLittleEndian(ReadBytes(4));
        return float.IsFinite(value) ? value : throw new InvalidDataException("the file contains an invalid number");
    }

    Vector3 ReadVector() => new(ReadFloat(), ReadFloat(), ReadFloat());

    /// <summary>
    /// Reads a UTF-8 string. It is preceded by its length in bytes, which is stored with 7 bits per byte, starting with the
    /// lowest bits.
    /// </summary>
    string ReadString()
    {
        long length = 0;
        for (int shift = 0; ; shift += 7)
        {
            byte current = ReadBytes(1)[0];
            length |= (long)(current & 127) << shift;
            if (current < 128)
                return Encoding.UTF8.GetString(ReadBytes(length));
            if (shift == 28)
                throw new InvalidDataException("the file contains a string with an invalid length");
        }
    }
}
