/*
 * Plays baked animations on single crowd characters and checks the frame, pose, root motion and
 * attached objects that result. A test makes the bytes of an animation file, registers them under
 * a fresh name and adds a figure that refers to this name. It then gives orders to the
 * AnimationInstance, lets time pass with Frame.Run and reads the state back. Characters of one
 * prototype share the loaded file and the singleton AnimationInstanceMgr, so several tests add a
 * second character and check what is shared and what is not. Problems that the code reports are
 * fetched with TakeProblem right after the orders that cause them.
 */
using Engine;
using EngineTests.Rendering;
using Tests;
using VoskPallad;

namespace AnimationTests.Crowds;

/// <summary>Tests single characters of a crowd.</summary>
public class PlayingTests : DrawingTest
{
    /// <summary>
    /// Static because xunit creates a new object of this class for each test, whereas the count has
    /// to go on: a name used twice would return the animations cached for an earlier test.
    /// </summary>
    static int prototypes;

    readonly TestFiles files = [];

    public override void Dispose()
    {
        files.Dispose();
        base.Dispose();
    }

    /// <summary>Creates a character with two bones, a skin and a separate file with baked animations.</summary>
    AnimationInstance Add(byte[] file)
    {
        // Loaded files are cached by name.
        string name = $"Figure{prototypes++}";
        files.Add($"AnimationTexture/{name}.bytes", file);
        return Add(name);
    }

    /// <summary>
    /// Also called directly with the name of an existing prototype, which gives a second character
    /// with the same animations but a mesh of its own.
    /// </summary>
    static AnimationInstance Add(string prototype)
    {
        var figure = new SceneObject("Figure");
        Transform[] bones = [new SceneObject("hip").transform, new SceneObject("hand").transform];
        foreach (Transform bone in bones)
            bone.SetParent(figure.transform);
        SkinnedMeshRenderer skin = figure.AddComponent<SkinnedMeshRenderer>();
        skin.sharedMesh = new()
        {
            vertices = [default, Vector3.up, Vector3.right],
            triangles = [0, 1, 2],
            boneWeights = new BoneWeight[3],
            bindposes = [Matrix4x4.identity, Matrix4x4.Translate(new(0f, -1f, 0f))],
        };
        skin.bones = bones;
        skin.sharedMaterial = new();
        AnimationInstance instance = figure.AddComponent<AnimationInstance>();
        instance.protoTypeName = prototype;
        // The name is set after the component was added and has to be there before this first
        // frame. The frame has a length of zero, so the character gets started while its animation
        // still stands at frame 0.
        Frame.Run(0.0);
        return instance;
    }

    /// <summary>Runs several frames, because the delta time of a frame is limited to a third of a second.</summary>
    static void Run(double seconds)
    {
        // Rounding is needed because a quotient such as 0.35 / 0.05 can come out slightly below 7,
        // and the cast alone would then lose a frame.
        for (int i = (int)Math.Round(seconds / 0.05); i > 0; i--)
            Frame.Run(0.05);
    }

    /// <summary>
    /// With four frames of which the last repeats the first, a round is 3 frames long. After 0.35
    /// seconds, 3.5 frames have passed: mode 2 starts again at 3.5 - 3 = 0.5, mode 4 turns back to
    /// 6 - 3.5 = 2.5, mode 8 stays on frame 3, and modes 0 and 1 return to frame 0 and pause. After
    /// 0.65 seconds, mode 4 has come back to the beginning and goes forwards again, at 6.5 - 6 =
    /// 0.5.
    /// </summary>
    [Theory]
    // Four frames at 10 frames per second. The last frame is the same as the first.
    [InlineData(2, 0.25, 2.5f, 0f, false)]
    [InlineData(2, 0.35, 0.5f, 1f, false)]
    [InlineData(0, 0.35, 0f, 0f, true)]
    [InlineData(1, 0.35, 0f, 0f, true)]
    [InlineData(8, 0.35, 3f, 3f, false)]
    [InlineData(4, 0.35, 2.5f, 2f, false)]
    [InlineData(4, 0.65, 0.5f, 1f, false)]
    public void AnimationsEndInTheirOwnWay(int wrapMode, double time, float frame, float next, bool isPaused)
    {
        AnimationInstance figure = Add(AnimationFileTests.Make(wrapMode: wrapMode, fps: 10));
        // Animations are found by the hash of their name, which is 200 letters long here.
        figure.PlayAnimation(figure.FindAnimationInfo(TextHash.Of(new string('a', 200))));
        Run(time);
        Assert.Equal(frame, figure.curFrame, 0.001f);
        Assert.Equal(isPaused, figure.IsPause());
        // One more step of half a frame shows the direction of play: mode 4 goes from 2.5 down to
        // 2, but from 0.5 up to 1. Whatever is paused must not move.
        Run(0.05);
        Assert.Equal(next, figure.curFrame, 0.001f);
        figure.Resume();
        Assert.False(figure.IsPause());
    }

