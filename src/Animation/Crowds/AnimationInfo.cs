using System.Runtime.InteropServices;
using Engine;

namespace VoskPallad;

/// <summary>A baked animation. All figures of a prototype share it.</summary>
public sealed class AnimationInfo
{
    public string animationName = "";

    /// <summary>The <see cref="TextHash"/> of the name.</summary>
    public int animationNameHash;

    public int totalFrame;

    /// <summary>Frames a second.</summary>
    public int fps;

    /// <summary>The place of its first frame in the texture.</summary>
    public int animationIndex;

    /// <summary>Which of the prototype's textures it lies in.</summary>
    public int textureIndex;

    public bool rootMotion;
    public int wrapMode;

    /// <summary>How fast the figure goes and turns by itself at each frame, in units and degrees a second; empty without root motion.</summary>
    public Vector3[] velocity = [];
    public Vector3[] angularVelocity = [];

    public List<AnimationEvent> eventList = [];
}

/// <summary>Something that belongs to a moment of a baked animation.</summary>
public sealed class AnimationEvent
{
    public string function = "";
    public int intParameter;
    public float floatParameter;
    public string stringParameter = "";
    public string objectParameter = "";
    public float time;
}

/// <summary>Bones that no skin hangs on, but things that figures carry.</summary>
public sealed class ExtraBoneInfo
{
    public string[] extraBone = [];
    public Matrix4x4[] extraBindPose = [];
}

/// <summary>What all figures of a prototype can do.</summary>
public sealed class InstanceAnimationInfo
{
    /// <summary>Sorted by the hashes of their names.</summary>
    public List<AnimationInfo> listAniInfo = [];
    public ExtraBoneInfo? extraBoneInfo;
}

/// <summary>
/// The poses of a prototype's bones. A frame is a block of texels, three for each bone: the rows of the matrix that moves its
/// vertices.
/// </summary>
public sealed class AnimationTexture
{
    public string name = "";
    public Texture2D[] boneTexture = [];
    public int blockWidth;
    public int blockHeight;

    /// <summary>What the textures hold: the device alone has it otherwise.</summary>
    internal AnimationFile.Texels[] texels = [];

    /// <summary>For each texture what its figures show in this frame; empty where the vertices blend.</summary>
    internal BlendedPoses[] blended = [];

    /// <summary>How far vertices get from the figure's place, whatever it plays.</summary>
    /// <param name="parts">For each bone the box around the vertices that follow it.</param>
    internal float ReachOf(Dictionary<int, Bounds> parts)
    {
        float farthest = 0f;
        foreach (AnimationFile.Texels texture in texels)
        {
            var values = MemoryMarshal.Cast<byte, Half>(texture.Data.Span);
            foreach (var (bone, box) in parts)
            {
                int column = bone * 3 % blockWidth;
                for (int row = bone * 3 / blockWidth; row < texture.Height; row += blockHeight)
                for (int x = column; x + 3 <= texture.Width; x += blockWidth)
                    farthest = MathF.Max(farthest, Reach(box.Transform(PoseAt(values[((row * texture.Width + x) * 4)..]))));
            }
        }
        return farthest;
    }

    /// <summary>How far a box reaches from the middle of its space.</summary>
    internal static float Reach(Bounds box) => Vector3.Max(box.max, box.min * -1f).magnitude;

    static Matrix4x4 PoseAt(ReadOnlySpan<Half> rows)
    {
        Matrix4x4 pose = Matrix4x4.identity;
        for (int i = 0; i < 12; i++)
            pose[i / 4, i % 4] = (float)rows[i];
        return pose;
    }
}

/// <summary>How an animation goes on at its end.</summary>
static class WrapModes
{
    public const int Default = 0;
    public const int Once = 1;
    public const int Loop = 2;
    public const int PingPong = 4;
    public const int ClampForever = 8;
}
