/*
 * Compares the bone positions that an animator produces with a second calculation based on
 * System.Numerics matrices. The test builds a random hierarchy and two looping clips from a fixed
 * seed, then plays them with a cross-fade. ReferenceClip keeps the source values of each clip, so
 * its Evaluate can compute the expected local pose without asking the animation code. The test
 * blends these poses, multiplies them down the hierarchy, and checks each bone after each frame.
 */
using Engine;
using Engine.Animation;
using EngineTests;
using Matrix = System.Numerics.Matrix4x4;
using NumericsQuaternion = System.Numerics.Quaternion;
using NumericsVector3 = System.Numerics.Vector3;
using Random = System.Random;

namespace AnimationTests.Poses;

public class BoneTransformTests : EngineTest
{
    const int BoneCount = 30;
    const int PoseCount = 21;

    /// <summary>A clip and the values from which it was created.</summary>
    sealed class ReferenceClip
    {
        public readonly AnimationClip Clip = new() { isLooping = true };
        public readonly Quaternion[] Rotations;
        public readonly Vector3[] Positions;

        public ReferenceClip(float length, string[] bones, Random random)
        {
            float Next() => random.NextSingle() * 2f - 1f;
            Clip.length = length;
            // The components x, y and z stay within 1 while w is 4, so the dot product of any two
            // of these rotations is positive. Interpolation therefore takes the shorter direction
            // without changing signs.
            Rotations =
            [
                .. Enumerable.Range(0, BoneCount * PoseCount).Select(_ => new Quaternion(Next(), Next(), Next(), 4f).normalized),
            ];
            Positions = [.. Enumerable.Range(0, BoneCount * PoseCount).Select(_ => new Vector3(Next(), Next(), Next()))];
            Clip.SetRotations(bones, Rotations);
            Clip.SetPositions(bones, Positions);
        }

        /// <summary>Returns the position and rotation of a bone, the given number of seconds after the start.</summary>
        public (NumericsVector3, NumericsQuaternion) Evaluate(int bone, double seconds)
        {
            // The remainder wraps the time into one loop, and 21 poses have 20 intervals between
            // them. Halfway through the clip the pose is 10, so bone 3 blends elements 303 and
            // 333. The result stays below 20, so a following pose exists.
            double pose = seconds / Clip.length % 1.0 * (PoseCount - 1);
            int first = (int)pose * BoneCount + bone;
            var (a, b) = (Positions[first], Positions[first + BoneCount]);
            var (c, d) = (Rotations[first], Rotations[first + BoneCount]);
            float t = (float)(pose % 1.0);
            return (
                NumericsVector3.Lerp(new(a.x, a.y, a.z), new(b.x, b.y, b.z), t),
                NumericsQuaternion.Lerp(new(c.x, c.y, c.z, c.w), new(d.x, d.y, d.z, d.w), t)
            );
        }
    }

    /// <summary>Plays two seconds with a cross-fade and compares each bone with independently computed matrices.</summary>
    [Fact]
    public void BonePositionsMatchReferenceCalculation()
    {
        // The fixed seed repeats the same data in each run. The hierarchy and both clips draw from
        // this one generator in turn, so an added call changes all the values after it.
        var random = new Random(5);
        Transform character = new SceneObject("Figure").transform;
        var bones = new Transform[BoneCount];
        string[] paths = new string[BoneCount];
        int[] parents = new int[BoneCount];
        for (int i = 0; i < BoneCount; i++)
        {
            // The result lies between -1, which means the character itself, and i - 1. Bone 10,
            // for example, gets a parent from 5 to 9. A parent thus comes before its children, on
            // which the paths here and the matrices below rely.
            parents[i] = random.Next(Math.Max(0, i - 4), i + 1) - 1;
            bones[i] = new SceneObject($"b{i}").transform;
            bones[i].SetParent(parents[i] < 0 ? character : bones[parents[i]], false);
            paths[i] = parents[i] < 0 ? bones[i].name : $"{paths[parents[i]]}/{bones[i].name}";
        }
        ReferenceClip slow = new(1.3f, paths, random);
        ReferenceClip fast = new(0.7f, paths, random);
        Animator animator = character.sceneObject.AddComponent<Animator>();
        animator.controller = TestCharacters.CreateController(
            new State { name = "Slow", motion = slow.Clip },
            new State
            {
                name = "Fast",
                motion = fast.Clip,
                speed = 1.5f,
            }
        );

        const double FadeStart = 0.6;
        const double FadeDuration = 0.8;
        double time = 0;
        for (int frame = 0; frame < 120; frame++)
        {
            // After 36 frames of 1/60 s the time is 0.6, which must match FadeStart. Changing one
            // requires changing the other.
            if (frame == 36)
                animator.CrossFadeInFixedTime("Fast", (float)FadeDuration);
            animator.Evaluate(1f / 60f);
            time += 1f / 60f;
            // The weight is 0 before the fade and 1 from 1.4 s on. The 120 frames last 2 s, so
            // both clips also pass their loop points.
            float fadeWeight = (float)Math.Clamp((time - FadeStart) / FadeDuration, 0, 1);
            var worldMatrices = new Matrix[BoneCount];
            for (int i = 0; i < BoneCount; i++)
            {
                var (position, rotation) = slow.Evaluate(i, time);
                if (fadeWeight > 0f)
                {
                    // The second clip starts from its beginning when the fade starts and runs at
                    // the speed of its state.
                    var (nextPosition, nextRotation) = fast.Evaluate(i, (time - FadeStart) * 1.5);
                    position = NumericsVector3.Lerp(position, nextPosition, fadeWeight);
                    rotation = NumericsQuaternion.Lerp(rotation, nextRotation, fadeWeight);
                }
                // System.Numerics multiplies row vectors from the left, so the rotation comes
                // before the translation and the local matrix before that of the parent.
                worldMatrices[i] = Matrix.CreateFromQuaternion(rotation) * Matrix.CreateTranslation(position);
                if (parents[i] >= 0)
                    worldMatrices[i] *= worldMatrices[parents[i]];
                Vector3 actual = bones[i].position;
                NumericsVector3 expected = worldMatrices[i].Translation;
                float error = (new Vector3(expected.X, expected.Y, expected.Z) - actual).magnitude;
                Assert.True(error < 0.002f, $"bone {i} is off by {error} at {time:0.00} s");
            }
        }
    }
}
