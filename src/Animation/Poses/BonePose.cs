using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics;

namespace Engine.Animation;

/// <summary>
/// The values of a bone in a <see cref="Pose"/>: weighted sums of rotations, positions and scales, and the sums of their weights.
/// </summary>
struct BonePose
{
    /// <summary>
    /// The minimum weight at which a value is used alone, without blending it with the initial value of the bone.
    /// </summary>
    public const float FullWeight = 0.9999f;

    public Vector128<float> Rotation;
    public Vector128<float> Position;
    public Vector128<float> Scale;
    public float RotationWeight;
    public float PositionWeight;
    public float ScaleWeight;

    public void Overlay(in BonePose other, float weight)
    {
        float remainingWeight = 1f - other.RotationWeight * weight;
        // Each rotation has two quaternion forms. Use the same form for both before adding them.
        Rotation =
            Rotation * remainingWeight + other.Rotation * (Vector128.Dot(Rotation, other.Rotation) < 0f ? -weight : weight);
        RotationWeight = RotationWeight * remainingWeight + other.RotationWeight * weight;
        remainingWeight = 1f - other.PositionWeight * weight;
        Position = Position * remainingWeight + other.Position * weight;
        PositionWeight = PositionWeight * remainingWeight + other.PositionWeight * weight;
        remainingWeight = 1f - other.ScaleWeight * weight;
        Scale = Scale * remainingWeight + other.Scale * weight;
        ScaleWeight = ScaleWeight * remainingWeight + other.ScaleWeight * weight;
    }

    public void Add(in BonePose other, float weight)
    {
        Rotation += other.Rotation * (Vector128.Dot(Rotation, other.Rotation) < 0f ? -weight : weight);
        RotationWeight += other.RotationWeight * weight;
        Position += other.Position * weight;
        PositionWeight += other.PositionWeight * weight;
        Scale += other.Scale * weight;
        ScaleWeight += other.ScaleWeight * weight;
    }

    /// <summary>Adds a movement, which is the difference between two poses.</summary>
    /// <param name="bone">The bone whose initial values are used as far as the pose contains no values yet.</param>
    public void Add(in BonePose from, in BonePose to, float weight, in Bone bone)
    {
        if (to.RotationWeight > 0f)
        {
            Quaternion difference = (Quaternion.Inverse(ToRotation(from.Rotation)) * ToRotation(to.Rotation)).normalized;
            var weightedRotation = Quaternion.Lerp(Quaternion.identity, difference, weight * to.RotationWeight);
            Rotation = Unsafe.BitCast<Quaternion, Vector128<float>>(ToRotation(bone.GetRotation(this)) * weightedRotation);
            RotationWeight = 1f;
        }
        if (to.PositionWeight > 0f)
        {
            Position = bone.GetPosition(this) + (to.Position - from.Position) * weight;
            PositionWeight = 1f;
        }
        if (to.ScaleWeight > 0f)
        {
            Scale = bone.GetScale(this) + (to.Scale - from.Scale) * weight;
            ScaleWeight = 1f;
        }
    }

    static Quaternion ToRotation(Vector128<float> quaternion) =>
        Unsafe.BitCast<Vector128<float>, Quaternion>(quaternion).normalized;
}
