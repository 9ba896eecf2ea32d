using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics;

namespace Engine.Animation;

/// <summary>
/// The values of a bone in a <see cref="Pose"/>: weighted sums of rotations, positions and scales, and the sums of their weights.
/// </summary>
struct BonePose
{
    /// <summary>The weight from which a value counts as complete, so that the values below it are not visible.</summary>
    public const float Whole = 0.9999f;

    public Vector128<float> Turn;
    public Vector128<float> Place;
    public Vector128<float> Size;
    public float TurnShare;
    public float PlaceShare;
    public float SizeShare;

    public void Lay(in BonePose over, float weight)
    {
        float below = 1f - over.TurnShare * weight;
        // Each rotation has two quaternion forms. Use the same form for both before adding them.
        Turn = Turn * below + over.Turn * (Vector128.Dot(Turn, over.Turn) < 0f ? -weight : weight);
        TurnShare = TurnShare * below + over.TurnShare * weight;
        below = 1f - over.PlaceShare * weight;
        Place = Place * below + over.Place * weight;
        PlaceShare = PlaceShare * below + over.PlaceShare * weight;
        below = 1f - over.SizeShare * weight;
        Size = Size * below + over.Size * weight;
        SizeShare = SizeShare * below + over.SizeShare * weight;
    }

    public void Add(in BonePose other, float share)
    {
        Turn += other.Turn * (Vector128.Dot(Turn, other.Turn) < 0f ? -share : share);
        TurnShare += other.TurnShare * share;
        Place += other.Place * share;
        PlaceShare += other.PlaceShare * share;
        Size += other.Size * share;
        SizeShare += other.SizeShare * share;
    }

    /// <summary>Adds a movement, which is the difference between two poses.</summary>
    /// <param name="bone">The bone with the values to use if the pose does not contain any yet.</param>
    public void Add(in BonePose from, in BonePose to, float weight, in Bone bone)
    {
        if (to.TurnShare > 0f)
        {
            Quaternion way = (Quaternion.Inverse(Unit(from.Turn)) * Unit(to.Turn)).normalized;
            var part = Quaternion.Lerp(Quaternion.identity, way, weight * to.TurnShare);
            Turn = Unsafe.BitCast<Quaternion, Vector128<float>>(Unit(bone.FullTurn(this)) * part);
            TurnShare = 1f;
        }
        if (to.PlaceShare > 0f)
        {
            Place = bone.FullPlace(this) + (to.Place - from.Place) * weight;
            PlaceShare = 1f;
        }
        if (to.SizeShare > 0f)
        {
            Size = bone.FullSize(this) + (to.Size - from.Size) * weight;
            SizeShare = 1f;
        }
    }

    static Quaternion Unit(Vector128<float> turn) => Unsafe.BitCast<Vector128<float>, Quaternion>(turn).normalized;
}
