using Engine;
using SampleScene.Characters;

namespace SampleScene.Motions;

/// <summary>
/// A pose of the villagers' skeleton. The initial pose is upright with hanging arms. Angles are in degrees. The rotations of
/// the legs are calculated from the positions of the feet.
/// </summary>
sealed class Posture
{
    static readonly Quaternion[] armRotations = [Quaternion.Euler(0f, 0f, -45f), Quaternion.Euler(0f, 0f, 45f)];

    /// <summary>The position of the ball of the foot relative to the ankle.</summary>
    static readonly Vector3 ballOffset = new(0f, -0.05f, 0.125f);

    /// <summary>The position of the heel relative to the ankle.</summary>
    static readonly Vector3 heelOffset = new(0f, -0.085f, -0.045f);

    readonly Quaternion[] rotations = [.. Enumerable.Repeat(Quaternion.identity, Skeleton.All.Count)];
    readonly Foot[] feet = [new(0f), new(0f)];

    public Posture()
    {
        foreach (int side in (int[])[1, -1])
        {
            SetArm(side, 2f, 7f, 12f);
            SetHand(side, 6f, -18f);
            BendFingers(side, 24f);
        }
    }

    /// <summary>Gets or sets the offset of the hips from their position in the standing pose.</summary>
    public Vector3 Hips { get; set; }

    public IReadOnlyList<Quaternion> Rotations => rotations;

    /// <summary>
    /// Rotates a bone of the trunk or the head: forward, around the vertical axis to its right, and sideways to its right.
    /// </summary>
    public void RotateBone(string bone, float pitch, float yaw = 0f, float roll = 0f) =>
        rotations[Skeleton.Find(bone)] = Quaternion.Euler(pitch, yaw, -roll);

    /// <summary>Bends the entire back. The rotation is distributed over its bones.</summary>
    public void BendBack(float pitch, float yaw = 0f, float roll = 0f)
    {
        foreach (string bone in (string[])["Spine", "Chest", "UpperChest"])
            RotateBone(bone, pitch / 3f, yaw / 3f, roll / 3f);
    }

    /// <summary>Sets the rotation of an arm relative to hanging straight down.</summary>
    /// <param name="side">1 for the right arm, -1 for the left arm.</param>
    /// <param name="twist">
    /// The rotation of the upper arm around its axis. It moves the lower arm inward if the elbow is bent.
    /// </param>
    public void SetArm(int side, float forward, float outward, float elbow, float twist = 0f)
    {
        string sideName = GetSideName(side);
        Quaternion armRotation = armRotations[side > 0 ? 0 : 1];
        Quaternion raised =
            Quaternion.Euler(-forward, 0f, 0f)
            * Quaternion.Euler(0f, 0f, outward * side)
            * Quaternion.Euler(0f, -twist * side, 0f);
        rotations[Skeleton.Find("UpperArm" + sideName)] = raised * armRotation;
        rotations[Skeleton.Find("LowerArm" + sideName)] =
            Quaternion.Inverse(armRotation) * Quaternion.Euler(-elbow, 0f, 0f) * armRotation;
        // A raised arm also lifts the shoulder.
        float lift = MathF.Max(0f, outward - 60f) * 0.25f + MathF.Max(0f, forward - 70f) * 0.12f;
        rotations[Skeleton.Find("Shoulder" + sideName)] = Quaternion.Euler(0f, 0f, (lift - 4f) * side);
    }

    /// <summary>
    /// Bends a hand toward its palm and rotates it around the lower arm. With a positive rotation, the palm of a hanging arm
    /// faces forward.
    /// </summary>
    public void SetHand(int side, float bend, float twist = 0f)
    {
        Quaternion armRotation = armRotations[side > 0 ? 0 : 1];
        Quaternion hand = Quaternion.Euler(0f, twist * side, 0f) * Quaternion.Euler(0f, 0f, -bend * side);
        rotations[Skeleton.Find("Hand" + GetSideName(side))] = Quaternion.Inverse(armRotation) * hand * armRotation;
    }

    /// <summary>Bends all fingers; 90 makes a fist.</summary>
    public void BendFingers(int side, float curl)
    {
        foreach (Finger finger in Finger.All)
            for (int joint = 1; joint <= 3; joint++)
            {
                bool isThumb = finger.Name == "Thumb";
                Quaternion bend = isThumb
                    ? Quaternion.Euler(curl * 0.15f, 0f, -curl * 0.3f * side)
                    : Quaternion.Euler(0f, 0f, -curl * side);
                rotations[Skeleton.Find($"{finger.Name}{joint}{GetSideName(side)}")] = bend;
            }
    }

    /// <summary>
    /// Sets the position of a foot relative to the standing pose. The foot rotates around its ball or its heel.
    /// </summary>
    /// <param name="pitch">The pitch of the foot. Positive values raise the heel.</param>
    /// <param name="flatToes">Whether the toes stay on the ground when the heel is raised.</param>
    public void SetFoot(int side, Vector3 offset, float pitch = 0f, float yaw = 0f, bool flatToes = true)
    {
        Vector3 pivot = pitch > 0f ? ballOffset : heelOffset;
        var sole = Quaternion.Euler(0f, yaw, 0f);
        feet[side > 0 ? 0 : 1] = new(yaw)
        {
            Offset = offset + sole * (pivot - Quaternion.Euler(pitch, 0f, 0f) * pivot),
            Pitch = pitch,
            ToesPitch = flatToes ? MathF.Max(pitch, 0f) : 0f,
        };
    }

