/*
 * Checks that clothes put on with `CombineMesh` are taken over by the wearer's skeleton and can be
 * removed with `RemoveMesh`. The constructor gives the hero the bones Hips and Spine, a body mesh
 * and the helper under test. `CreateCoat` builds a model with its own bones, which the helper
 * matches to the hero's bones by name. Problems that are logged rather than thrown are fetched
 * with `TakeProblem`.
 */
using Engine;

namespace GameTests.Dress;

public class ClothingTests : ClothingTest
{
    readonly VoskEngine.CharacterMeshHelper clothing;

    public ClothingTests()
    {
        AddPart(hero, "Body", AddBones(hero.transform, "Hips", "Spine"));
        clothing = hero.AddComponent<VoskEngine.CharacterMeshHelper>();
    }

    /// <summary>
    /// Builds a chain, not siblings: each bone becomes the parent of the next and sits 1 above it.
    /// "Hips", "Spine" under a root at the origin gives heights 1 and 2.
    /// </summary>
    static Transform[] AddBones(Transform parent, params string[] names)
    {
        var bones = new List<Transform>();
        foreach (string name in names)
        {
            Transform bone = new SceneObject(name).transform;
            bone.SetParent(parent, worldPositionStays: false);
            bone.localPosition = Vector3.up;
            bones.Add(parent = bone);
        }
        return [.. bones];
    }

    /// <summary>Adds a skinned mesh with one vertex at each bone.</summary>
    static SkinnedMeshRenderer AddPart(SceneObject owner, string name, Transform[] bones)
    {
        SkinnedMeshRenderer renderer = new SceneObject(name).AddComponent<SkinnedMeshRenderer>();
        renderer.transform.SetParent(owner.transform, worldPositionStays: false);
        renderer.bones = bones;
        renderer.rootBone = bones[0];
        // Vertex i hangs on bone i with full weight, and the bind poses record where the bones are
        // now. A bone that later moves by 5 therefore moves its vertex by 5, which makes baked
        // vertices easy to check.
        renderer.sharedMesh = new()
        {
            vertices = [.. bones.Select(bone => bone.position)],
            boneWeights = [.. bones.Select((_, i) => new BoneWeight { boneIndex0 = i, weight0 = 1f })],
            bindposes = [.. bones.Select(bone => bone.worldToLocalMatrix)],
        };
        return renderer;
    }

    /// <summary>
    /// The model is named like an instantiated copy, while its renderer is named "Coat". The tests
    /// look for the latter under the hero.
    /// </summary>
    static SceneObject CreateCoat(params string[] bones)
    {
        var coat = new SceneObject("Coat(Clone)");
        AddPart(coat, "Coat", AddBones(coat.transform, bones));
        return coat;
    }

    [Fact]
    public void AddedClothesFollowBonesOfCharacter()
    {
        hero.layer = 6;
        hero.transform.localScale = new(-1f, 1f, 1f);
        SceneObject coat = CreateCoat("Hips", "Spine", "Tail", "Tip");
        // Bone 3 is Tip, which the hero lacks. Its scale of 2 shows whether a bone that is built
        // anew keeps its local transform.
        coat.GetComponentInChildren<SkinnedMeshRenderer>()!.bones[3]!.localScale = Vector3.one * 2f;
        // The clothes are hidden until they are attached.
        coat.SetActive(false);
        clothing.CombineMesh(coat, "coat");
        // From here on the worn coat must not depend on anything that belonged to the model.
        Engine.Object.DestroyImmediate(coat);

        SkinnedMeshRenderer coatRenderer = hero.transform.Find("Coat")!.GetComponent<SkinnedMeshRenderer>()!;
        Assert.Equal(6, coatRenderer.sceneObject.layer);
        Assert.Equal(hero.transform.lossyScale, coatRenderer.transform.lossyScale);
        hero.transform.localScale = Vector3.one;
        Assert.Equal(hero.transform.Find("Hips"), coatRenderer.rootBone);
        // Hips and Spine are the hero's own, while Tail and Tip have been added beneath them.
        Transform tip = hero.transform.Find("Hips/Spine/Tail/Tip")!;
        Assert.Equal((Vector3.up, Vector3.one * 2f), (tip.localPosition, tip.localScale));
        hero.transform.Find("Hips")!.position += Vector3.right * 5f;
        var bakedMesh = new Mesh();
        coatRenderer.BakeMesh(bakedMesh);
        // The vertices of Tail and Tip must move as well, which shows that the added bones hang
        // below the hero's Hips.
        Assert.All(bakedMesh.vertices, vertex => Assert.Equal(5f, vertex.x, 1e-4f));

        // The character already wears clothes with this name, so the second model is not used.
        SceneObject secondCoat = CreateCoat("Hips");
        clothing.CombineMesh(secondCoat, "coat");
        Assert.NotNull(secondCoat.GetComponentInChildren<SkinnedMeshRenderer>());
    }

