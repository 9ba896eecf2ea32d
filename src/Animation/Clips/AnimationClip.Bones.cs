using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;
using Engine.Animation;

namespace Engine;

// The poses of the bones. Rotations, positions and scales have separate lists of bones, because most bones only rotate.
public sealed partial class AnimationClip
{
    [Stored("turnedBones")]
    string[] turned = [];

    /// <summary>
    /// The rotations of all bones for each pose. Each rotation consists of four 16-bit numbers, in which 32767 stands for 1.
    /// </summary>
    [Stored("rotations")]
    byte[] storedTurns = [];

    [Stored("movedBones")]
    string[] moved = [];

    /// <summary>The positions of all bones for each pose. Each position consists of three floats.</summary>
    [Stored("positions")]
    byte[] storedPlaces = [];

    [Stored("scaledBones")]
    string[] sized = [];

    [Stored("scales")]
    byte[] storedSizes = [];

    [Stored("values")]
    List<AnimatedValue> values = [];

    BoneTracks? turns;
    BoneTracks? places;
    BoneTracks? sizes;
    HashSet<string>? reported;

    internal BoneTracks Turns => turns ??= new(turned, UnpackTurns(storedTurns), areTurns: true, this);
    internal BoneTracks Places => places ??= new(moved, Widen(storedPlaces), areTurns: false, this);
    internal BoneTracks Sizes => sizes ??= new(sized, Widen(storedSizes), areTurns: false, this);
    internal List<AnimatedValue> Values => values;

    /// <summary>Gets a number that increases when the list of animated bones and values changes.</summary>
    internal int Edition { get; private set; }

    /// <summary>
    /// Sets the bones to rotate and their poses. The bones are given by their paths below the animator. Each pose contains the
    /// local rotation of every bone. The poses are evenly distributed over the length of the clip; the last one is at its end.
    /// </summary>
    [NoVAzaviz]
    public void SetRotations(string[] bones, ReadOnlySpan<Quaternion> poses)
    {
        Check(bones, poses.Length);
        var packed = new short[poses.Length * 4];
        var numbers = MemoryMarshal.Cast<Quaternion, float>(poses);
        for (int i = 0; i < packed.Length; i++)
            packed[i] = (short)MathF.Round(Math.Clamp(numbers[i], -1f, 1f) * short.MaxValue);
        (turned, storedTurns, turns) = (bones, MemoryMarshal.AsBytes(packed.AsSpan()).ToArray(), null);
    }

    /// <summary>Sets the bones to move and their poses. Each pose contains the local position of every bone.</summary>
    [NoVAzaviz]
    public void SetPositions(string[] bones, ReadOnlySpan<Vector3> poses)
    {
        Check(bones, poses.Length);
        (moved, storedPlaces, places) = (bones, MemoryMarshal.AsBytes(poses).ToArray(), null);
    }

    [NoVAzaviz]
    public void SetScales(string[] bones, ReadOnlySpan<Vector3> poses)
    {
        Check(bones, poses.Length);
        (sized, storedSizes, sizes) = (bones, MemoryMarshal.AsBytes(poses).ToArray(), null);
    }

    /// <summary>
    /// Logs the bones and values that a character does not have in a single warning. Names that were already reported for this
    /// clip are left out.
    /// </summary>
    internal void ReportMissing(List<string> missing, int all, Transform figure)
    {
        missing.RemoveAll(name => !(reported ??= []).Add(name));
        if (missing.Count == 0)
            return;
        string names = missing.Count <= 5 ? string.Join(", ", missing) : $"{string.Join(", ", missing.Take(5))} and others";
        Debug.LogWarning(
            $"The clip \"{name}\" animates {all} bones and values, but {figure.name} does not have {missing.Count} of them: {names}",
            this
        );
    }

    void Check(string[] bones, int values)
    {
        Edition++;
        if (bones.Length == 0 ? values != 0 : values == 0 || values % bones.Length != 0)
            throw new ArgumentException($"{values} values for {bones.Length} bones");
    }

    static Vector128<float>[] UnpackTurns(byte[] stored)
    {
        var numbers = MemoryMarshal.Cast<byte, short>(stored);
        var unpacked = new Vector128<float>[numbers.Length / 4];
        for (int i = 0; i < unpacked.Length; i++)
        {
            var part = numbers.Slice(i * 4, 4);
            var turn = Vector128.Create((float)part[0], part[1], part[2], part[3]);
            float length = MathF.Sqrt(Vector128.Dot(turn, turn));
            unpacked[i] = length > 0f ? turn / length : Vector128.Create(0f, 0f, 0f, 1f);
        }
        return unpacked;
    }

    static Vector128<float>[] Widen(byte[] stored)
    {
        var numbers = MemoryMarshal.Cast<byte, Vector3>(stored);
        var widened = new Vector128<float>[numbers.Length];
        for (int i = 0; i < widened.Length; i++)
            widened[i] = Vector128.Create(numbers[i].x, numbers[i].y, numbers[i].z, 0f);
        return widened;
    }
}
