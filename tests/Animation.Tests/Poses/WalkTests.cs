/*
 * Checks that the Animator places a random hierarchy of 30 bones where plain matrix arithmetic
 * puts it, through two looping clips and a cross-fade between them. Walk keeps a clip together
 * with the arrays it was made from, so At can interpolate the same poses without asking the clip.
 * The test advances the animator in steps of 1/60 s, repeats the blend with System.Numerics types
 * and compares the world positions after each step.
 */
using Engine;
using Engine.Animation;
using EngineTests;
using Matrix = System.Numerics.Matrix4x4;
using NumericsQuaternion = System.Numerics.Quaternion;
using NumericsVector3 = System.Numerics.Vector3;
using Random = System.Random;

namespace AnimationTests.Poses;

public class WalkTests : EngineTest
{
    const int BoneCount = 30;
    /// <summary>
    /// Both ends of a clip have a pose, so 21 poses span 20 equal intervals.
    /// </summary>
    const int Poses = 21;

    /// <summary>A clip and the values from which it was created.</summary>
    sealed class Walk
    {
        public readonly AnimationClip Clip = new() { isLooping = true };
        /// <summary>
        /// Pose after pose, with all bones of one pose side by side: bone b of pose p is at p *
        /// BoneCount + b. Places has the same order.
        /// </summary>
        public readonly Quaternion[] Turns;
        public readonly Vector3[] Places;

        public Walk(float length, string[] bones, Random random)
        {
            float Next() => random.NextSingle() * 2f - 1f;
            Clip.length = length;
            // With w = 4 and the other components between -1 and 1, the dot product of two turns
            // stays positive, so interpolation never has to flip a sign.
            Turns =
            [
                .. Enumerable.Range(0, BoneCount * Poses).Select(_ => new Quaternion(Next(), Next(), Next(), 4f).normalized),
            ];
            Places = [.. Enumerable.Range(0, BoneCount * Poses).Select(_ => new Vector3(Next(), Next(), Next()))];
            Clip.SetRotations(bones, Turns);
            Clip.SetPositions(bones, Places);
        }

        /// <summary>Returns the position and rotation of a bone, the given number of seconds after the start.</summary>
        public (NumericsVector3, NumericsQuaternion) At(int bone, double seconds)
        {
            // The remainder wraps the time of the looping clip. For a length of 1.3 s, 1.95 s is
            // 1.5 rounds, which gives pose 10. The result stays below 20, so the following pose
            // read below exists. Negative seconds would give a negative index.
            double pose = seconds / Clip.length % 1.0 * (Poses - 1);
            int first = (int)pose * BoneCount + bone;
            var (a, b) = (Places[first], Places[first + BoneCount]);
            var (c, d) = (Turns[first], Turns[first + BoneCount]);
            float t = (float)(pose % 1.0);
            return (
                NumericsVector3.Lerp(new(a.x, a.y, a.z), new(b.x, b.y, b.z), t),
                NumericsQuaternion.Lerp(new(c.x, c.y, c.z, c.w), new(d.x, d.y, d.z, d.w), t)
            );
        }
    }

    /// <summary>Plays two seconds with a cross-fade and compares each bone with independently computed matrices.</summary>
    [Fact]
    public void EveryBoneIsWhereArithmeticPutsIt()
    {
        var random = new Random(5);
        Transform figure = new SceneObject("Figure").transform;
        var bones = new Transform[BoneCount];
        string[] paths = new string[BoneCount];
        int[] parents = new int[BoneCount];
        for (int i = 0; i < BoneCount; i++)
        {
            // A parent is -1, which means the figure itself, or one of the few bones before this
            // one: -1 for bone 0, and 5 to 9 for bone 10. Parents therefore exist before their
            // children, here and in the matrix loop below.
            parents[i] = random.Next(Math.Max(0, i - 4), i + 1) - 1;
            bones[i] = new SceneObject($"b{i}").transform;
            bones[i].SetParent(parents[i] < 0 ? figure : bones[parents[i]], false);
            paths[i] = parents[i] < 0 ? bones[i].name : $"{paths[parents[i]]}/{bones[i].name}";
        }
        Walk slow = new(1.3f, paths, random);
        Walk fast = new(0.7f, paths, random);
        Animator animator = figure.sceneObject.AddComponent<Animator>();
        animator.controller = Figures.Controller(
            new State { name = "Slow", motion = slow.Clip },
            new State
            {
                name = "Fast",
                motion = fast.Clip,
                speed = 1.5f,
            }
        );

        const double Change = 0.6;
        const double Fade = 0.8;
        double now = 0;
        for (int frame = 0; frame < 120; frame++)
        {
            // 36 steps of 1/60 s have passed here, which is the 0.6 s of Change.
            if (frame == 36)
                animator.CrossFadeInFixedTime("Fast", (float)Fade);
            animator.Evaluate(1f / 60f);
            now += 1f / 60f;
            float share = (float)Math.Clamp((now - Change) / Fade, 0, 1);
            var worlds = new Matrix[BoneCount];
            for (int i = 0; i < BoneCount; i++)
            {
                var (place, turn) = slow.At(i, now);
                // Before the change, the time in the fast clip would be negative, which At can't
                // handle.
                if (share > 0f)
                {
                    // The fast state plays at speed 1.5. At 1.0 s, share is 0.5 and the fast clip
                    // is at 0.6 s.
                    var (nextPlace, nextTurn) = fast.At(i, (now - Change) * 1.5);
                    place = NumericsVector3.Lerp(place, nextPlace, share);
                    turn = NumericsQuaternion.Lerp(turn, nextTurn, share);
                }
                // System.Numerics multiplies row vectors, so the rotation comes before the
                // translation and the local matrix before that of the parent.
                worlds[i] = Matrix.CreateFromQuaternion(turn) * Matrix.CreateTranslation(place);
                if (parents[i] >= 0)
                    worlds[i] *= worlds[parents[i]];
                Vector3 actual = bones[i].position;
                NumericsVector3 expected = worlds[i].Translation;
                float off = (new Vector3(expected.X, expected.Y, expected.Z) - actual).magnitude;
                Assert.True(off < 0.002f, $"bone {i} is off by {off} at {now:0.00} s");
            }
        }
    }
}
