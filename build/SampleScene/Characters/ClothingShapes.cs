using Engine;
using static SampleScene.Characters.DistanceFunctions;

namespace SampleScene.Characters;

/// <summary>The shapes of clothes and hair that fit a body.</summary>
sealed class ClothingShapes(Anatomy body, bool isWoman)
{
    /// <summary>The opening for the neck.</summary>
    static readonly SignedDistance neckHole = Ellipsoid(new(0f, 1.53f, 0.006f), new(0.078f, 0.1f, 0.085f));

    /// <summary>Creates a shirt with sleeves. For men, it hangs over the hips; for women, it is tucked in.</summary>
    public SignedDistance CreateShirt()
    {
        Vector3 shoulder = Anatomy.GetBonePosition("UpperArmR");
        Vector3 elbow = Anatomy.GetBonePosition("LowerArmR");
        Vector3 wrist = Anatomy.GetBonePosition("HandR");
        SignedDistance sleeves = Mirror(
            Blend(
                0.03f,
                Capsule(shoulder, elbow, isWoman ? 0.055f : 0.064f, isWoman ? 0.052f : 0.057f),
                Capsule(elbow, Vector3.Lerp(elbow, wrist, 0.86f), 0.054f, 0.041f),
                Capsule(Vector3.Lerp(elbow, wrist, 0.84f), Vector3.Lerp(elbow, wrist, 0.93f), 0.037f, 0.035f)
            )
        );
        SignedDistance trunk = Inflate(body.Trunk, 0.014f);
        SignedDistance cloth = isWoman
            ? Blend(0.035f, Intersect(trunk, HalfSpace(new(0f, 1f, 0f), Vector3.up)), sleeves)
            : Blend(0.035f, trunk, sleeves, CreateFlare(1.03f, 0.81f, new(0.168f, 0.134f), new(0.222f, 0.19f), 7, 0.025f));
        return Subtract(AddFolds(cloth, 0.003f), neckHole, 0.008f);
    }

    public SignedDistance CreateTrousers() =>
        Intersect(
            AddFolds(
                Blend(
                    0.03f,
                    Inflate(body.Legs, 0.017f),
                    Inflate(Intersect(body.Trunk, HalfSpace(new(0f, 1.0f, 0f), Vector3.down)), 0.008f)
                ),
                0.004f
            ),
            HalfSpace(new(0f, 0.27f, 0f), Vector3.up),
            0.01f
        );

    public SignedDistance CreateSkirt() =>
        Blend(
            0.04f,
            CreateFlare(1.0f, 0.13f, new(0.16f, 0.13f), new(0.29f, 0.27f), 11, 0.05f),
            Intersect(
                Inflate(body.Trunk, 0.024f),
                Intersect(HalfSpace(new(0f, 1.065f, 0f), Vector3.down), HalfSpace(new(0f, 0.8f, 0f), Vector3.up))
            )
        );

    public static SignedDistance CreateBoots(float top) =>
        Intersect(
            Mirror(
                Blend(
                    0.025f,
                    Capsule(new(0.097f, top, -0.02f), new(0.1f, 0.1f, -0.022f), top > 0.3f ? 0.083f : 0.066f, 0.05f),
                    Capsule(new(0.1f, 0.05f, -0.045f), new(0.108f, 0.042f, 0.125f), 0.041f, 0.041f),
                    Ellipsoid(new(0.108f, 0.04f, 0.13f), new(0.045f, 0.038f, 0.065f))
                )
            ),
            Intersect(HalfSpace(new(0f, 0.002f, 0f), Vector3.up), HalfSpace(new(0f, top, 0f), Vector3.down)),
            0.004f
        );

    /// <summary>Creates a belt around the waist of a shirt. It does not cover the sleeves next to the waist.</summary>
    public static SignedDistance CreateBelt(SignedDistance shirt) =>
        Intersect(Inflate(shirt, 0.008f), p => MathF.Max(MathF.Abs(p.y - 1.008f) - 0.022f, MathF.Abs(p.x) - 0.25f), 0.005f);

