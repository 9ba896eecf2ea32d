/*
 * Times the evaluation of many animators that are held in the middle of a cross-fade. Make builds
 * a tree of bones for each figure, and Clip creates keys for the same tree, so the paths in one
 * must match the parents in the other. Run starts the fades, times evaluation together with the
 * matrix reads in Touch, and then times the matrices alone by moving the figures without animating
 * them.
 */
using Engine;

namespace Benchmarks.Animation;

/// <summary>
/// Measures the animation of 100 characters with 60 bones during a cross-fade. Both clips change the position, rotation and
/// scale of each bone. The bones' matrices are read, too, as skinning does.
/// </summary>
sealed class PosedFigures : Benchmark
{
    const int Figures = 100;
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
                    // The different seeds give the two clips different keys, so the blend has to
                    // mix unequal poses.
                    machine = new() { states = [new() { name = "A", motion = Clip(1) }, new() { name = "B", motion = Clip(2) }] },
                },
            ],
        };
        Animator[] figures = [.. Enumerable.Range(0, Figures).Select(_ => Make(controller))];
        Transform[] bones = [.. figures.SelectMany(figure => figure.sceneObject.GetComponentsInChildren<Transform>())];
        foreach (Animator figure in figures)
        {
            // Each animator is evaluated once before it fades to B. With a fade of 1e9 seconds and
            // steps of 0.016, the blend does not finish while it is measured.
            figure.Evaluate(0.1f);
            figure.CrossFadeInFixedTime("B", 1e9f);
        }
        var (posing, garbage) = Measure(
            () =>
            {
                foreach (Animator figure in figures)
                    figure.Evaluate(0.016f);
                Touch(bones);
            },
            20
        );
        Report($"animation time of {Figures} characters with {Bones} bones and two blended clips", posing / 1e6, "ms", 1);
        Report("    managed memory", garbage, "bytes per frame", 0);
        var (reading, _) = Measure(
            () =>
            {
                // Moving a figure changes the world matrices of the bones below it, so the reads
                // in Touch need new results although no animator runs.
                foreach (Animator figure in figures)
                    figure.transform.position += Vector3.up;
                Touch(bones);
            },
            20
        );
        Report("    time for the bones' matrices", reading / 1e6, "ms");
    }

    static void Touch(Transform[] bones)
    {
        // The value is discarded; reading it brings the cost of obtaining the matrix into the
        // measured time.
        foreach (Transform bone in bones)
            _ = bone.World;
    }

    static Animator Make(AnimatorController controller)
    {
        var figure = new SceneObject("Figure");
        var made = new List<Transform> { figure.transform };
        // The bones form a binary tree in which bone i hangs below bone i / 2, with the figure
        // itself at index 0. Bones 2 and 3 are children of bone 1, and bone 60 is a child of bone
        // 30.
        for (int i = 1; i <= Bones; i++)
        {
            Transform bone = new SceneObject($"b{i}").transform;
            bone.SetParent(made[i / 2], false);
            made.Add(bone);
        }
        Animator animator = figure.AddComponent<Animator>();
        animator.controller = controller;
        return animator;
    }

    static AnimationClip Clip(int seed)
    {
        var random = new System.Random(seed);
        string[] paths = new string[Bones];
        // This follows the parent rule in Make, with bone i stored at index i - 1. Bone 5 extends
        // the path of bone 2 and becomes b1/b2/b5.
        for (int i = 1; i <= Bones; i++)
            paths[i - 1] = i == 1 ? "b1" : $"{paths[i / 2 - 1]}/b{i}";
        var clip = new AnimationClip { isLooping = true };
        // Each path gets 31 keys, 1,860 in total. The seeded generator yields the same keys in
        // each run.
        clip.SetRotations(
            paths,
            [.. Enumerable.Range(0, Bones * 31).Select(_ => Quaternion.Euler(random.Next(90), random.Next(90), 0f))]
        );
        clip.SetPositions(paths, [.. Enumerable.Range(0, Bones * 31).Select(_ => Vector3.up * random.NextSingle())]);
        clip.SetScales(paths, [.. Enumerable.Range(0, Bones * 31).Select(_ => Vector3.one)]);
        return clip;
    }
}
