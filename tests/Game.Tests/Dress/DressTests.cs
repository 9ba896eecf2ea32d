/*
 * Tests dressing a figure: `CombineMesh` moves a part from its model to the hero, and `RemoveMesh`
 * takes it off again by the name it was given. The hero starts with a two-bone skeleton and a
 * body. `Coat` makes models whose bones are partly shared with the hero by name, partly new or
 * entirely unknown, and these three cases decide whether bones are reused, built or refused.
 */
using Engine;

namespace GameTests.Dress;

public class DressTests : DressTest
{
    readonly VoskEngine.CharacterMeshHelper dress;

    public DressTests()
    {
        AddPart(hero, "Body", AddBones(hero.transform, "Hips", "Spine"));
        dress = hero.AddComponent<VoskEngine.CharacterMeshHelper>();
    }

    /// <summary>
    /// `at` moves on to the bone just made, so the names form a chain from parent to child. The
    /// array keeps this order, and `AddPart` uses its first element as the root bone.
    /// </summary>
    static Transform[] AddBones(Transform at, params string[] names)
    {
        var bones = new List<Transform>();
        foreach (string name in names)
        {
            Transform bone = new SceneObject(name).transform;
            bone.SetParent(at, worldPositionStays: false);
            bone.localPosition = Vector3.up;
            bones.Add(at = bone);
        }
        return [.. bones];
    }

    /// <summary>Adds a skinned mesh with one vertex at each bone.</summary>
    static SkinnedMeshRenderer AddPart(SceneObject figure, string name, Transform[] bones)
    {
        SkinnedMeshRenderer part = new SceneObject(name).AddComponent<SkinnedMeshRenderer>();
        part.transform.SetParent(figure.transform, worldPositionStays: false);
        part.bones = bones;
        part.rootBone = bones[0];
        // One vertex per bone, fully weighted to it and placed at it. With bind poses taken at the
        // same moment, the mesh is at rest until a bone moves, and any later shift of a vertex is
        // the shift of its bone.
        part.sharedMesh = new()
        {
            vertices = [.. bones.Select(bone => bone.position)],
            boneWeights = [.. bones.Select((_, i) => new BoneWeight { boneIndex0 = i, weight0 = 1f })],
            bindposes = [.. bones.Select(bone => bone.worldToLocalMatrix)],
        };
        return part;
    }

    static SceneObject Coat(params string[] bones)
    {
        var coat = new SceneObject("Coat(Clone)");
        AddPart(coat, "Coat", AddBones(coat.transform, bones));
        return coat;
    }

    [Fact]
    public void WhatIsPutOnFollowsTheFigure()
    {
        hero.layer = 6;
        // Mirrors the hero, so that the comparison of `lossyScale` also covers a negative scale.
        // It is reset before the bones are moved and the mesh is baked.
        hero.transform.localScale = new(-1f, 1f, 1f);
        SceneObject coat = Coat("Hips", "Spine", "Tail", "Tip");
        coat.GetComponentInChildren<SkinnedMeshRenderer>()!.bones[3]!.localScale = Vector3.one * 2f;
        // The clothes are hidden until they are attached.
        coat.SetActive(false);
        dress.CombineMesh(coat, "coat");
        // Destroys the model at once. If the worn part still used its mesh object or bones, the
        // checks below would fail.
        Engine.Object.DestroyImmediate(coat);

        SkinnedMeshRenderer worn = hero.transform.Find("Coat")!.GetComponent<SkinnedMeshRenderer>()!;
        Assert.Equal(6, worn.sceneObject.layer);
        Assert.Equal(hero.transform.lossyScale, worn.transform.lossyScale);
        hero.transform.localScale = Vector3.one;
        // The root bone must be the hero's Hips and not the bone of the same name in the model.
        Assert.Equal(hero.transform.Find("Hips"), worn.rootBone);
        Transform tip = hero.transform.Find("Hips/Spine/Tail/Tip")!;
        Assert.Equal((Vector3.up, Vector3.one * 2f), (tip.localPosition, tip.localScale));
        // Moving the topmost bone carries the whole chain, so the four vertices go from x = 0 to
        // 5, including those on the newly built Tail and Tip.
        hero.transform.Find("Hips")!.position += Vector3.right * 5f;
        var baked = new Mesh();
        worn.BakeMesh(baked);
        Assert.All(baked.vertices, vertex => Assert.Equal(5f, vertex.x, 1e-4f));

        // The character already wears clothes with this name, so the second model is not used.
        SceneObject second = Coat("Hips");
        dress.CombineMesh(second, "coat");
        // The renderer is still in the second model, so nothing was taken from it.
        Assert.NotNull(second.GetComponentInChildren<SkinnedMeshRenderer>());
    }

