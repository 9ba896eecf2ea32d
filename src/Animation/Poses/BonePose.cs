using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics;

namespace Engine.Animation;

/// <summary>What a <see cref="Pose"/> says about a bone: sums of its rotations, places and sizes, and the shares that they make.</summary>
struct BonePose
{
    /// <summary>So close to 1 that nothing is left for what lies below.</summary>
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
        // A rotation has two forms: both must be the same one to be added.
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

    /// <summary>Adds a movement, which is the way from one pose to another.</summary>
    /// <param name="bone">Says what the bone is where nothing has been said yet.</param>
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
