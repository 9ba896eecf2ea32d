using System.Runtime.InteropServices;
using Engine;

namespace VoskPallad;

/// <summary>A baked animation, which all characters of a prototype share.</summary>
public sealed class AnimationInfo
{
    public string animationName = "";

    /// <summary>The <see cref="TextHash"/> of the name.</summary>
    public int animationNameHash;

    public int totalFrame;

    /// <summary>The number of frames per second.</summary>
    public int fps;

    /// <summary>The index of the first frame in the texture.</summary>
    public int animationIndex;

    /// <summary>The index of the texture in <see cref="AnimationTexture.boneTexture"/>.</summary>
    public int textureIndex;

    public bool rootMotion;
    public int wrapMode;

    /// <summary>The velocity of the character in each frame, in units per second. Empty without root motion.</summary>
    public Vector3[] velocity = [];

    /// <summary>The angular velocity of the character in each frame, in degrees per second. Empty without root motion.</summary>
    public Vector3[] angularVelocity = [];

    public List<AnimationEvent> eventList = [];
}

/// <summary>An event at a certain time of a baked animation.</summary>
public sealed class AnimationEvent
{
    public string function = "";
    public int intParameter;
    public float floatParameter;
    public string stringParameter = "";
    public string objectParameter = "";
    public float time;
}

/// <summary>Bones that do not deform the mesh, but to which objects can be attached.</summary>
public sealed class ExtraBoneInfo
{
    public string[] extraBone = [];
    public Matrix4x4[] extraBindPose = [];
}

/// <summary>The animations and extra bones of a prototype.</summary>
public sealed class InstanceAnimationInfo
{
    /// <summary>The animations, sorted by the hashes of their names.</summary>
    public List<AnimationInfo> listAniInfo = [];
    public ExtraBoneInfo? extraBoneInfo;
}

/// <summary>
/// The textures with the baked poses of a prototype. Each frame is a block of texels with three texels per bone, which are the
/// rows of the bone's matrix.
/// </summary>
public sealed class AnimationTexture
{
    public string name = "";
    public Texture2D[] boneTexture = [];
    public int blockWidth;
    public int blockHeight;

    /// <summary>The content of the textures. The textures themselves can only be read by the GPU.</summary>
    internal AnimationFile.Texels[] texels = [];

    /// <summary>The blended poses of this frame for each texture. Empty if the vertex shader blends the poses.</summary>
    internal BlendedPoses[] blendedPoses = [];

    /// <summary>
    /// Returns an upper limit for the distance of the vertices from the character's position in all animations.
    /// </summary>
    /// <param name="boneBounds">The bounds of the vertices of each bone, by the index of the bone.</param>
    internal float GetBoundingRadius(Dictionary<int, Bounds> boneBounds)
    {
        float maxDistance = 0f;
        foreach (AnimationFile.Texels texture in texels)
        {
            var values = MemoryMarshal.Cast<byte, Half>(texture.Data.Span);
            foreach (var (bone, bounds) in boneBounds)
            {
                int column = bone * 3 % blockWidth;
                for (int row = bone * 3 / blockWidth; row < texture.Height; row += blockHeight)
                for (int x = column; x + 3 <= texture.Width; x += blockWidth)
                    maxDistance = MathF.Max(
                        maxDistance,
                        GetMaxDistance(bounds.Transform(ReadPose(values[((row * texture.Width + x) * 4)..])))
                    );
            }
        }
        return maxDistance;
    }

    /// <summary>Returns the maximum distance of a point in the box from the origin.</summary>
    internal static float GetMaxDistance(Bounds bounds) => Vector3.Max(bounds.max, bounds.min * -1f).magnitude;

    static Matrix4x4 ReadPose(ReadOnlySpan<Half> rows)
    {
        Matrix4x4 pose = Matrix4x4.identity;
        for (int i = 0; i < 12; i++)
            pose[i / 4, i % 4] = (float)rows[i];
        return pose;
    }
}

/// <summary>Specifies how an animation continues at its end.</summary>
static class WrapModes
{
    public const int Default = 0;
    public const int Once = 1;
    public const int Loop = 2;
    public const int PingPong = 4;
    public const int ClampForever = 8;
}