    /// <summary>Blends the pose with the standing pose. The feet keep their positions.</summary>
    /// <param name="weight">The weight of the standing pose, from 0 to 1.</param>
    public void BlendWithStanding(float weight)
    {
        var standing = new Posture();
        for (int i = 0; i < rotations.Length; i++)
            rotations[i] = Quaternion.Lerp(rotations[i], standing.rotations[i], weight);
        Hips *= 1f - weight;
    }

    /// <summary>Lowers the hips until both feet can reach their positions, and bends the legs accordingly.</summary>
    public void SolveLegs()
    {
        foreach (int side in (int[])[1, -1])
            LowerHips(side);
        foreach (int side in (int[])[1, -1])
            BendLeg(side);
    }

    static string GetSideName(int side) => side > 0 ? "R" : "L";

    static Vector3 GetBonePosition(string bone, int side) => Anatomy.GetBonePosition(bone + GetSideName(side));

    Quaternion HipsRotation => rotations[0];

    Vector3 GetHipJoint(int side) =>
        Anatomy.GetBonePosition("Hips")
        + Hips
        + HipsRotation * (GetBonePosition("UpperLeg", side) - Anatomy.GetBonePosition("Hips"));

    void LowerHips(int side)
    {
        Vector3 ankle = GetBonePosition("Foot", side) + feet[side > 0 ? 0 : 1].Offset;
        Vector3 hipToAnkle = ankle - GetHipJoint(side);
        float length = GetLegLength(side) * 0.995f;
        float horizontalSquare = hipToAnkle.x * hipToAnkle.x + hipToAnkle.z * hipToAnkle.z;
        float maxHeight = MathF.Sqrt(MathF.Max(length * length - horizontalSquare, 0.01f));
        if (-hipToAnkle.y > maxHeight)
            Hips += new Vector3(0f, maxHeight + hipToAnkle.y, 0f);
    }

    static float GetLegLength(int side) =>
        (GetBonePosition("LowerLeg", side) - GetBonePosition("UpperLeg", side)).magnitude
        + (GetBonePosition("Foot", side) - GetBonePosition("LowerLeg", side)).magnitude;

    void BendLeg(int side)
    {
        Foot foot = feet[side > 0 ? 0 : 1];
        Vector3 thigh = GetBonePosition("LowerLeg", side) - GetBonePosition("UpperLeg", side);
        Vector3 shin = GetBonePosition("Foot", side) - GetBonePosition("LowerLeg", side);
        Vector3 hip = GetHipJoint(side);
        Vector3 direction = GetBonePosition("Foot", side) + foot.Offset - hip;
        float distance = Math.Clamp(direction.magnitude, 0.1f, (thigh.magnitude + shin.magnitude) * 0.9995f);
        direction = direction.normalized;
        Vector3 forward = HipsRotation * Quaternion.Euler(0f, foot.Yaw, 0f) * Vector3.forward;
        Vector3 toKnee = (forward - direction * Vector3.Dot(forward, direction)).normalized;
        float thighFraction = (distance * distance + thigh.sqrMagnitude - shin.sqrMagnitude) / (2f * distance);
        float kneeOffset = MathF.Sqrt(MathF.Max(thigh.sqrMagnitude - thighFraction * thighFraction, 0f));
        Vector3 knee = hip + direction * thighFraction + toKnee * kneeOffset;
        Vector3 ankle = hip + direction * distance;

        Quaternion thighRotation = GetLegRotation(thigh, knee - hip, forward);
        Quaternion shinRotation = GetLegRotation(shin, ankle - knee, forward);
        Quaternion sole = foot.Rotation;
        rotations[Skeleton.Find("UpperLeg" + GetSideName(side))] = Quaternion.Inverse(HipsRotation) * thighRotation;
        rotations[Skeleton.Find("LowerLeg" + GetSideName(side))] = Quaternion.Inverse(thighRotation) * shinRotation;
        rotations[Skeleton.Find("Foot" + GetSideName(side))] = Quaternion.Inverse(shinRotation) * sole;
        rotations[Skeleton.Find("Toes" + GetSideName(side))] = Quaternion.Euler(-foot.ToesPitch, 0f, 0f);
    }

    /// <summary>
    /// Returns the rotation that turns a leg bone from its direction in the bind pose to a new direction, with the knee facing
    /// forward.
    /// </summary>
    static Quaternion GetLegRotation(Vector3 restDirection, Vector3 direction, Vector3 forward) =>
        GetOrientation(direction, forward) * Quaternion.Inverse(GetOrientation(restDirection, Vector3.forward));

    static Quaternion GetOrientation(Vector3 down, Vector3 forward)
    {
        Vector3 up = -down.normalized;
        return Quaternion.LookRotation(forward - up * Vector3.Dot(forward, up), up);
    }

    readonly struct Foot(float yaw)
    {
        public Vector3 Offset { get; init; }
        public float Pitch { get; init; }
        public float ToesPitch { get; init; }
        public float Yaw => yaw;
        public Quaternion Rotation => Quaternion.Euler(Pitch, yaw, 0f);
    }
}
