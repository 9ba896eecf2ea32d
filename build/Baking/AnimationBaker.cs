using System.Runtime.InteropServices;
using System.Text;
using Engine;
using Engine.Animation;
using VoskPallad;

namespace Baking;

/// <summary>
/// Bakes animations for the crowd renderer. The client loads the result from "AnimationTexture/NAME.bytes". Characters with the
/// same bones in the same order can share this file.
/// </summary>
public static class AnimationBaker
{
    /// <summary>The maximum height of the texture in texels. Further frames are stored in additional columns.</summary>
    const int MaxRows = 1024;

    /// <param name="character">
    /// The character with the bones and skinned meshes. Its pose changes during baking and is reset afterwards.
    /// </param>
    /// <param name="framesPerSecond">The number of baked poses per second. Crowds interpolate between them.</param>
    /// <param name="extraBones">
    /// The names of objects of the character that are baked in addition to the skinned bones, so that other objects can be
    /// attached to them.
    /// </param>
    public static byte[] Bake(
        SceneObject character,
        IReadOnlyList<AnimationClip> clips,
        int framesPerSecond = 30,
        params string[] extraBones
    )
    {
        var bindPoses = new List<Matrix4x4>();
        Transform[] bones = RuntimeHelper.MergeBone(
            character.GetComponentsInChildren<SkinnedMeshRenderer>(includeInactive: true),
            bindPoses
        );
        Transform[] extraTransforms = Array.ConvertAll(extraBones, name => FindBone(character, name));
        Matrix4x4[] extraPoses = Array.ConvertAll(extraTransforms, bone => GetLocalToCharacter(character, bone).inverse);
        bones = [.. bones, .. extraTransforms];
        bindPoses.AddRange(extraPoses);

        var frames = new List<Half[]>();
        var output = new MemoryStream();
        using var writer = new BinaryWriter(output, Encoding.UTF8);
        writer.Write(clips.Count);
        foreach (AnimationClip clip in clips)
        {
            int first = frames.Count;
            AddFrames(character, clip, framesPerSecond, bones, bindPoses, frames);
            WriteAnimation(writer, clip, first, frames.Count - first, framesPerSecond);
        }
        writer.Write(extraBones.Length > 0);
        if (extraBones.Length > 0)
        {
            writer.Write(extraBones.Length);
            foreach (string name in extraBones)
                writer.Write(name);
            writer.Write(MemoryMarshal.AsBytes<Matrix4x4>(extraPoses));
        }
        WriteTexture(writer, frames, bones.Length * 3);
        return output.ToArray();
    }

    static void WriteAnimation(BinaryWriter writer, AnimationClip clip, int first, int frames, int framesPerSecond)
    {
        const int Loop = 2,
            ClampForever = 8;
        writer.Write(clip.name);
        writer.Write(first);
        writer.Write(0); // the index of the only texture
        writer.Write(frames);
        writer.Write(framesPerSecond);
        writer.Write(false); // no root motion: clips animate characters in place
        writer.Write(clip.isLooping ? Loop : ClampForever);
        writer.Write(clip.events.Length);
        foreach (Engine.AnimationEvent animationEvent in clip.events)
        {
            writer.Write(animationEvent.functionName);
            writer.Write(animationEvent.floatParameter);
            writer.Write(0);
            writer.Write(animationEvent.stringParameter ?? "");
            writer.Write(animationEvent.time);
            writer.Write("");
        }
    }

    /// <summary>Adds the poses of a clip. The last pose of a looping clip equals the first.</summary>
    static void AddFrames(
        SceneObject character,
        AnimationClip clip,
        int framesPerSecond,
        Transform[] bones,
        List<Matrix4x4> bindPoses,
        List<Half[]> frames
    )
    {
        var rig = new Rig(character.transform);
        var pose = new Pose(rig);
        int frameCount = Math.Max(1, (int)MathF.Round(clip.length * framesPerSecond));
        for (int i = 0; i <= frameCount; i++)
        {
            pose.Clear();
            pose.Add(clip, (double)i / frameCount, 1f);
            rig.Apply(pose);
            var texels = new Half[bones.Length * 12];
            for (int bone = 0; bone < bones.Length; bone++)
            {
                Matrix4x4 matrix = GetLocalToCharacter(character, bones[bone]) * bindPoses[bone];
                for (int k = 0; k < 12; k++)
                    texels[bone * 12 + k] = (Half)matrix[k / 4, k % 4];
            }
            frames.Add(texels);
        }
        pose.Clear();
        rig.Apply(pose);
    }

    static void WriteTexture(BinaryWriter writer, List<Half[]> frames, int blockWidth)
    {
        int columns = (frames.Count + MaxRows - 1) / MaxRows;
        int rows = columns == 0 ? 0 : (frames.Count + columns - 1) / columns;
        writer.Write(columns == 0 ? 0 : 1);
        writer.Write(blockWidth);
        writer.Write(1);
        if (columns == 0)
            return;
        writer.Write(blockWidth * columns);
        writer.Write(rows);
        writer.Write(blockWidth * columns * rows * 4 * 2);
        for (int i = 0; i < columns * rows; i++)
            writer.Write(MemoryMarshal.AsBytes<Half>(i < frames.Count ? frames[i] : new Half[blockWidth * 4]));
    }

    static Matrix4x4 GetLocalToCharacter(SceneObject character, Transform bone) =>
        character.transform.worldToLocalMatrix * bone.localToWorldMatrix;

    static Transform FindBone(SceneObject character, string name) =>
        Array.Find(character.GetComponentsInChildren<Transform>(includeInactive: true), bone => bone.name == name)
        ?? throw new ArgumentException($"{character.name} has no bone \"{name}\"");
}