    [Fact]
    public void FadesAreOfOneFigureAlone()
    {
        byte[] file = AnimationFileTests.Make(fps: 1);
        AnimationInstance figure = Add(file),
            other = Add(figure.protoTypeName);
        // The file holds two animations, so 1 - first is the index of the one that is not playing.
        int first = figure.aniIndex;
        Run(0.5);
        figure.CrossFade(1 - first, 0.5f);
        Run(0.25);
        Assert.True(figure.isInTransition);
        // z is the progress of the fade: 0.25 of 0.5 seconds. y is the old pose, which stays at
        // the frame where the fade began, 0.5 seconds at 1 frame per second. If it played on, it
        // would be 0.75 by now.
        Assert.Equal(0.5f, figure.shaderValues.z, 0.001f);
        Assert.Equal(0.5f, figure.shaderValues.y, 0.001f);
        // An animation that is already playing continues. An unknown animation changes nothing.
        figure.CrossFade(1 - first, 0.5f);
        figure.CrossFade("nothing", 0.5f);
        Assert.Contains("index is invalid", TakeProblem());
        Assert.Equal(0.5f, figure.shaderValues.z, 0.001f);
        Run(0.25);
        Assert.False(figure.isInTransition);
        // A y of -1 means that there is no old pose to blend with any more.
        Assert.Equal(-1f, figure.shaderValues.y);

        // The other character has neither changed its animation nor begun a fade. It has simply
        // played for 0.5 + 0.25 + 0.25 seconds, which is frame 1.
        Assert.Equal((first, false), (other.aniIndex, other.isInTransition));
        Assert.Equal(1f, other.curFrame, 0.001f);
        // Pauses are not counted: a single Resume ends two of them.
        figure.Pause();
        figure.Pause();
        figure.Resume();
        Assert.False(figure.IsPause());
    }

    [Fact]
    public void OrdersHoldFromTheBeginningAndWhateverTheyAre()
    {
        AnimationInstance first = Add(AnimationFileTests.Make(fps: 10)),
            figure = Engine.Object.Instantiate(first.sceneObject).GetComponent<AnimationInstance>()!;
        int other = 1 - first.aniIndex;
        figure.CrossFade(first.GetAnimationInfo(other)!.animationName, 0.1f);
        Assert.Equal(other, figure.aniIndex);

        // NaN fails every ordinary comparison, so it can slip through a simple range check. The
        // character has to find its way back into the animation by itself.
        figure.curFrame = float.NaN;
        Run(0.1);
        Assert.InRange(figure.curFrame, 0f, figure.GetCurrentAnimationInfo()!.totalFrame);
        // The poses after the end of the animation belong to other animations.
        figure.Pause();
        figure.curFrame = 1e6f;
        AnimationInfo shown = figure.GetCurrentAnimationInfo()!;
        // x is a position among the frames of all animations, so the last one allowed is the start
        // of this animation plus its length minus 1. An animation of 4 frames that starts at 4
        // ends at 7. No frame runs in between, so the limit already holds when the value is read.
        Assert.Equal(shown.animationIndex + shown.totalFrame - 1, figure.shaderValues.x);
    }

