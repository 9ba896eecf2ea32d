using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;
using Engine.Animation;

namespace Engine;

// The poses of the bones. Rotations, positions and scales have separate lists of bones, because most bones only rotate.
public sealed partial class AnimationClip
{
    [Stored("turnedBones")]
    string[] rotatedBones = [];

    /// <summary>
    /// The rotations of the bones in <see cref="rotatedBones"/>, pose by pose. Each rotation consists of four 16-bit numbers,
    /// in which 32767 stands for 1.
    /// </summary>
    [Stored("rotations")]
    byte[] storedRotations = [];

    [Stored("movedBones")]
    string[] movedBones = [];

    /// <summary>
    /// The positions of the bones in <see cref="movedBones"/>, pose by pose. Each position consists of three floats.
    /// </summary>
    [Stored("positions")]
    byte[] storedPositions = [];

    [Stored("scaledBones")]
    string[] scaledBones = [];

    [Stored("scales")]
    byte[] storedScales = [];

    [Stored("values")]
    List<AnimatedValue> values = [];

    BoneTracks? rotationTracks;
    BoneTracks? positionTracks;
    BoneTracks? scaleTracks;
    HashSet<string>? reportedNames;

    internal BoneTracks Rotations =>
        rotationTracks ??= new(rotatedBones, UnpackRotations(storedRotations), areRotations: true, this);
    internal BoneTracks Positions =>
        positionTracks ??= new(movedBones, UnpackVectors(storedPositions), areRotations: false, this);
    internal BoneTracks Scales => scaleTracks ??= new(scaledBones, UnpackVectors(storedScales), areRotations: false, this);
    internal List<AnimatedValue> Values => values;

    /// <summary>Gets a number that increases each time poses of bones or animated values are set.</summary>
    internal int Version { get; private set; }

    /// <summary>
    /// Sets the bones to rotate and their poses. The bones are given by their paths below the animator. Each pose contains the
    /// local rotation of every given bone. The poses are evenly distributed over the length of the clip; the last one is at its
    /// end.
    /// </summary>
    [NoVAzaviz]
    public void SetRotations(string[] bones, ReadOnlySpan<Quaternion> poses)
    {
        CheckPoses(bones, poses.Length);
        var packed = new short[poses.Length * 4];
        var components = MemoryMarshal.Cast<Quaternion, float>(poses);
        for (int i = 0; i < packed.Length; i++)
            packed[i] = (short)MathF.Round(Math.Clamp(components[i], -1f, 1f) * short.MaxValue);
        (rotatedBones, storedRotations, rotationTracks) = (bones, MemoryMarshal.AsBytes(packed.AsSpan()).ToArray(), null);
    }

    /// <summary>Sets the bones to move and their poses. Each pose contains the local position of every given bone.</summary>
    [NoVAzaviz]
    public void SetPositions(string[] bones, ReadOnlySpan<Vector3> poses)
    {
        CheckPoses(bones, poses.Length);
        (movedBones, storedPositions, positionTracks) = (bones, MemoryMarshal.AsBytes(poses).ToArray(), null);
    }

    [NoVAzaviz]
    public void SetScales(string[] bones, ReadOnlySpan<Vector3> poses)
    {
        CheckPoses(bones, poses.Length);
        (scaledBones, storedScales, scaleTracks) = (bones, MemoryMarshal.AsBytes(poses).ToArray(), null);
    }

    /// <summary>
    /// Logs a single warning that names the bones and values that a character does not have. Names that were already reported
    /// for this clip are left out.
    /// </summary>
    internal void ReportMissing(List<string> missing, int totalCount, Transform character)
    {
        missing.RemoveAll(name => !(reportedNames ??= []).Add(name));
        if (missing.Count == 0)
            return;
        string names = missing.Count <= 5 ? string.Join(", ", missing) : $"{string.Join(", ", missing.Take(5))} and others";
        Debug.LogWarning(
            $"The clip \"{name}\" animates {totalCount} bones and values, but {character.name} does not have {missing.Count} of them: {names}",
            this
        );
    }

    void CheckPoses(string[] bones, int valueCount)
    {
        Version++;
        if (bones.Length == 0 ? valueCount != 0 : valueCount == 0 || valueCount % bones.Length != 0)
            throw new ArgumentException($"{valueCount} values for {bones.Length} bones");
    }

    static Vector128<float>[] UnpackRotations(byte[] packed)
    {
        var components = MemoryMarshal.Cast<byte, short>(packed);
        var unpacked = new Vector128<float>[components.Length / 4];
        for (int i = 0; i < unpacked.Length; i++)
        {
            var quaternion = components.Slice(i * 4, 4);
            var rotation = Vector128.Create((float)quaternion[0], quaternion[1], quaternion[2], quaternion[3]);
            float length = MathF.Sqrt(Vector128.Dot(rotation, rotation));
            unpacked[i] = length > 0f ? rotation / length : Vector128.Create(0f, 0f, 0f, 1f);
        }
        return unpacked;
    }

    static Vector128<float>[] UnpackVectors(byte[] packed)
    {
        var vectors = MemoryMarshal.Cast<byte, Vector3>(packed);
        var unpacked = new Vector128<float>[vectors.Length];
        for (int i = 0; i < unpacked.Length; i++)
            unpacked[i] = Vector128.Create(vectors[i].x, vectors[i].y, vectors[i].z, 0f);
        return unpacked;
    }
}
