using Engine;
using SampleScene.Figures;

namespace SampleScene.Motions;

/// <summary>
/// A pose of the villagers' skeleton. It begins upright with hanging arms; angles are degrees. Legs are told where their feet are and
/// find out the rest.
/// </summary>
sealed class Posture
{
    static readonly Quaternion[] lowered = [Quaternion.Euler(0f, 0f, -45f), Quaternion.Euler(0f, 0f, 45f)];

    /// <summary>From the ankle.</summary>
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

    /// <summary>How far the hips are from where they are when somebody stands.</summary>
    public Vector3 Hips { get; set; }

    public IReadOnlyList<Quaternion> Turns => turns;

    /// <summary>Turns a bone of the trunk or the head: forward, to its right, to its right side.</summary>
    public void Turn(string bone, float bow, float turn = 0f, float lean = 0f) =>
        turns[Bones.Find(bone)] = Quaternion.Euler(bow, turn, -lean);

    /// <summary>Bows the whole back, each part by its share.</summary>
    public void Back(float bow, float turn = 0f, float lean = 0f)
    {
        foreach (string bone in (string[])["Spine", "Chest", "UpperChest"])
            Turn(bone, bow / 3f, turn / 3f, lean / 3f);
    }

    /// <summary>An arm, from hanging straight down.</summary>
    /// <param name="side">1 for the right one, -1 for the left one.</param>
    /// <param name="twist">Turns the upper arm, so that the elbow bends inwards.</param>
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
        // The shoulder goes along with a raised arm.
        float lift = MathF.Max(0f, outward - 60f) * 0.25f + MathF.Max(0f, forward - 70f) * 0.12f;
        turns[Bones.Find("Shoulder" + at)] = Quaternion.Euler(0f, 0f, (lift - 4f) * side);
    }

    /// <summary>A hand: bent towards its palm, and turned about the lower arm: above 0 the palm of a hanging arm looks ahead.</summary>
    public void Hand(int side, float bend, float turn = 0f)
    {
        Quaternion lower = lowered[side > 0 ? 0 : 1];
        Quaternion hand = Quaternion.Euler(0f, turn * side, 0f) * Quaternion.Euler(0f, 0f, -bend * side);
        turns[Bones.Find("Hand" + Side(side))] = Quaternion.Inverse(lower) * hand * lower;
    }

    /// <summary>Curls all fingers; 90 makes a fist.</summary>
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

    /// <summary>Puts a foot somewhere, as far from where it is when somebody stands. It rolls over its ball, or over its heel.</summary>
    /// <param name="pitch">Above 0 the heel is up.</param>
    /// <param name="flatToes">The toes stay on the ground when the heel leaves it.</param>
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

    /// <summary>Takes back so much of everything that was set: with 1 somebody only stands.</summary>
    public void Relax(float much)
    {
        var rest = new Posture();
        for (int i = 0; i < turns.Length; i++)
            turns[i] = Quaternion.Lerp(turns[i], rest.turns[i], much);
        Hips *= 1f - much;
    }

    /// <summary>Lowers the hips until both feet can be reached, and bends the legs towards them.</summary>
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

    /// <summary>Turns a bone that points down and looks ahead at rest into another direction.</summary>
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