    /// <summary>Creates a waistcoat without sleeves, open in front.</summary>
    public SignedDistance CreateWaistcoat(SignedDistance shirt)
    {
        SignedDistance opening = p => MathF.Abs(p.x) - 0.018f - MathF.Max(p.y - 1.22f, 0f) * 0.42f - (p.z < 0f ? -1f : 0f);
        SignedDistance cloth = Intersect(
            Inflate(shirt, 0.014f),
            Intersect(HalfSpace(new(0f, 0.93f, 0f), Vector3.up), HalfSpace(new(0.172f, 1.3f, 0f), new(-1f, -0.12f, 0f)), 0.01f),
            0.01f
        );
        SignedDistance symmetric = Intersect(cloth, p => cloth(new(-p.x, p.y, p.z)), 0.004f);
        return Subtract(symmetric, p => p.z < 0f ? 1f : opening(p), 0.006f);
    }

    /// <summary>Creates a coat that reaches to the knees and covers the clothes below it.</summary>
    public SignedDistance CreateCoat()
    {
        Vector3 shoulder = Anatomy.GetBonePosition("UpperArmR");
        Vector3 elbow = Anatomy.GetBonePosition("LowerArmR");
        Vector3 wrist = Anatomy.GetBonePosition("HandR");
        SignedDistance sleeves = Mirror(
            Blend(
                0.03f,
                Capsule(shoulder, elbow, 0.074f, 0.066f),
                Capsule(elbow, Vector3.Lerp(elbow, wrist, 0.92f), 0.063f, 0.055f)
            )
        );
        SignedDistance skirt = CreateFlare(1.04f, 0.56f, new(0.185f, 0.155f), new(0.27f, 0.245f), 9, 0.03f);
        return Subtract(AddFolds(Blend(0.035f, Inflate(body.Trunk, 0.026f), sleeves, skirt), 0.003f), neckHole, 0.008f);
    }

    /// <summary>Creates the trim of a coat along the front opening and the hem.</summary>
    public static SignedDistance CreateCoatTrim(SignedDistance coat) =>
        Intersect(Inflate(coat, 0.007f), p => MathF.Min(MathF.Max(MathF.Abs(p.x) - 0.024f, -p.z), p.y - 0.605f), 0.005f);

    public static SignedDistance CreateScarf() =>
        p => new Vector2(new Vector2(p.x, p.z * 0.95f).magnitude - 0.084f, (p.y - 1.475f + p.z * 0.3f) * 0.7f).magnitude - 0.026f;

    public static SignedDistance CreateApron(SignedDistance skirt) =>
        Intersect(
            Inflate(skirt, 0.007f),
            p =>
                MathF.Max(
                    MathF.Max(0.42f - p.y, p.y - 1.05f),
                    MathF.Max(MathF.Abs(p.x) - 0.13f - (1.05f - p.y) * 0.12f, 0.02f - p.z)
                ),
            0.006f
        );

    public SignedDistance CreateHair(HairStyle style)
    {
        SignedDistance cap = CreateHairLayer(style == HairStyle.Short ? 0.012f : 0.016f, GetHairlineDistance, 34f);
        return HeadShape.PlaceOnNeck(
            style switch
            {
                HairStyle.Bun => Blend(0.012f, cap, Ellipsoid(new(0f, 1.705f, -0.125f), new(0.044f, 0.04f, 0.034f))),
                HairStyle.Braid => Blend(0.012f, [cap, .. Enumerable.Range(0, 9).Select(CreateBraidSegment)]),
                _ => cap,
            }
        );
    }

    public SignedDistance CreateBeard() => HeadShape.PlaceOnNeck(CreateHairLayer(0.011f, GetBeardBorderDistance, 60f));

    /// <summary>Creates hair that lies on the head and becomes thinner toward the hairline.</summary>
    /// <param name="getHairlineDistance">Returns the distance of a position from the hairline, positive inside.</param>
    SignedDistance CreateHairLayer(float thickness, Func<Vector3, float> getHairlineDistance, float strands) =>
        p =>
        {
            float hairlineDistance = getHairlineDistance(p);
            float fullness = Math.Clamp(hairlineDistance / 0.022f, -0.5f, 1f);
            float strand = MathF.Sin(MathF.Atan2(p.x, p.z + 0.02f) * strands + p.y * 60f) * 0.0014f;
            float hair = body.ModeledHead(p) - (thickness + strand) * fullness * (2f - MathF.Abs(fullness)) + 0.0015f;
            // Hair below the hairline would be inside the neck and visible through it on coarse meshes.
            return MathF.Max(hair, -0.02f - hairlineDistance);
        };

