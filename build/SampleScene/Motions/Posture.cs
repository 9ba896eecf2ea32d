using Engine;
using SampleScene.Figures;

namespace SampleScene.Motions;

/// <summary>
/// A pose of the villagers' skeleton. The initial pose is upright with hanging arms. Angles are in degrees. The rotations of
/// the legs are calculated from the positions of the feet.
/// </summary>
sealed class Posture
{
    static readonly Quaternion[] lowered = [Quaternion.Euler(0f, 0f, -45f), Quaternion.Euler(0f, 0f, 45f)];

    /// <summary>The position relative to the ankle.</summary>
    static readonly Vector3 ball = new(0f, -0.05f, 0.125f);
    static readonly Vector3 heel = new(0f, -0.085f, -0.045f);

    readonly Quaternion[] turns = [.. Enumerable.Repeat(Quaternion.identity, Bones.All.Count)];
    readonly Foot[] feet = [new(0f), new(0f)];

    public Posture()
    {
        foreach (int side in (int[])[1, -1])
        {
            Arm(side, 2f, 7f, 12f);
            Hand(side, 6f, -18f);
            Fingers(side, 24f);
        }
    }

    /// <summary>Gets or sets the offset of the hips from their position in the standing pose.</summary>
    public Vector3 Hips { get; set; }

    public IReadOnlyList<Quaternion> Turns => turns;

    /// <summary>
    /// Rotates a bone of the trunk or the head: forward, around the vertical axis to its right, and sideways to its right.
    /// </summary>
    public void Turn(string bone, float bow, float turn = 0f, float lean = 0f) =>
        turns[Bones.Find(bone)] = Quaternion.Euler(bow, turn, -lean);

    /// <summary>Bends the entire back. The rotation is distributed over its bones.</summary>
    public void Back(float bow, float turn = 0f, float lean = 0f)
    {
        foreach (string bone in (string[])["Spine", "Chest", "UpperChest"])
            Turn(bone, bow / 3f, turn / 3f, lean / 3f);
    }

    /// <summary>Sets the rotation of an arm relative to hanging straight down.</summary>
    /// <param name="side">1 for the right arm, -1 for the left arm.</param>
    /// <param name="twist">The rotation of the upper arm around its axis, which moves the elbow inward.</param>
    public void Arm(int side, float forward, float outward, float elbow, float twist = 0f)
    {
        string at = Side(side);
        Quaternion lower = lowered[side > 0 ? 0 : 1];
        Quaternion raised =
            Quaternion.Euler(-forward, 0f, 0f)
            * Quaternion.Euler(0f, 0f, outward * side)
            * Quaternion.Euler(0f, -twist * side, 0f);
        turns[Bones.Find("UpperArm" + at)] = raised * lower;
        turns[Bones.Find("LowerArm" + at)] = Quaternion.Inverse(lower) * Quaternion.Euler(-elbow, 0f, 0f) * lower;
        // A raised arm also lifts the shoulder.
        float lift = MathF.Max(0f, outward - 60f) * 0.25f + MathF.Max(0f, forward - 70f) * 0.12f;
        turns[Bones.Find("Shoulder" + at)] = Quaternion.Euler(0f, 0f, (lift - 4f) * side);
    }

    /// <summary>
    /// Bends a hand toward its palm and rotates it around the lower arm. With a positive rotation, the palm of a hanging arm
    /// faces forward.
    /// </summary>
    public void Hand(int side, float bend, float turn = 0f)
    {
        Quaternion lower = lowered[side > 0 ? 0 : 1];
        Quaternion hand = Quaternion.Euler(0f, turn * side, 0f) * Quaternion.Euler(0f, 0f, -bend * side);
        turns[Bones.Find("Hand" + Side(side))] = Quaternion.Inverse(lower) * hand * lower;
    }

    /// <summary>Bends all fingers; 90 makes a fist.</summary>
    public void Fingers(int side, float curl)
    {
        foreach (Finger finger in Finger.All)
            for (int joint = 1; joint <= 3; joint++)
            {
                bool isThumb = finger.Name == "Thumb";
                Quaternion bend = isThumb
                    ? Quaternion.Euler(curl * 0.15f, 0f, -curl * 0.3f * side)
                    : Quaternion.Euler(0f, 0f, -curl * side);
                turns[Bones.Find($"{finger.Name}{joint}{Side(side)}")] = bend;
            }
    }

