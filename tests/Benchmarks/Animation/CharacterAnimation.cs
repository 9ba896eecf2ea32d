/*
 * Builds 100 characters that share one controller, keeps them in a cross-fade between two clips,
 * and times two kinds of frames. The first evaluates the animators and reads all matrices; the
 * second only moves the characters and reads the matrices, which shows the share of the hierarchy.
 * CreateCharacter and CreateClip have to agree on the bone tree, because the clips address bones
 * by path.
 */
using Engine;

namespace Benchmarks.Animation;

/// <summary>
/// Measures the animation of 100 characters with 60 bones during a cross-fade. Both clips change the position, rotation and
/// scale of each bone. The bones' matrices are read, too, as skinning does.
/// </summary>
sealed class CharacterAnimation : Benchmark
{
    const int Characters = 100;
    const int Bones = 60;

    public override void Run()
    {
        MainThread.Claim();
        AnimatorController controller = new()
        {
            layers =
            [
                new()
                {
                    machine = new()
                    {
                        states = [new() { name = "A", motion = CreateClip(1) }, new() { name = "B", motion = CreateClip(2) }],
                    },
                },
            ],
        };
        Animator[] characters = [.. Enumerable.Range(0, Characters).Select(_ => CreateCharacter(controller))];
        Transform[] bones = [.. characters.SelectMany(character => character.sceneObject.GetComponentsInChildren<Transform>())];
        // Each character first plays for a moment and then starts a fade of 1e9 seconds, which
        // never ends during the measurement. Otherwise, later frames would evaluate only one clip
        // and be cheaper.
        foreach (Animator character in characters)
        {
            character.Evaluate(0.1f);
            character.CrossFadeInFixedTime("B", 1e9f);
        }
        var (animationTime, allocatedBytes) = Measure(
            () =>
            {
                foreach (Animator character in characters)
                    character.Evaluate(0.016f);
                ReadMatrices(bones);
            },
            20
        );
        Report(
            $"animation time of {Characters} characters with {Bones} bones and two blended clips",
            animationTime / 1e6,
            "ms",
            1
        );
        Report("    managed memory", allocatedBytes, "bytes per frame", 0);
        var (matrixTime, _) = Measure(
            () =>
            {
                // Moving the root changes the world matrix of each bone below it, so the reads
                // cannot return the previous results.
                foreach (Animator character in characters)
                    character.transform.position += Vector3.up;
                ReadMatrices(bones);
            },
            20
        );
        Report("    time for the bones' matrices", matrixTime / 1e6, "ms");
    }

    static void ReadMatrices(Transform[] bones)
    {
        // The value is discarded because only the work of getting it is measured.
        foreach (Transform bone in bones)
            _ = bone.World;
    }

    static Animator CreateCharacter(AnimatorController controller)
    {
        var character = new SceneObject("Figure");
        var boneTransforms = new List<Transform> { character.transform };
        // The bones form a binary tree: b1 hangs from the root, b2 and b3 from b1, b4 and b5 from
        // b2. The parent i / 2 is always in the list already.
        for (int i = 1; i <= Bones; i++)
        {
            Transform bone = new SceneObject($"b{i}").transform;
            bone.SetParent(boneTransforms[i / 2], false);
            boneTransforms.Add(bone);
        }
        Animator animator = character.AddComponent<Animator>();
        animator.controller = controller;
        return animator;
    }

    static AnimationClip CreateClip(int seed)
    {
        var random = new System.Random(seed);
        string[] paths = new string[Bones];
        // The path repeats the tree of CreateCharacter: for i = 5, the parent's path at index 1 is
        // "b1/b2", which gives "b1/b2/b5". b1 is a special case, as its parent index would be -1.
        for (int i = 1; i <= Bones; i++)
            paths[i - 1] = i == 1 ? "b1" : $"{paths[i / 2 - 1]}/b{i}";
        var clip = new AnimationClip { isLooping = true };
        // Each bone gets 31 values, 1860 in total. The seed makes the clips differ from each other
        // but not between runs.
        clip.SetRotations(
            paths,
            [.. Enumerable.Range(0, Bones * 31).Select(_ => Quaternion.Euler(random.Next(90), random.Next(90), 0f))]
        );
        clip.SetPositions(paths, [.. Enumerable.Range(0, Bones * 31).Select(_ => Vector3.up * random.NextSingle())]);
        clip.SetScales(paths, [.. Enumerable.Range(0, Bones * 31).Select(_ => Vector3.one)]);
        return clip;
    }
}