    /// <summary>The rider has bones with the same names, which come before some bones of the horse in the hierarchy.</summary>
    [Fact]
    public void WhoCarriesSomebodyIsDressedHimself()
    {
        var rider = new SceneObject("Rider");
        rider.AddComponent<Animator>();
        AddPart(rider, "Shirt", AddBones(rider.transform, "Hips", "Leg"));
        rider.transform.SetParent(hero.transform.Find("Hips/Spine"));
        // This Leg comes after Spine, and thus after the rider, in the hierarchy. Taking the first
        // bone named Leg would tie the coat to the rider.
        Transform leg = AddBones(hero.transform.Find("Hips")!, "Leg")[0];
        dress.CombineMesh(Coat("Hips", "Leg"), "coat");
        SkinnedMeshRenderer worn = hero.transform.Find("Coat")!.GetComponent<SkinnedMeshRenderer>()!;
        Assert.Equal([hero.transform.Find("Hips"), leg], worn.bones);
    }

    [Fact]
    public void ItsNewBonesAreMovedByTheClipsOfTheFigure()
    {
        var wag = new AnimationClip { length = 1f };
        wag.SetPositions(["Hips/Spine/Tail"], [Vector3.right]);
        hero.AddComponent<Animator>().controller = new AnimatorController
        {
            layers = [new() { machine = new() { states = [new() { name = "Wag", motion = wag }] } }],
        };
        Frame.Run(0.1);
        // The missing Tail is reported once the clip first plays. Taking the problem here also
        // shows that the bone really was absent before dressing.
        Assert.Contains("does not have 1 of them", TakeProblem());
        dress.CombineMesh(Coat("Hips", "Spine", "Tail"), "coat");
        Frame.Run(0.1);
        // Without the clip Tail would stay at its built position of (0, 1, 0).
        Assert.Equal(Vector3.right, hero.transform.Find("Hips/Spine/Tail")!.localPosition);
    }

    [Fact]
    public void ATemplateIsRefused()
    {
        SceneObject template = Resources.Load<SceneObject>("Assets/Package/people/clothes/BlueCoat.json")!;
        // A loaded template is shared by whoever loads it, so it must be instantiated before its
        // parts are moved to a figure.
        Assert.Throws<ArgumentException>(() => dress.CombineMesh(template, "coat"));
        Assert.Empty(dress.combinedMeshs);
    }

    [Fact]
    public void WhatIsTakenOffIsGone()
    {
        for (int i = 0; i < 3; i++)
        {
            SceneObject coat = Coat("Hips", "Spine");
            dress.CombineMesh(coat, "coat");
            Engine.Object.Destroy(coat);
            // `Single` also checks that putting on the coat again leaves one renderer under the
            // name, not a leftover from the round before.
            SkinnedMeshRenderer worn = dress.combinedMeshs["coat"].Single();
            Assert.Equal(worn.transform, hero.transform.Find("Coat"));

            // Undressing a copy must not touch the figure it was made from: the hero's renderer
            // still exists afterwards.
            SceneObject copy = Engine.Object.Instantiate(hero);
            copy.GetComponent<VoskEngine.CharacterMeshHelper>()!.RemoveMesh("coat");
            Assert.Null(copy.transform.Find("Coat"));
            Assert.True(worn.Exists());

            dress.RemoveMesh("coat");
            Assert.False(worn.Exists());
            Assert.Null(hero.transform.Find("Coat"));
        }
        // The loop has already removed the coat, so this call finds nothing. It logs a problem and
        // does not throw.
        dress.RemoveMesh("coat");
        Assert.Equal("Could not find combined mesh: coat", TakeProblem());
    }

    /// <summary>
    /// No bone of the model matches the hero, so there is no parent under which Wheel could be
    /// rebuilt. The refused part must not be left under the hero.
    /// </summary>
    [Fact]
    public void APartWhoseBonesBelongNowhereIsNotPutOn()
    {
        dress.CombineMesh(Coat("Wheel"), "cart");
        Assert.Equal("Could not find or rebuild bone: Coat(Clone)", TakeProblem());
        Assert.Null(hero.transform.Find("Coat"));
    }
}