    [Fact]
    public void NothingStaysOfMeshesThatWereUnloadedWithTheirScene()
    {
        AnimationInstance first = Add(AnimationFileTests.Make()),
            second = Add(first.protoTypeName);
        int known = AnimationInstanceMgr.Instance.GetVertexCachePool().Count;
        // The meshes are fetched before the first character is destroyed, because they are reached
        // through its renderer.
        Mesh[] meshes =
        [
            first.GetComponent<SkinnedMeshRenderer>()!.sharedMesh!,
            second.GetComponent<SkinnedMeshRenderer>()!.sharedMesh!,
        ];
        Engine.Object.Destroy(first.sceneObject);
        Array.ForEach(meshes, Engine.Object.Destroy);
        // The new character brings a new mesh, so one entry comes while that of the first
        // character goes, and the count stays the same. A higher count means that the old entry
        // was kept, a lower one that the second character lost its own.
        Add(first.protoTypeName);
        // The second character still uses its mesh.
        Assert.Equal(known, AnimationInstanceMgr.Instance.GetVertexCachePool().Count);
    }

    [Fact]
    public void RootMotionGoesOnFromWhereTheFigureStands()
    {
        AnimationInstance figure = Add(AnimationFileTests.Make(frames: 4, fps: 1, speed: 12f, turn: 360f));
        var cart = new SceneObject("Cart");
        cart.transform.position = new(100f, 0f, 0f);
        figure.transform.SetParent(cart.transform, worldPositionStays: false);
        figure.PlayAnimation(figure.FindAnimationInfo(TextHash.Of("go")));
        figure.applyRootMotion = true;
        // In a quarter of a second, the figure goes 12 * 0.25 = 3 units on from the cart at 100
        // and turns by 360 * 0.25 = 90 degrees, so that it looks along x. A single step will do,
        // since it is below the limit of a third of a second.
        Frame.Run(0.25);
        AssertNear(new(103f, 0f, 0f), figure.transform.position);
        AssertNear(Vector3.right, figure.transform.forward);
        figure.Pause();
        // Neither a paused nor an inactive figure may travel, so the position after both frames is
        // still 103.
        Frame.Run(0.25);
        figure.Resume();
        figure.sceneObject.SetActive(false);
        Frame.Run(0.25);
        AssertNear(new(103f, 0f, 0f), figure.transform.position);
    }

    [Fact]
    public void VerticesKeepTheWeightsOfUpToFourBones()
    {
        var cache = new VertexCache(new(new() { vertices = [default] }, "Figure"), boneTextureIndex: -1);
        var vertex = new BoneWeight
        {
            weight0 = 0.5f,
            weight1 = 0.25f,
            weight2 = 0.1875f,
            weight3 = 0.0625f,
            boneIndex0 = 0,
            boneIndex1 = 1,
            boneIndex2 = 2,
            boneIndex3 = 3,
        };
        // The position in this array is the bone number in the mesh, the value is the number in
        // the shared skeleton: bone 0 becomes 3 and bone 1 becomes 0.
        int[] remap = [3, 0, 2, 1];
        cache.Follow([vertex], remap, bonePerVertex: 4);
        Assert.Equal(new(0.5f, 0.25f, 0.1875f, 0.0625f), cache.weight[0]);
        Assert.Equal(new(3f, 0f, 2f, 1f), cache.boneIndex[0]);
        cache.Follow([vertex], remap, bonePerVertex: 2);
        // With two bones, the weights kept are divided by their sum, 0.5 + 0.25 = 0.75, so that
        // they add up to 1 again. Places without a bone get the weight -0.1 and the index 0.
        Assert.Equal(new(0.5f / 0.75f, 0.25f / 0.75f, -0.1f, -0.1f), cache.weight[0]);
        Assert.Equal(new(3f, 0f, 0f, 0f), cache.boneIndex[0]);
    }

