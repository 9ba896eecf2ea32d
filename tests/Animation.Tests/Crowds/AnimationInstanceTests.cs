/*
 * Places baked characters in a scene, runs frames and checks their playback, fading, root motion,
 * attachments and entries in the shared vertex cache. AddCharacter stores an animation file under
 * a new name, builds an object with a skin and two bones, and runs an empty frame so that the
 * character is set up. Characters with the same protoTypeName share that file, which lets tests
 * check that they do not disturb each other. Objects drawn are counted through
 * AnimationInstanceMgr, whose count is read after a frame has run.
 */
using Engine;
using EngineTests.Rendering;
using Tests;
using VoskPallad;

namespace AnimationTests.Crowds;

/// <summary>Tests single characters of a crowd.</summary>
public class AnimationInstanceTests : DrawingTest
{
    /// <summary>
    /// Is static because xUnit creates a new object for each test. A counter per object would start
    /// at 0 again and hit a cached file of an earlier test.
    /// </summary>
    static int prototypeCount;

    readonly TestFiles files = [];

    public override void Dispose()
    {
        files.Dispose();
        base.Dispose();
    }

    /// <summary>Creates a character with two bones, a skin and a separate file with baked animations.</summary>
    AnimationInstance AddCharacter(byte[] file)
    {
        // Loaded files are cached by name.
        string name = $"Figure{prototypeCount++}";
        files.Add($"AnimationTexture/{name}.bytes", file);
        return AddCharacter(name);
    }

    /// <summary>
    /// Adds a character for a name that already has a file, or for one that has none. Each call
    /// makes its own mesh and material, so sharing is limited to the animation data.
    /// </summary>
    static AnimationInstance AddCharacter(string prototype)
    {
        var character = new SceneObject("Figure");
        Transform[] bones = [new SceneObject("hip").transform, new SceneObject("hand").transform];
        foreach (Transform bone in bones)
            bone.SetParent(character.transform);
        SkinnedMeshRenderer skin = character.AddComponent<SkinnedMeshRenderer>();
        skin.sharedMesh = new()
        {
            vertices = [default, Vector3.up, Vector3.right],
            triangles = [0, 1, 2],
            boneWeights = new BoneWeight[3],
            bindposes = [Matrix4x4.identity, Matrix4x4.Translate(new(0f, -1f, 0f))],
        };
        skin.bones = bones;
        skin.sharedMaterial = new();
        AnimationInstance instance = character.AddComponent<AnimationInstance>();
        instance.protoTypeName = prototype;
        // The name has to be set before this first frame, which prepares the character without
        // moving time on.
        Frame.Run(0.0);
        return instance;
    }

    /// <summary>Runs several frames, because the delta time of a frame is limited to a third of a second.</summary>
    static void Run(double seconds)
    {
        // Rounding is needed because a quotient such as 0.35 / 0.05 can come out just below 7, and
        // a plain cast would then drop a frame.
        for (int i = (int)Math.Round(seconds / 0.05); i > 0; i--)
            Frame.Run(0.05);
    }

    /// <summary>
    /// With 4 frames a round is 3 frames long. After 0.35 s the position is 3.5: mode 2 starts
    /// again at 0.5, mode 4 turns back to 2.5, mode 8 stays at 3, and modes 0 and 1 return to 0 and
    /// pause. In mode 4, 0.65 s gives 6.5, which is 0.5 in the second round trip.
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
    public void AnimationEndDependsOnWrapMode(int wrapMode, double time, float frame, float nextFrame, bool isPaused)
    {
        AnimationInstance character = AddCharacter(AnimationFileTests.CreateFile(wrapMode: wrapMode, fps: 10));
        // The position of an animation in the list depends on its hash, so it is looked up by name
        // here.
        character.PlayAnimation(character.FindAnimationInfo(TextHash.Compute(new string('a', 200))));
        Run(time);
        Assert.Equal(frame, character.curFrame, 0.001f);
        Assert.Equal(isPaused, character.IsPause());
        Run(0.05);
        Assert.Equal(nextFrame, character.curFrame, 0.001f);
        // Must leave the character running whether or not the end of the animation has paused it.
        character.Resume();
        Assert.False(character.IsPause());
    }