    static SignedDistance CreateBraidSegment(int index) =>
        Sphere(
            new(MathF.Sin(index * 2f) * 0.004f, 1.61f - index * 0.026f, -0.108f - MathF.Min(index, 4) * 0.007f),
            0.023f - index * 0.0011f
        );

    /// <summary>
    /// Returns the height of a position above the hairline, which is negative where no hair grows. The hairline runs above the
    /// forehead, behind the temples, over the ears and down to the neck.
    /// </summary>
    static float GetHairlineDistance(Vector3 p)
    {
        float line =
            p.z > 0.045f ? 1.716f - MathF.Abs(p.x) * 0.2f
            : p.z > 0.005f ? 1.706f - (0.045f - p.z) * 0.95f
            : p.z > -0.03f ? 1.668f
            : 1.668f - (-0.03f - p.z) * 2.6f;
        return p.y - MathF.Max(line, 1.59f);
    }

    /// <summary>
    /// Returns the distance of a position from the border of the beard, which is positive inside the beard. The beard grows
    /// around the mouth and up to the ears.
    /// </summary>
    static float GetBeardBorderDistance(Vector3 p)
    {
        float x = MathF.Abs(p.x);
        float top = x < 0.026f ? 1.6125f : 1.6125f - (x - 0.026f) * 0.55f + MathF.Max(x - 0.05f, 0f) * 2.6f;
        float mouth = new Vector2(x / 0.024f, (p.y - 1.5925f) / 0.0075f).magnitude - 1f;
        float bottom = p.y - 1.548f + p.z * 0.1f;
        return MathF.Min(MathF.Min(top - p.y, bottom), MathF.Min(p.z + 0.002f, p.z > 0.06f ? mouth * 0.012f : 1f));
    }

    public static SignedDistance CreateHat() =>
        HeadShape.PlaceOnNeck(
            Blend(
                0.012f,
                Ellipsoid(new(0f, 1.75f, -0.012f), new(0.1f, 0.072f, 0.118f), Quaternion.Euler(-6f, 0f, 0f)),
                Ellipsoid(new(0f, 1.728f, -0.012f), new(0.195f, 0.0115f, 0.205f), Quaternion.Euler(-6f, 0f, 0f))
            )
        );

    /// <summary>Creates an oval shape that widens toward a wavy hem.</summary>
    static SignedDistance CreateFlare(float top, float bottom, Vector2 topSize, Vector2 bottomSize, int waves, float depth) =>
        p =>
        {
            float fraction = Math.Clamp((top - p.y) / (top - bottom), 0f, 1f);
            float wave = 1f + MathF.Sin(MathF.Atan2(p.x, p.z) * waves + 1.3f) * depth * fraction;
            float x = (topSize.x + (bottomSize.x - topSize.x) * fraction) * wave;
            float z = (topSize.y + (bottomSize.y - topSize.y) * fraction) * wave;
            float sideDistance = (new Vector2(p.x / x, p.z / z).magnitude - 1f) * MathF.Min(x, z);
            return MathF.Max(sideDistance, MathF.Max(p.y - top, bottom - p.y));
        };

    static SignedDistance AddFolds(SignedDistance shape, float depth) =>
        p =>
        {
            float distance = shape(p);
            if (MathF.Abs(distance) > 0.05f)
                return distance;
            float fold =
                MathF.Sin(p.x * 31f + MathF.Sin(p.y * 17f) * 2.2f)
                * MathF.Sin(p.y * 43f + p.z * 25f + MathF.Sin(p.x * 21f) * 1.5f);
            return distance - fold * depth;
        };
}

enum HairStyle
{
    Short,
    Bun,
    Braid,
}