    [Fact]
    public void ThingsAreCarriedByTheirBones()
    {
        AnimationInstance figure = Add(AnimationFileTests.Make());
        // The object may be inactive until it is attached.
        var hat = new SceneObject("Hat", active: false);
        hat.AddComponent<MeshFilter>().sharedMesh = new()
        {
            vertices = [default, Vector3.up, Vector3.right],
            triangles = [0, 1, 2],
        };
        hat.AddComponent<MeshRenderer>().sharedMaterial = new();
        hat.transform.localScale = new(2f, 2f, 2f);
        AnimationInstance thing = hat.AddComponent<AnimationInstance>();
        // Both refused orders, an unknown bone and a figure that would carry itself, must leave
        // the hat free for the valid one that follows.
        figure.Attach("foot", thing);
        Assert.Contains("bone name not found", TakeProblem());
        figure.Attach("hand", figure);
        Assert.Contains("carries the parent", TakeProblem());
        figure.Attach("hand", thing);
        hat.SetActive(true);
        figure.transform.position = new(5f, 0f, 0f);
        Frame.Run(0.01);
        Assert.Equal(2, AnimationInstanceMgr.Instance.activeInstanceCount);
        // The hat moves with the figure, but its transform stays at height 0, because the height
        // of the hand is part of the cached mesh.
        AssertNear(new(5f, 0f, 0f), hat.transform.position);
        VertexCache cache = thing.lodInfo!.vextexCacheList[0]!;
        // In the bind pose, the hand is 1 above the ground.
        Assert.Equal(new(0f, 3f, 0f), cache.mesh.vertices[1]);
        // The hand is the second bone, so the vertices follow index 1.
        Assert.Equal(1f, cache.boneIndex[0].x);

        figure.Deattach(thing);
        Frame.Run(0.01);
        // Only the figure is left in the count; a hat that nobody carries is not part of it.
        Assert.Equal(1, AnimationInstanceMgr.Instance.activeInstanceCount);
        // An attached object is hidden with its character.
        figure.sceneObject.SetActive(false);
        figure.Attach("hand", thing);
        Frame.Run(0.01);
        Assert.Equal(0, AnimationInstanceMgr.Instance.activeInstanceCount);
        figure.sceneObject.SetActive(true);
        Frame.Run(0.01);
        Assert.Equal(2, AnimationInstanceMgr.Instance.activeInstanceCount);
        figure.visible = false;
        Frame.Run(0.01);
        Assert.Equal(0, AnimationInstanceMgr.Instance.activeInstanceCount);
        figure.visible = true;
        // The figure is visible again here, so the count of 0 is due to Stop alone.
        figure.Stop();
        Frame.Run(0.01);
        Assert.Equal(0, AnimationInstanceMgr.Instance.activeInstanceCount);
        // The object can be taken from an inactive character and attached to another one.
        figure.sceneObject.SetActive(false);
        figure.Deattach(thing);
        AnimationInstance heir = Add(figure.protoTypeName);
        heir.Attach("hand", thing);
        Frame.Run(0.01);
        // These two are the heir and the hat, as the first figure is still inactive.
        Assert.Equal(2, AnimationInstanceMgr.Instance.activeInstanceCount);
        Engine.Object.Destroy(heir.sceneObject);
        Frame.Run(0.01);
        Assert.Equal(0, AnimationInstanceMgr.Instance.activeInstanceCount);
    }

    [Fact]
    public void WhatSomebodyCarriedWhoWasNeverSeenIsFreeWhenHeHasGone()
    {
        AnimationInstance figure = Add(AnimationFileTests.Make());
        figure.sceneObject.SetActive(false);
        // A copy of an inactive object is inactive too, so this character never becomes active.
        // Releasing what it carries must therefore not depend on its ever having been shown.
        AnimationInstance unseen = Engine.Object.Instantiate(figure);
        var hat = new SceneObject("Hat");
        hat.AddComponent<MeshFilter>().sharedMesh = new();
        hat.AddComponent<MeshRenderer>();
        AnimationInstance thing = hat.AddComponent<AnimationInstance>();
        unseen.Attach("hand", thing);
        Engine.Object.Destroy(unseen.sceneObject);
        Frame.Run(0.01);
        // The hat outlives its carrier, is active and no longer refers to it.
        Assert.Equal((null, true), (thing.parentInstance, hat.activeSelf));
    }

    [Fact]
    public void ARiderHasPosesOfHisOwn()
    {
        AnimationInstance rider = Add(AnimationFileTests.Make());
        var horse = new SceneObject("Horse");
        rider.transform.SetParent(horse.transform);
        // The skin lies below the horse but belongs to the rider, who has an AnimationInstance of
        // his own. The horse must not take it over.
        Assert.False(horse.AddComponent<AnimationInstance>().Replaces(rider.GetComponent<SkinnedMeshRenderer>()!));
    }