    [Fact]
    public void CrossFadeAffectsOnlyItsCharacter()
    {
        byte[] file = AnimationFileTests.CreateFile(fps: 1);
        AnimationInstance character = AddCharacter(file),
            other = AddCharacter(character.protoTypeName);
        int first = character.aniIndex;
        Run(0.5);
        // The file has two animations, so 1 - first is the other one.
        character.CrossFade(1 - first, 0.5f);
        Run(0.25);
        Assert.True(character.isInTransition);
        // Half of the 0.5 s fade is over, so z is 0.5. The old animation stays at the frame where
        // it was left, 0.5 after half a second at 1 frame per second, and y holds that until the
        // fade ends and it becomes -1.
        Assert.Equal(0.5f, character.shaderValues.z, 0.001f);
        Assert.Equal(0.5f, character.shaderValues.y, 0.001f);
        // An animation that is already playing continues. An unknown animation changes nothing.
        character.CrossFade(1 - first, 0.5f);
        character.CrossFade("nothing", 0.5f);
        Assert.Contains("index is invalid", TakeProblem());
        Assert.Equal(0.5f, character.shaderValues.z, 0.001f);
        Run(0.25);
        Assert.False(character.isInTransition);
        Assert.Equal(-1f, character.shaderValues.y);

        Assert.Equal((first, false), (other.aniIndex, other.isInTransition));
        // The second character has played through the whole second undisturbed, although it shares
        // the file with the first.
        Assert.Equal(1f, other.curFrame, 0.001f);
        // Pauses are not counted: one Resume ends two calls of Pause.
        character.Pause();
        character.Pause();
        character.Resume();
        Assert.False(character.IsPause());
    }

    [Fact]
    public void CommandsWorkOnNewCopyAndInvalidFramesAreClamped()
    {
        AnimationInstance first = AddCharacter(AnimationFileTests.CreateFile(fps: 10)),
            character = Engine.Object.Instantiate(first.sceneObject).GetComponent<AnimationInstance>()!;
        int otherIndex = 1 - first.aniIndex;
        // No frame has run since the copy was made, so the command itself has to see to it that
        // the copy is ready. The new index must be visible at once.
        character.CrossFade(first.GetAnimationInfo(otherIndex)!.animationName, 0.1f);
        Assert.Equal(otherIndex, character.aniIndex);

        // NaN fails each comparison and would stay for good if it were merely advanced. After two
        // frames the value must be back in range.
        character.curFrame = float.NaN;
        Run(0.1);
        Assert.InRange(character.curFrame, 0f, character.GetCurrentAnimationInfo()!.totalFrame);
        // The poses after the end of the animation belong to other animations.
        character.Pause();
        character.curFrame = 1e6f;
        AnimationInfo currentAnimation = character.GetCurrentAnimationInfo()!;
        // The row given to the shader stops at the last one of the animation. An animation with 4
        // frames from row 0 ends at row 3, however large curFrame is.
        Assert.Equal(currentAnimation.animationIndex + currentAnimation.totalFrame - 1, character.shaderValues.x);
    }

    [Fact]
    public void UnloadedMeshIsRemovedFromVertexCache()
    {
        AnimationInstance first = AddCharacter(AnimationFileTests.CreateFile()),
            second = AddCharacter(first.protoTypeName);
        // The pool may hold entries of other characters, so the test compares with this count
        // rather than with a fixed number.
        int cachedCount = AnimationInstanceMgr.Instance.GetVertexCachePool().Count;
        Mesh[] meshes =
        [
            first.GetComponent<SkinnedMeshRenderer>()!.sharedMesh!,
            second.GetComponent<SkinnedMeshRenderer>()!.sharedMesh!,
        ];
        Engine.Object.Destroy(first.sceneObject);
        Array.ForEach(meshes, Engine.Object.Destroy);
        // Adding a character brings one new entry and must clear out the one that belonged to the
        // destroyed character, so the total stays the same.
        AddCharacter(first.protoTypeName);
        // The second character still uses its mesh.
        Assert.Equal(cachedCount, AnimationInstanceMgr.Instance.GetVertexCachePool().Count);
    }