    /// <summary>
    /// Sets the position of a foot relative to the standing pose. The foot rotates around its ball or its heel.
    /// </summary>
    /// <param name="pitch">The pitch of the foot. Positive values raise the heel.</param>
    /// <param name="flatToes">Whether the toes stay on the ground when the heel is raised.</param>
    public void Step(int side, Vector3 offset, float pitch = 0f, float turn = 0f, bool flatToes = true)
    {
        Vector3 pivot = pitch > 0f ? ball : heel;
        var sole = Quaternion.Euler(0f, turn, 0f);
        feet[side > 0 ? 0 : 1] = new(turn)
        {
            Offset = offset + sole * (pivot - Quaternion.Euler(pitch, 0f, 0f) * pivot),
            Pitch = pitch,
            ToesPitch = flatToes ? MathF.Max(pitch, 0f) : 0f,
        };
    }

    /// <summary>Blends the pose with the standing pose.</summary>
    /// <param name="much">The weight of the standing pose, from 0 to 1.</param>
    public void Relax(float much)
    {
        var rest = new Posture();
        for (int i = 0; i < turns.Length; i++)
            turns[i] = Quaternion.Lerp(turns[i], rest.turns[i], much);
        Hips *= 1f - much;
    }

    /// <summary>Lowers the hips until both feet can reach their positions, and bends the legs accordingly.</summary>
    public void Settle()
    {
        foreach (int side in (int[])[1, -1])
            LowerFor(side);
        foreach (int side in (int[])[1, -1])
            Reach(side);
    }

    static string Side(int side) => side > 0 ? "R" : "L";

    static Vector3 At(string bone, int side) => Anatomy.At(bone + Side(side));

    Quaternion HipsTurn => turns[0];

    Vector3 Joint(int side) => Anatomy.At("Hips") + Hips + HipsTurn * (At("UpperLeg", side) - Anatomy.At("Hips"));

    void LowerFor(int side)
    {
        Vector3 ankle = At("Foot", side) + feet[side > 0 ? 0 : 1].Offset;
        Vector3 way = ankle - Joint(side);
        float length = Length(side) * 0.995f;
        float flat = way.x * way.x + way.z * way.z;
        float most = MathF.Sqrt(MathF.Max(length * length - flat, 0.01f));
        if (-way.y > most)
            Hips += new Vector3(0f, most + way.y, 0f);
    }

    static float Length(int side) =>
        (At("LowerLeg", side) - At("UpperLeg", side)).magnitude + (At("Foot", side) - At("LowerLeg", side)).magnitude;

    void Reach(int side)
    {
        Foot foot = feet[side > 0 ? 0 : 1];
        Vector3 thigh = At("LowerLeg", side) - At("UpperLeg", side);
        Vector3 shin = At("Foot", side) - At("LowerLeg", side);
        Vector3 hip = Joint(side);
        Vector3 way = At("Foot", side) + foot.Offset - hip;
        float distance = Math.Clamp(way.magnitude, 0.1f, (thigh.magnitude + shin.magnitude) * 0.9995f);
        way = way.normalized;
        Vector3 ahead = HipsTurn * Quaternion.Euler(0f, foot.Turn, 0f) * Vector3.forward;
        Vector3 toKnee = (ahead - way * Vector3.Dot(ahead, way)).normalized;
        float along = (distance * distance + thigh.sqrMagnitude - shin.sqrMagnitude) / (2f * distance);
        float aside = MathF.Sqrt(MathF.Max(thigh.sqrMagnitude - along * along, 0f));
        Vector3 knee = hip + way * along + toKnee * aside;
        Vector3 ankle = hip + way * distance;

        Quaternion upper = Aim(thigh, knee - hip, ahead);
        Quaternion lower = Aim(shin, ankle - knee, ahead);
        Quaternion sole = foot.World;
        turns[Bones.Find("UpperLeg" + Side(side))] = Quaternion.Inverse(HipsTurn) * upper;
        turns[Bones.Find("LowerLeg" + Side(side))] = Quaternion.Inverse(upper) * lower;
        turns[Bones.Find("Foot" + Side(side))] = Quaternion.Inverse(lower) * sole;
        turns[Bones.Find("Toes" + Side(side))] = Quaternion.Euler(-foot.ToesPitch, 0f, 0f);
    }

    /// <summary>
    /// Returns the rotation of a leg bone for a direction. Without rotation, the bone points down and faces forward.
    /// </summary>
    static Quaternion Aim(Vector3 rest, Vector3 way, Vector3 ahead) =>
        Frame(way, ahead) * Quaternion.Inverse(Frame(rest, Vector3.forward));

    static Quaternion Frame(Vector3 down, Vector3 ahead)
    {
        Vector3 up = -down.normalized;
        return Quaternion.LookRotation(ahead - up * Vector3.Dot(ahead, up), up);
    }

    readonly struct Foot(float turn)
    {
        public Vector3 Offset { get; init; }
        public float Pitch { get; init; }
        public float ToesPitch { get; init; }
        public float Turn => turn;
        public Quaternion World => Quaternion.Euler(Pitch, turn, 0f);
    }
}