    /// <summary>
    /// The rider of a horse has bones with the same names as the horse. They come before some bones of the horse in the
    /// hierarchy.
    /// </summary>
    [Fact]
    public void ClothesUseBonesOfWearerNotOfRider()
    {
        var rider = new SceneObject("Rider");
        rider.AddComponent<Animator>();
        AddPart(rider, "Shirt", AddBones(rider.transform, "Hips", "Leg"));
        rider.transform.SetParent(hero.transform.Find("Hips/Spine"));
        // Added after Spine, so a depth-first search by name would meet the rider's Leg before
        // this one.
        Transform leg = AddBones(hero.transform.Find("Hips")!, "Leg")[0];
        clothing.CombineMesh(CreateCoat("Hips", "Leg"), "coat");
        SkinnedMeshRenderer coatRenderer = hero.transform.Find("Coat")!.GetComponent<SkinnedMeshRenderer>()!;
        Assert.Equal([hero.transform.Find("Hips"), leg], coatRenderer.bones);
    }

    [Fact]
    public void CharacterClipsAnimateBonesOfClothes()
    {
        var tailClip = new AnimationClip { length = 1f };
        tailClip.SetPositions(["Hips/Spine/Tail"], [Vector3.right]);
        hero.AddComponent<Animator>().controller = new AnimatorController
        {
            layers = [new() { machine = new() { states = [new() { name = "Wag", motion = tailClip }] } }],
        };
        // The clip moves a bone that does not exist yet, so the first frame reports a problem. It
        // has to be taken here, before the coat supplies the bone.
        Frame.Run(0.1);
        Assert.Contains("does not have 1 of them", TakeProblem());
        clothing.CombineMesh(CreateCoat("Hips", "Spine", "Tail"), "coat");
        Frame.Run(0.1);
        // Tail is created at (0, 1, 0), so (1, 0, 0) can only come from the clip. The animator
        // must have found a bone that was added after its first frame.
        Assert.Equal(Vector3.right, hero.transform.Find("Hips/Spine/Tail")!.localPosition);
    }

    /// <summary>
    /// The loaded resource is passed without being instantiated. The exception must leave no entry
    /// behind in `combinedMeshs`.
    /// </summary>
    [Fact]
    public void TemplateIsRejectedAsClothes()
    {
        SceneObject template = Resources.Load<SceneObject>("Assets/Package/people/clothes/BlueCoat.json")!;
        Assert.Throws<ArgumentException>(() => clothing.CombineMesh(template, "coat"));
        Assert.Empty(clothing.combinedMeshs);
    }

    [Fact]
    public void RemovedClothesAreDestroyed()
    {
        // Repeated so that the name "coat" is shown to be free again after each removal.
        for (int i = 0; i < 3; i++)
        {
            SceneObject coat = CreateCoat("Hips", "Spine");
            clothing.CombineMesh(coat, "coat");
            Engine.Object.Destroy(coat);
            SkinnedMeshRenderer coatRenderer = clothing.combinedMeshs["coat"].Single();
            Assert.Equal(coatRenderer.transform, hero.transform.Find("Coat"));

            // The helper of the copy must refer to the copy's own renderer. If it still pointed to
            // the hero's, removing the coat here would undress the hero.
            SceneObject copy = Engine.Object.Instantiate(hero);
            copy.GetComponent<VoskEngine.CharacterMeshHelper>()!.RemoveMesh("coat");
            Assert.Null(copy.transform.Find("Coat"));
            Assert.True(coatRenderer.Exists());

            clothing.RemoveMesh("coat");
            // No frame has passed, so the renderer must be gone as soon as `RemoveMesh` returns.
            Assert.False(coatRenderer.Exists());
            Assert.Null(hero.transform.Find("Coat"));
        }
        clothing.RemoveMesh("coat");
        Assert.Equal("Could not find combined mesh: coat", TakeProblem());
    }

    /// <summary>
    /// Tail could be built because its parent Spine is known. Wheel is the top bone of its model
    /// and unknown to the hero, so there is no place to attach it. The message names the model, not
    /// the bone.
    /// </summary>
    [Fact]
    public void PartWithUnknownBonesIsRejected()
    {
        clothing.CombineMesh(CreateCoat("Wheel"), "cart");
        Assert.Equal("Could not find or rebuild bone: Coat(Clone)", TakeProblem());
        Assert.Null(hero.transform.Find("Coat"));
    }
}