    [Fact]
    public void RootMotionContinuesFromCharacterPosition()
    {
        AnimationInstance character = AddCharacter(
            AnimationFileTests.CreateFile(frames: 4, fps: 1, speed: 12f, angularSpeed: 360f)
        );
        var cart = new SceneObject("Cart");
        cart.transform.position = new(100f, 0f, 0f);
        // Puts the character at the origin of the cart, so the test also covers motion below a
        // moved parent.
        character.transform.SetParent(cart.transform, worldPositionStays: false);
        character.PlayAnimation(character.FindAnimationInfo(TextHash.Compute("go")));
        character.applyRootMotion = true;
        Frame.Run(0.25);
        AssertNear(new(103f, 0f, 0f), character.transform.position);
        AssertNear(Vector3.right, character.transform.forward);
        // Neither a paused nor an inactive character may go on moving, so the position must be the
        // same after both frames.
        character.Pause();
        Frame.Run(0.25);
        character.Resume();
        character.sceneObject.SetActive(false);
        Frame.Run(0.25);
        AssertNear(new(103f, 0f, 0f), character.transform.position);
    }

    [Fact]
    public void VertexCacheNormalizesUpToFourBoneWeights()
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
        // Entry i holds the new index of bone i: bone 0 becomes 3, bone 1 becomes 0, and so on.
        int[] remap = [3, 0, 2, 1];
        cache.Follow([vertex], remap, bonePerVertex: 4);
        Assert.Equal(new(0.5f, 0.25f, 0.1875f, 0.0625f), cache.weight[0]);
        Assert.Equal(new(3f, 0f, 2f, 1f), cache.boneIndex[0]);
        // Only the two largest weights remain. They are divided by their sum of 0.75 so that they
        // add up to 1 again, while unused places get a weight of -0.1 and bone 0.
        cache.Follow([vertex], remap, bonePerVertex: 2);
        Assert.Equal(new(0.5f / 0.75f, 0.25f / 0.75f, -0.1f, -0.1f), cache.weight[0]);
        Assert.Equal(new(3f, 0f, 0f, 0f), cache.boneIndex[0]);
    }

    [Fact]
    public void AttachmentFollowsBoneAndVisibilityOfCharacter()
    {
        AnimationInstance character = AddCharacter(AnimationFileTests.CreateFile());
        // The object may be inactive until it is attached.
        var hat = new SceneObject("Hat", active: false);
        hat.AddComponent<MeshFilter>().sharedMesh = new()
        {
            vertices = [default, Vector3.up, Vector3.right],
            triangles = [0, 1, 2],
        };
        hat.AddComponent<MeshRenderer>().sharedMaterial = new();
        hat.transform.localScale = new(2f, 2f, 2f);
        AnimationInstance attachment = hat.AddComponent<AnimationInstance>();
        // A failed attempt must leave the object free, since the same attachment is used again
        // below.
        character.Attach("foot", attachment);
        Assert.Contains("bone name not found", TakeProblem());
        // Attaching a character to itself would make a loop of parents, so it must be refused.
        character.Attach("hand", character);
        Assert.Contains("carries the parent", TakeProblem());
        character.Attach("hand", attachment);
        hat.SetActive(true);
        character.transform.position = new(5f, 0f, 0f);
        Frame.Run(0.01);
        Assert.Equal(2, AnimationInstanceMgr.Instance.activeInstanceCount);
        // The object itself stands at the origin of the character and not at the hand, because the
        // offset of the hand is already contained in the vertices of the cached mesh.
        AssertNear(new(5f, 0f, 0f), hat.transform.position);
        VertexCache cache = attachment.lodInfo!.vextexCacheList[0]!;
        // In the bind pose, the hand is 1 above the ground.
        Assert.Equal(new(0f, 3f, 0f), cache.mesh.vertices[1]);
        // The whole mesh follows the hand, which is the bone with index 1.
        Assert.Equal(1f, cache.boneIndex[0].x);

        character.Deattach(attachment);
        Frame.Run(0.01);
        Assert.Equal(1, AnimationInstanceMgr.Instance.activeInstanceCount);
        // An attached object is hidden with its character.
        character.sceneObject.SetActive(false);
        character.Attach("hand", attachment);
        Frame.Run(0.01);
        Assert.Equal(0, AnimationInstanceMgr.Instance.activeInstanceCount);
        character.sceneObject.SetActive(true);
        Frame.Run(0.01);
        Assert.Equal(2, AnimationInstanceMgr.Instance.activeInstanceCount);
        // Hiding through this property must work like deactivating the object and take the
        // attachment along.
        character.visible = false;
        Frame.Run(0.01);
        Assert.Equal(0, AnimationInstanceMgr.Instance.activeInstanceCount);
        character.visible = true;
        character.Stop();
        Frame.Run(0.01);
        Assert.Equal(0, AnimationInstanceMgr.Instance.activeInstanceCount);
        // The object can be taken from an inactive character and attached to another one.
        character.sceneObject.SetActive(false);
        character.Deattach(attachment);
        AnimationInstance nextOwner = AddCharacter(character.protoTypeName);
        nextOwner.Attach("hand", attachment);
        Frame.Run(0.01);
        Assert.Equal(2, AnimationInstanceMgr.Instance.activeInstanceCount);
        // The first character is still inactive, so the count falls to 0 only if the hat
        // disappears together with its new owner.
        Engine.Object.Destroy(nextOwner.sceneObject);
        Frame.Run(0.01);
        Assert.Equal(0, AnimationInstanceMgr.Instance.activeInstanceCount);
    }

    [Fact]
    public void AttachmentIsReleasedWhenInactiveCharacterIsDestroyed()
    {
        AnimationInstance character = AddCharacter(AnimationFileTests.CreateFile());
        character.sceneObject.SetActive(false);
        // The copy is made from an inactive object and is never activated before it is destroyed,
        // so releasing the hat must not depend on the copy having been active.
        AnimationInstance inactiveCopy = Engine.Object.Instantiate(character);
        var hat = new SceneObject("Hat");
        hat.AddComponent<MeshFilter>().sharedMesh = new();
        hat.AddComponent<MeshRenderer>();
        AnimationInstance attachment = hat.AddComponent<AnimationInstance>();
        inactiveCopy.Attach("hand", attachment);
        Engine.Object.Destroy(inactiveCopy.sceneObject);
        Frame.Run(0.01);
        // The hat is an object of its own and must survive its carrier, without a reference to it
        // and still active.
        Assert.Equal((null, true), (attachment.parentInstance, hat.activeSelf));
    }

    [Fact]
    public void CharacterDoesNotReplaceSkinOfItsRider()
    {
        AnimationInstance rider = AddCharacter(AnimationFileTests.CreateFile());
        var horse = new SceneObject("Horse");
        rider.transform.SetParent(horse.transform);
        // The skin lies below the horse but belongs to the rider's own instance, which is nearer
        // to it. If the horse claimed it, the rider would be drawn wrongly or not at all.
        Assert.False(horse.AddComponent<AnimationInstance>().Replaces(rider.GetComponent<SkinnedMeshRenderer>()!));
    }

    [Fact]
    public void MirroredAttachmentKeepsFrontFacesOutside()
    {
        AnimationInstance character = AddCharacter(AnimationFileTests.CreateFile());
        var glove = new SceneObject("Glove");
        glove.AddComponent<MeshFilter>().sharedMesh = new()
        {
            vertices = [default, Vector3.up, Vector3.right],
            normals = [Vector3.back, Vector3.back, Vector3.back],
            triangles = [0, 1, 2],
        };
        glove.AddComponent<MeshRenderer>().sharedMaterial = new();
        // Mirroring along x reverses the winding of a triangle. Its edges up and right give a
        // normal pointing back, but up and left give one pointing forward, so the cached mesh has
        // to swap the order of the indices.
        glove.transform.localScale = new(-1f, 1f, 1f);
        AnimationInstance attachment = glove.AddComponent<AnimationInstance>();
        character.Attach("hand", attachment);
        Mesh attachedMesh = attachment.lodInfo!.vextexCacheList[0]!.mesh;
        // Lists the corners in the order of the triangle indices, because the winding is in that
        // order and not in the vertices.
        Vector3[] vertices = [.. attachedMesh.triangles.Select(index => attachedMesh.vertices[index])];
        AssertNear(attachedMesh.normals[0], Vector3.Cross(vertices[1] - vertices[0], vertices[2] - vertices[0]));
    }

    [Fact]
    public void PartsWithSharedMeshKeepSeparatePositions()
    {
        AnimationInstance character = AddCharacter(AnimationFileTests.CreateFile()),
            other = AddCharacter(character.protoTypeName);
        // An uneven position that must not enter the cached vertices. If it did, the second tray
        // could not use the caches of the first.
        other.transform.position = new(0.1f, 0.2f, 0.3f);
        var tray = new SceneObject("Tray");
        var cup = new Mesh { vertices = [default, Vector3.up, Vector3.right], triangles = [0, 1, 2] };
        for (int i = 0; i < 2; i++)
        {
            var part = new SceneObject("Cup");
            part.transform.SetParent(tray.transform);
            // The two cups share a mesh but stand at x = 0.1 and 1.1, so a cache that looked at
            // the mesh alone would put both in the same place.
            part.transform.localPosition = new(i + 0.1f, 0f, 0f);
            part.AddComponent<MeshFilter>().sharedMesh = cup;
            part.AddComponent<MeshRenderer>().sharedMaterial = new();
        }
        tray.AddComponent<AnimationInstance>();
        AnimationInstance[] trays =
        [
            .. Enumerable.Range(0, 2).Select(_ => Engine.Object.Instantiate(tray).GetComponent<AnimationInstance>()!),
        ];
        character.Attach("hand", trays[0]);
        // The y value of 1 is the height of the hand.
        AssertNear(new(0.1f, 1f, 0f), trays[0].lodInfo!.vextexCacheList[0]!.mesh.vertices[0]);
        AssertNear(new(1.1f, 1f, 0f), trays[0].lodInfo!.vextexCacheList[1]!.mesh.vertices[0]);
        other.Attach("hand", trays[1]);
        // The trays are copies on different characters with equal bones, so they must end up with
        // the same cache entries.
        Assert.Equal(trays[0].lodInfo!.vextexCacheList, trays[1].lodInfo!.vextexCacheList);
    }

    [Fact]
    public void CharacterWithoutAnimationFileIsHidden()
    {
        // Covers a missing file, a name that leads out of the folder, and the missing name a
        // second time, when the failure may already be remembered.
        foreach (string name in (string[])["Nobody", "../settings", "Nobody"])
        {
            AnimationInstance character = AddCharacter(name);
            Assert.False(character.IsReady());
            Assert.False(character.GetComponent<SkinnedMeshRenderer>()!.enabled);
            // Commands to a character without animations must do nothing and not throw.
            character.PlayAnimation(0);
            Engine.Object.Destroy(character.sceneObject);
        }
        Assert.Contains("file does not exist", TakeProblem());
        Assert.Contains("file name is not valid", TakeProblem());

        // The crowd is destroyed while a character is added.
        AnimationInstance first = AddCharacter(AnimationFileTests.CreateFile());
        // The copy has not yet run a frame when both are destroyed. The manager must end up
        // inactive and not be kept or brought back by the late character.
        SceneObject lateCopy = Engine.Object.Instantiate(first.sceneObject);
        Engine.Object.Destroy(first.sceneObject);
        Engine.Object.Destroy(lateCopy);
        Frame.Run(0.01);
        Frame.Run(0.01);
        Assert.False(AnimationInstanceMgr.IsActive());
    }
}