    [Fact]
    public void WhatIsCarriedMirroredStillShowsItsOutside()
    {
        AnimationInstance figure = Add(AnimationFileTests.Make());
        var glove = new SceneObject("Glove");
        glove.AddComponent<MeshFilter>().sharedMesh = new()
        {
            vertices = [default, Vector3.up, Vector3.right],
            normals = [Vector3.back, Vector3.back, Vector3.back],
            triangles = [0, 1, 2],
        };
        glove.AddComponent<MeshRenderer>().sharedMaterial = new();
        glove.transform.localScale = new(-1f, 1f, 1f);
        AnimationInstance thing = glove.AddComponent<AnimationInstance>();
        figure.Attach("hand", thing);
        Mesh worn = thing.lodInfo!.vextexCacheList[0]!.mesh;
        Vector3[] corners = [.. worn.triangles.Select(corner => worn.vertices[corner])];
        // Mirroring along x turns the corner at (1, 0, 0) into (-1, 0, 0). In the old order, the
        // cross product would then point forward, against the normal (0, 0, -1). The order of the
        // corners has to be reversed for the two to agree.
        AssertNear(worn.normals[0], Vector3.Cross(corners[1] - corners[0], corners[2] - corners[0]));
    }

    [Fact]
    public void PartsOfOneShapeAreWhereTheyBelong()
    {
        AnimationInstance figure = Add(AnimationFileTests.Make()),
            other = Add(figure.protoTypeName);
        // The second carrier stands elsewhere, at a place that must have no influence on the
        // cached vertices.
        other.transform.position = new(0.1f, 0.2f, 0.3f);
        var tray = new SceneObject("Tray");
        var cup = new Mesh { vertices = [default, Vector3.up, Vector3.right], triangles = [0, 1, 2] };
        for (int i = 0; i < 2; i++)
        {
            var part = new SceneObject("Cup");
            part.transform.SetParent(tray.transform);
            part.transform.localPosition = new(i + 0.1f, 0f, 0f);
            part.AddComponent<MeshFilter>().sharedMesh = cup;
            part.AddComponent<MeshRenderer>().sharedMaterial = new();
        }
        tray.AddComponent<AnimationInstance>();
        AnimationInstance[] trays =
        [
            .. Enumerable.Range(0, 2).Select(_ => Engine.Object.Instantiate(tray).GetComponent<AnimationInstance>()!),
        ];
        figure.Attach("hand", trays[0]);
        // Both cups use one mesh, yet each needs its own vertices: its place on the tray, 0.1 or
        // 1.1, plus the height 1 of the hand.
        AssertNear(new(0.1f, 1f, 0f), trays[0].lodInfo!.vextexCacheList[0]!.mesh.vertices[0]);
        AssertNear(new(1.1f, 1f, 0f), trays[0].lodInfo!.vextexCacheList[1]!.mesh.vertices[0]);
        other.Attach("hand", trays[1]);
        // The same cups in the same hand give the same caches, so a second tray adds no new ones.
        Assert.Equal(trays[0].lodInfo!.vextexCacheList, trays[1].lodInfo!.vextexCacheList);
    }

    [Fact]
    public void WhatIsMissingStaysHidden()
    {
        // "Nobody" comes twice so that asking again for a file that could not be loaded is covered
        // as well. Orders to such a character must do nothing, and its own renderer stays off.
        foreach (string name in (string[])["Nobody", "../settings", "Nobody"])
        {
            AnimationInstance figure = Add(name);
            Assert.False(figure.IsReady());
            Assert.False(figure.GetComponent<SkinnedMeshRenderer>()!.enabled);
            figure.PlayAnimation(0);
            Engine.Object.Destroy(figure.sceneObject);
        }
        Assert.Contains("file does not exist", TakeProblem());
        Assert.Contains("file name is not valid", TakeProblem());

        // The crowd is destroyed while a character is added.
        AnimationInstance first = Add(AnimationFileTests.Make());
        // The copy is destroyed before it has had a frame, so the manager must not stay alive
        // waiting for it.
        SceneObject late = Engine.Object.Instantiate(first.sceneObject);
        Engine.Object.Destroy(first.sceneObject);
        Engine.Object.Destroy(late);
        Frame.Run(0.01);
        Frame.Run(0.01);
        Assert.False(AnimationInstanceMgr.IsActive());
    }
}
