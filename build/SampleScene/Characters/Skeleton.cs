using Engine;

namespace SampleScene.Characters;

/// <summary>
/// The skeleton of all villagers in its bind pose: standing, with half-lowered arms. Lengths are in meters. All bones have the
/// rotation 0 in this pose, so clips contain the difference to it. The axes are x to the right of the character, y up and z
/// forward.
/// </summary>
static class Skeleton
{
    /// <summary>The bones to which effects and head markers are attached.</summary>
    static readonly (string name, string parent, Vector3 position)[] sockets =
    [
        ("fx_root", "", Vector3.zero),
        ("fx_hit", "Chest", new(0f, 1.22f, 0.13f)),
        ("fx_head", "Head", new(0f, 1.86f, 0f)),
        ("fx_point_atk", "HandR", new(0.62f, 0.97f, 0.01f)),
        ("fx_point_skill", "HandL", new(-0.62f, 0.97f, 0.01f)),
    ];

    static readonly List<Bone> all = Create();

    /// <summary>Gets all bones. Parents come before their children.</summary>
    public static IReadOnlyList<Bone> All => all;

    /// <summary>Gets the bind poses: the transforms from the space of the character to the space of each bone.</summary>
    public static Matrix4x4[] BindPoses => [.. all.Select(bone => Matrix4x4.Translate(-bone.Start))];

    public static int Find(string name) => all.FindIndex(bone => bone.Name == name);

    static List<Bone> Create()
    {
        var bones = new List<Bone>();
        void Add(string name, string parent, Vector3 position, Vector3 end)
        {
            int parentIndex = bones.FindIndex(bone => bone.Name == parent);
            string path = parentIndex < 0 ? name : $"{bones[parentIndex].Path}/{name}";
            bones.Add(new(name, path, parentIndex, position, end));
        }

        Add("Hips", "", new(0f, 0.96f, 0f), new(0f, 0.9f, 0f));
        Add("Spine", "Hips", new(0f, 1.05f, 0f), new(0f, 1.17f, 0f));
        Add("Chest", "Spine", new(0f, 1.17f, 0f), new(0f, 1.3f, -0.01f));
        Add("UpperChest", "Chest", new(0f, 1.3f, -0.01f), new(0f, 1.44f, -0.015f));
        Add("Neck", "UpperChest", new(0f, 1.47f, -0.018f), new(0f, 1.55f, -0.005f));
        Add("Head", "Neck", new(0f, 1.56f, 0f), new(0f, 1.75f, 0.01f));
        foreach (int side in (int[])[1, -1])
        {
            string sideName = side > 0 ? "R" : "L";
            Vector3 Mirror(float x, float y, float z) => new(x * side, y, z);
            Vector3 eye = HeadShape.ToCharacter(Mirror(HeadShape.Eye.x, HeadShape.Eye.y, HeadShape.Eye.z));
            Add($"Eye{sideName}", "Head", eye, eye + Vector3.forward * 0.012f);
            Add($"Shoulder{sideName}", "UpperChest", Mirror(0.03f, 1.42f, 0f), Mirror(0.15f, 1.4f, -0.012f));
            Add($"UpperArm{sideName}", $"Shoulder{sideName}", Mirror(0.168f, 1.39f, -0.015f), Mirror(0.368f, 1.209f, -0.02f));
            Add($"LowerArm{sideName}", $"UpperArm{sideName}", Mirror(0.368f, 1.209f, -0.02f), Mirror(0.545f, 1.032f, 0f));
            Add($"Hand{sideName}", $"LowerArm{sideName}", Mirror(0.545f, 1.032f, 0f), Mirror(0.6f, 0.977f, 0.002f));
            AddFingers(side, Add);
            Add($"UpperLeg{sideName}", "Hips", Mirror(0.09f, 0.93f, 0f), Mirror(0.095f, 0.515f, 0.012f));
            Add($"LowerLeg{sideName}", $"UpperLeg{sideName}", Mirror(0.095f, 0.515f, 0.012f), Mirror(0.1f, 0.085f, -0.015f));
            Add($"Foot{sideName}", $"LowerLeg{sideName}", Mirror(0.1f, 0.085f, -0.015f), Mirror(0.105f, 0.035f, 0.11f));
            Add($"Toes{sideName}", $"Foot{sideName}", Mirror(0.105f, 0.035f, 0.11f), Mirror(0.108f, 0.03f, 0.19f));
        }
        foreach (var (name, parent, position) in sockets)
            Add(name, parent, position, position);
        return bones;
    }

    static void AddFingers(int side, Action<string, string, Vector3, Vector3> add)
    {
        string sideName = side > 0 ? "R" : "L";
        foreach (Finger finger in Finger.All)
        {
            string parent = $"Hand{sideName}";
            for (int joint = 0; joint < 3; joint++)
            {
                string name = $"{finger.Name}{joint + 1}{sideName}";
                add(name, parent, finger.GetJoint(joint, side), finger.GetJoint(joint + 1, side));
                parent = name;
            }
        }
    }
}

/// <param name="Path">The path relative to the character.</param>
/// <param name="Parent">The index of the parent bone, or -1 for the root.</param>
/// <param name="Start">The start of the bone in the space of the character.</param>
/// <param name="End">The end of the bone in the space of the character.</param>
sealed record Bone(string Name, string Path, int Parent, Vector3 Start, Vector3 End);

/// <summary>A finger of the half-lowered hand. The palm faces down and inward, and the thumb points forward.</summary>
sealed record Finger(string Name, Vector3 Root, Vector3 Direction, float Length, float Radius)
{
    /// <summary>
    /// The x axis of the right hand, which is parallel to the arm. The z axis points forward, toward the thumb.
    /// </summary>
    static readonly Vector3 armAxis = new(0.7071f, -0.7071f, 0f);

    /// <summary>The y axis of the right hand, which points out of the back of the hand.</summary>
    static readonly Vector3 backAxis = new(0.7071f, 0.7071f, 0f);
    static readonly Vector3 wrist = new(0.545f, 1.032f, 0f);

    public static readonly Finger[] All =
    [
        new("Thumb", new(0.022f, -0.008f, 0.022f), new Vector3(0.72f, -0.25f, 0.65f).normalized, 0.085f, 0.0105f),
        new("Index", new(0.088f, 0.002f, 0.029f), new Vector3(1f, -0.1f, 0.06f).normalized, 0.078f, 0.0088f),
        new("Middle", new(0.092f, 0.004f, 0.009f), new Vector3(1f, -0.1f, 0.01f).normalized, 0.086f, 0.009f),
        new("Ring", new(0.088f, 0.002f, -0.011f), new Vector3(1f, -0.12f, -0.05f).normalized, 0.079f, 0.0085f),
        new("Little", new(0.08f, -0.002f, -0.029f), new Vector3(1f, -0.14f, -0.12f).normalized, 0.062f, 0.0075f),
    ];

    static readonly float[] jointFractions = [0f, 0.45f, 0.75f, 1f];

    public Vector3 GetJoint(int joint, int side)
    {
        Vector3 position = FromHandAxes(Root + Direction * (Length * jointFractions[joint]));
        return new(position.x * side, position.y, position.z);
    }

    /// <summary>Converts a position from the axes of the right hand to the space of the character.</summary>
    public static Vector3 FromHandAxes(Vector3 position) =>
        wrist + armAxis * position.x + backAxis * position.y + Vector3.forward * position.z;
}
