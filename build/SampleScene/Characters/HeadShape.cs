using Engine;
using static SampleScene.Characters.DistanceFunctions;

namespace SampleScene.Characters;

/// <summary>The shape of a head and its neck.</summary>
sealed class HeadShape
{
    public static readonly Vector3 Eye = new(0.031f, 1.652f, 0.0755f);
    public const float EyeRadius = 0.0125f;

    /// <summary>
    /// The factor by which the modeled head is enlarged. It is modeled in separate coordinates and then placed on the neck.
    /// </summary>
    const float Scale = 1.09f;
    static readonly Vector3 pivot = new(0f, 1.56f, 0f);
    static readonly Vector3 neckPosition = new(0f, 1.538f, 0.002f);

    public HeadShape(bool isWoman)
    {
        float jaw = isWoman ? 0.9f : 1f;
        SignedDistance skull = Blend(
            0.05f,
            Ellipsoid(new(0f, 1.685f, -0.01f), new(0.076f, 0.084f, 0.095f)),
            Ellipsoid(new(0f, 1.625f, 0.03f), new(isWoman ? 0.057f : 0.059f, 0.07f, 0.062f)),
            Mirror(Capsule(new(0.05f * jaw, 1.605f, 0f), new(0.018f, 1.568f, 0.068f), 0.018f, 0.016f))
        );
        SignedDistance features = Blend(
            0.016f,
            skull,
            Sphere(new(0f, 1.568f, 0.08f), 0.0125f),
            // The cheeks and brows.
            Mirror(Sphere(new(0.038f, 1.618f, 0.06f), isWoman ? 0.027f : 0.025f)),
            Mirror(Capsule(new(0.012f, 1.673f, 0.084f), new(0.048f, 1.674f, 0.066f), 0.0085f, 0.0075f))
        );
        SignedDistance nose = Blend(
            0.011f,
            Capsule(new(0f, 1.667f, 0.0885f), new(0f, 1.626f, 0.1115f), 0.0068f, 0.0092f),
            Mirror(Sphere(new(0.0095f, 1.6215f, 0.1f), 0.0072f))
        );
        SignedDistance lips = Blend(
            0.003f,
            Mirror(Capsule(new(0.004f, 1.598f, 0.0925f), new(0.0255f, 1.5945f, 0.0815f), 0.0043f, 0.003f)),
            Mirror(Capsule(new(0f, 1.5895f, 0.0915f), new(0.0245f, 1.5935f, 0.0815f), 0.005f, 0.003f))
        );
        SignedDistance face = Subtract(features, Mirror(Sphere(new(0.033f, 1.653f, 0.1035f), 0.0165f)), 0.018f);
        face = Blend(0.009f, face, nose);
        face = Blend(0.006f, face, lips);
        // The eyes are behind lids, which are slightly open.
        SignedDistance lids = Mirror(Sphere(Eye, EyeRadius + 0.0022f));
        face = Blend(0.005f, face, lids);
        face = Subtract(
            face,
            Mirror(Ellipsoid(Eye + new Vector3(0.0005f, -0.0011f, 0.012f), new(0.0142f, 0.0057f, 0.0135f))),
            0.001f
        );
        SignedDistance ear = Subtract(
            Ellipsoid(new(0.0765f, 1.642f, -0.012f), new(0.008f, 0.03f, 0.0185f), Quaternion.Euler(0f, -22f, 8f)),
            Ellipsoid(new(0.083f, 1.647f, -0.008f), new(0.0055f, 0.018f, 0.0105f), Quaternion.Euler(0f, -22f, 8f)),
            0.004f
        );
        SignedDistance neck = Capsule(
            new(0f, 1.44f, -0.028f),
            new(0f, 1.6f, -0.012f),
            isWoman ? 0.05f : 0.06f,
            isWoman ? 0.046f : 0.054f
        );
        Shape = Blend(0.022f, Blend(0.006f, face, Mirror(ear)), neck);
    }

    /// <summary>Gets the shape in the coordinates of the head.</summary>
    public SignedDistance Shape { get; }

    /// <summary>Converts a position from the coordinates of the head to the space of the character.</summary>
    public static Vector3 ToCharacter(Vector3 modeled) => neckPosition + (modeled - pivot) * Scale;

    public static Vector3 ToModel(Vector3 position) => pivot + (position - neckPosition) / Scale;

    /// <summary>Converts a shape from the coordinates of the head to the space of the character.</summary>
    public static SignedDistance PlaceOnNeck(SignedDistance modeled) => p => modeled(ToModel(p)) * Scale;

    /// <summary>Returns a factor for the skin color: redder at the cheeks, nose and ears, and darker at the lips.</summary>
    public static Color GetSkinTint(Vector3 position)
    {
        Vector3 p = ToModel(position);
        float x = MathF.Abs(p.x);
        float GetInfluence(Vector3 center, float size) =>
            MathF.Exp(-(new Vector3(x, p.y, p.z) - center).sqrMagnitude / (size * size));
        float red =
            0.45f * GetInfluence(new(0.042f, 1.62f, 0.085f), 0.022f) + 0.4f * GetInfluence(new(0f, 1.624f, 0.118f), 0.014f);
        red += 0.5f * GetInfluence(new(0.08f, 1.64f, -0.01f), 0.02f);
        bool isLip = p.z > 0.078f && p.y is > 1.583f and < 1.6035f && x < 0.028f;
        float lip = isLip
            ? Math.Clamp((0.0105f - MathF.Abs(p.y - 1.5935f)) / 0.004f, 0f, 1f) * Math.Clamp((0.028f - x) / 0.006f, 0f, 1f)
            : 0f;
        return Color.Lerp(Color.Lerp(Color.white, new(1f, 0.82f, 0.79f), red), new(0.84f, 0.54f, 0.52f), lip * 0.4f);
    }
}
