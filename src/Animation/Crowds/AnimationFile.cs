using System.Buffers.Binary;
using System.Runtime.InteropServices;
using System.Text;
using Engine;

namespace VoskPallad;

/// <summary>
/// A file of baked animations: the animations, extra bones, then the textures. Every count is held against what is left of the file
/// before anything is made of it, so a file is taken whole or not at all.
/// </summary>
sealed class AnimationFile
{
    /// <summary>Bytes of a texel: four 16-bit floats.</summary>
    public const int TexelSize = 8;

    /// <summary>No graphics device has larger ones.</summary>
    const int LargestTexture = 16384;

    readonly byte[] data;
    int place;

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
            Check(animation);
    }

    // The fewest bytes that an entry can have: texts may be empty.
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
            animationName = ReadText(),
            animationIndex = ReadInt(),
            textureIndex = ReadInt(),
            totalFrame = ReadInt(),
            fps = ReadInt(),
            rootMotion = ReadBool(),
            wrapMode = ReadInt(),
        };
        animation.animationNameHash = TextHash.Of(animation.animationName);
        if (animation.rootMotion)
        {
            Require(animation.totalFrame, MotionSize);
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
            function = ReadText(),
            floatParameter = ReadFloat(),
            intParameter = ReadInt(),
            stringParameter = ReadText(),
            time = ReadFloat(),
            objectParameter = ReadText(),
        };

    ExtraBoneInfo ReadExtraBones()
    {
        int count = ReadCount(BoneSize);
        var bones = new ExtraBoneInfo { extraBone = new string[count] };
        for (int i = 0; i < count; i++)
            bones.extraBone[i] = ReadText();
        bones.extraBindPose = MemoryMarshal.Cast<byte, Matrix4x4>(Take(count * 64L)).ToArray();
        return bones;
    }

    Texels ReadTexture()
    {
        int width = ReadInt(),
            height = ReadInt(),
            bytes = ReadInt();
        bool fits =
            width is > 0 and <= LargestTexture
            && height is > 0 and <= LargestTexture
            && bytes == (long)width * height * TexelSize;
        if (!fits || BlockWidth <= 0 || BlockWidth > width || BlockHeight <= 0 || BlockHeight > height)
            throw new InvalidDataException($"a texture cannot be {width} by {height} with {bytes} bytes");
        int from = place;
        Take(bytes);
        return new(width, height, data.AsMemory(from, bytes));
    }

    /// <summary>Its frames lie in one of the textures.</summary>
    void Check(AnimationInfo animation)
    {
        if ((uint)animation.textureIndex >= (uint)Textures.Length)
            throw new InvalidDataException($"\"{animation.animationName}\" lies in no texture");
        Texels texture = Textures[animation.textureIndex];
        long frames = (long)(texture.Width / BlockWidth) * (texture.Height / BlockHeight);
        if (
            animation.animationIndex < 0
            || animation.totalFrame < 1
            || (long)animation.animationIndex + animation.totalFrame > frames
        )
            throw new InvalidDataException($"\"{animation.animationName}\" has frames outside of its texture");
    }

    IEnumerable<T> ReadList<T>(int leastSize, Func<T> read)
    {
        int count = ReadCount(leastSize);
        for (int i = 0; i < count; i++)
            yield return read();
    }

    int ReadCount(int leastSize)
    {
        int count = ReadInt();
        Require(count, leastSize);
        return count;
    }

    void Require(long count, int size)
    {
        if (count < 0 || count * size > data.Length - place)
            throw new InvalidDataException($"{count} entries do not fit into the {data.Length - place} bytes that are left");
    }

    ReadOnlySpan<byte> Take(long bytes)
    {
        Require(bytes, 1);
        place += (int)bytes;
        return data.AsSpan(place - (int)bytes, (int)bytes);
    }

    bool ReadBool() => Take(1)[0] != 0;

    int ReadInt() => BinaryPrimitives.ReadInt32LittleEndian(Take(4));

    float ReadFloat()
    {
        float value = BinaryPrimitives.ReadSingleLittleEndian(Take(4));
        return float.IsFinite(value) ? value : throw new InvalidDataException("a number of the file is none");
    }

    Vector3 ReadVector() => new(ReadFloat(), ReadFloat(), ReadFloat());

    /// <summary>UTF-8 behind its length, which has 7 bits a byte, the lowest first.</summary>
    string ReadText()
    {
        long length = 0;
        for (int shift = 0; ; shift += 7)
        {
            byte part = Take(1)[0];
            length |= (long)(part & 127) << shift;
            if (part < 128)
                return Encoding.UTF8.GetString(Take(length));
            if (shift == 28)
                throw new InvalidDataException("a text of the file has no end");
        }
    }
}
