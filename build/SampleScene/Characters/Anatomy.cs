/*
 * Builds the body as signed distance functions: the constructor combines simple shapes and keeps
 * the results in read-only properties. ClothingShapes inflates Trunk and Legs to get garments, so
 * a changed radius here also moves shirts, trousers and coats. Legs and hands are modeled on the
 * right side, at positive x, and then mirrored.
 */
using Engine;
using static SampleScene.Characters.DistanceFunctions;

namespace SampleScene.Characters;

/// <summary>
/// The shapes of a character's body: the trunk and the legs, which are mostly covered by clothes, the hands and the head.
/// </summary>
sealed class Anatomy
{
    public Anatomy(bool isWoman)
    {
        Trunk = CreateTrunk(isWoman);
        // Consecutive capsules share an end point, at heights 0.53 and 0.36. Move such a point in
        // both capsules, or the leg bends apart there.
        Legs = Mirror(
            Blend(
                0.04f,
                Capsule(new(0.085f, 0.9f, -0.005f), new(0.095f, 0.53f, 0.008f), 0.087f, 0.057f),
                Capsule(new(0.095f, 0.53f, 0.008f), new(0.097f, 0.36f, -0.018f), 0.053f, 0.056f),
                Capsule(new(0.097f, 0.36f, -0.018f), new(0.1f, 0.09f, -0.018f), 0.054f, 0.036f)
            )
        );
        Hands = Mirror(CreateHand());
        // Has to be set before Head, which is derived from it. Hair follows this shape and then
        // also goes through PlaceOnNeck, which keeps it aligned with Head.
        ModeledHead = new HeadShape(isWoman).Shape;
        Head = HeadShape.PlaceOnNeck(ModeledHead);
    }

    public SignedDistance Trunk { get; }
    public SignedDistance Legs { get; }
    public SignedDistance Hands { get; }
    public SignedDistance Head { get; }

    /// <summary>Gets the head in the coordinates that are used to model hair and hats.</summary>
    public SignedDistance ModeledHead { get; }

    /// <summary>
    /// The result of Find is used directly as an index, so the bone has to exist. The start of
    /// LowerArmR, for example, is the elbow.
    /// </summary>
    public static Vector3 GetBonePosition(string bone) => Skeleton.All[Skeleton.Find(bone)].Start;

    static SignedDistance CreateTrunk(bool isWoman) =>
        isWoman
            ? Blend(
                0.07f,
                Ellipsoid(new(0f, 0.93f, -0.012f), new(0.172f, 0.105f, 0.118f)),
                Ellipsoid(new(0f, 1.09f, 0f), new(0.122f, 0.13f, 0.09f)),
                Ellipsoid(new(0f, 1.27f, -0.008f), new(0.14f, 0.15f, 0.1f)),
                Mirror(Sphere(new(0.066f, 1.275f, 0.065f), 0.058f)),
                Mirror(Capsule(new(0.04f, 1.435f, -0.02f), new(0.145f, 1.38f, -0.018f), 0.042f, 0.042f))
            )
            : Blend(
                0.07f,
                Ellipsoid(new(0f, 0.945f, -0.005f), new(0.16f, 0.1f, 0.115f)),
                Ellipsoid(new(0f, 1.08f, 0.003f), new(0.145f, 0.13f, 0.105f)),
                Ellipsoid(new(0f, 1.28f, -0.008f), new(0.168f, 0.155f, 0.12f)),
                Mirror(Capsule(new(0.04f, 1.44f, -0.022f), new(0.15f, 1.385f, -0.018f), 0.048f, 0.052f))
            );

    /// <summary>Creates the right hand.</summary>
    static SignedDistance CreateHand()
    {
        Vector3 FromHandAxes(float along, float back, float thumb) => Finger.FromHandAxes(new(along, back, thumb));
        // These capsules form the palm, which fans out from the wrist; the fingers follow below.
        var fingers = new List<SignedDistance>
        {
            Capsule(FromHandAxes(-0.03f, 0f, 0f), FromHandAxes(0.02f, 0f, 0f), 0.026f, 0.024f),
            Capsule(FromHandAxes(0.02f, 0f, 0.012f), FromHandAxes(0.082f, 0.001f, 0.024f), 0.017f, 0.0125f),
            Capsule(FromHandAxes(0.02f, 0f, 0f), FromHandAxes(0.085f, 0.003f, 0.006f), 0.018f, 0.0125f),
            Capsule(FromHandAxes(0.02f, 0f, -0.01f), FromHandAxes(0.078f, 0f, -0.018f), 0.017f, 0.0125f),
            Capsule(FromHandAxes(0.015f, -0.006f, 0.012f), FromHandAxes(0.05f, -0.006f, 0.03f), 0.016f, 0.012f),
        };
        SignedDistance palm = Blend(0.014f, [.. fingers]);
        // Each finger is a chain of three capsules. Neighbors use the same joint and radius where
        // they meet, so the finger tapers without steps, from 1.08 to 0.8 times its radius.
        SignedDistance[] fingerShapes =
        [
            .. Finger.All.Select(finger =>
                Blend(
                    0.002f,
                    Capsule(finger.GetJoint(0, 1), finger.GetJoint(1, 1), finger.Radius * 1.08f, finger.Radius),
                    Capsule(finger.GetJoint(1, 1), finger.GetJoint(2, 1), finger.Radius, finger.Radius * 0.92f),
                    Capsule(finger.GetJoint(2, 1), finger.GetJoint(3, 1), finger.Radius * 0.92f, finger.Radius * 0.8f)
                )
            ),
        ];
        // The fingers also blend with each other here, so a much larger value would join them like
        // a web.
        return Blend(0.007f, [palm, .. fingerShapes]);
    }
}
