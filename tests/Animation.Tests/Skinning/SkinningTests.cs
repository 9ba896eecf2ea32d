/*
 * Tests how SkinnedMeshRenderer deforms a mesh with its bones: baked vertices, bounds, levels of
 * detail, shadows, and the cases of hidden, destroyed or missing bones. CreateBanner builds a mesh
 * small enough to work out by hand, and CreateRenderer binds it to two bones that are separate
 * from the renderer's own object. The tests move the bones, then bake the mesh or draw it and
 * compare positions or the drawn colour. In the drawing tests, the banner is placed so that it
 * covers height 0 of the view only if the right bones and triangles are used.
 */
using Engine;
using Engine.Animation;
using Engine.Rendering;
using EngineTests.Rendering;

namespace AnimationTests.Skinning;

public class SkinningTests : SceneTest
{
    /// <summary>
    /// Creates a mesh of two squares, one above the other. The vertices follow the lower bone at the bottom, the upper bone at
    /// the top and both in the middle.
    /// </summary>
    static Mesh CreateBanner()
    {
        // The bind pose of the upper bone undoes its height of 1. The first six indices form the
        // lower square, which the tests of the coarse level use alone. The normals point along x
        // so that turning the upper bone visibly changes them.
        var mesh = new Mesh
        {
            vertices = [new(0f, 0f, 0f), new(1f, 0f, 0f), new(0f, 1f, 0f), new(1f, 1f, 0f), new(0f, 2f, 0f), new(1f, 2f, 0f)],
            normals = [.. Enumerable.Repeat(new Vector3(1f, 0f, 0f), 6)],
            uv = [.. Enumerable.Repeat(new Vector2(0.5f, 0.5f), 6)],
            triangles = [0, 2, 1, 1, 2, 3, 2, 4, 3, 3, 4, 5],
            bindposes = [Matrix4x4.identity, Matrix4x4.Translate(new(0f, -1f, 0f))],
        };
        // The weights change linearly with height: (1, 0) at y = 0, (0.5, 0.5) at y = 1 and (0, 1)
        // at y = 2. boneIndex0 keeps its default of 0, the lower bone.
        mesh.boneWeights =
        [
            .. mesh.vertices.Select(position => new BoneWeight
            {
                weight0 = 1f - position.y / 2f,
                weight1 = position.y / 2f,
                boneIndex1 = 1,
            }),
        ];
        return mesh;
    }

    /// <summary>
    /// With the lower bone at the origin, the bones match the bind poses and the mesh is
    /// undeformed. The upper bone is a child of the lower one, so moving the lower bone moves the
    /// whole banner.
    /// </summary>
    static SkinnedMeshRenderer CreateRenderer(Mesh mesh, out Transform lower, out Transform upper)
    {
        lower = new SceneObject("lower").transform;
        upper = new SceneObject("upper").transform;
        upper.SetParent(lower, false);
        upper.localPosition = new(0f, 1f, 0f);
        SkinnedMeshRenderer renderer = new SceneObject("Banner").AddComponent<SkinnedMeshRenderer>();
        renderer.sharedMesh = mesh;
        renderer.bones = [lower, upper];
        return renderer;
    }

    [Fact]
    public void BindPosesMayBeSetAfterMeshIsAssigned()
    {
        Mesh mesh = CreateBanner();
        (Matrix4x4[] poses, mesh.bindposes) = (mesh.bindposes, []);
        // The mesh has no bind poses while it is assigned. The renderer must therefore not hold on
        // to what it saw at that moment.
        SkinnedMeshRenderer renderer = CreateRenderer(mesh, out Transform lower, out _);
        mesh.bindposes = poses;
        lower.position = new(0f, 0f, 5f);
        var baked = new Mesh();
        renderer.BakeMesh(baked);
        Assert.All(baked.vertices, position => Assert.Equal(5f, position.z, 0.001f));
    }

    [Fact]
    public void BakedVerticesFollowBones()
    {
        var renderer = CreateRenderer(CreateBanner(), out var lower, out var upper);
        var baked = new Mesh();
        renderer.BakeMesh(baked);
        // The bones are still in the bind pose, so baking must reproduce the source vertices.
        Assert.Equal(renderer.sharedMesh!.vertices, baked.vertices, (a, b) => (a - b).magnitude < 1e-5f);

        lower.position = new(3f, 0f, 0f);
        upper.localRotation = Quaternion.Euler(0f, 0f, 90f);
        // Baked vertices are relative to the position of the renderer, hence the -7 below, but its
        // scale of 2 must not change them.
        renderer.transform.position = new(0f, 0f, 7f);
        renderer.transform.localScale = new(2f, 2f, 2f);
        renderer.BakeMesh(baked);
        Vector3[] expectedVertices = Array.ConvertAll(
            renderer.sharedMesh.vertices,
            p =>
            {
                Vector3 lowerPosition = p + new Vector3(3f, 0f, -7f);
                // Turning by 90 degrees about z maps the offset (x, y - 1) from the upper bone to
                // (1 - y, x). The vertex (1, 1, 0) goes to (4, 1, -7) with the lower bone and (3,
                // 2, -7) with the upper one. Its equal weights give (3.5, 1.5, -7).
                Vector3 upperPosition = new(3f - (p.y - 1f), 1f + p.x, -7f);
                return Vector3.Lerp(lowerPosition, upperPosition, p.y / 2f);
            }
        );
        Assert.Equal(expectedVertices, baked.vertices, (a, b) => (a - b).magnitude < 1e-5f);
        // Vertex 5 follows only the upper bone, so its normal turns from x to y.
        AssertNear(new(0f, 1f, 0f), baked.normals[5]);
        Assert.Equal(renderer.sharedMesh.triangles, baked.triangles);

        // The triangles are reversed for a mirrored character, so that the front faces stay outside.
        lower.localScale = new(-1f, 1f, 1f);
        renderer.BakeMesh(baked);
        // Reversing the whole index list reverses both the order of the triangles and the winding
        // of each.
        Assert.Equal(renderer.sharedMesh.triangles.Reverse(), baked.triangles);
    }

    [Fact]
    public void SkinnedMeshIsDrawnAtBonesWithMatchingBounds()
    {
        var renderer = CreateRenderer(CreateBanner(), out var lower, out _);
        renderer.sharedMaterial = CreateColorMaterial(Color.red);
        // The banner is 1 wide and 2 high, so this centres it on the z-axis, 5 in front of a
        // camera at the origin.
        lower.position = new(-0.5f, -1f, 5f);
        Frame.Run(0.0);
        Assert.Equal(Color.red, Draw(CreateDrawingSettings()));
        // The bones are far from the bind pose.
        lower.position = new(90f, 0f, 5f);
        Camera.transform.position = new(90.5f, 1f, 0f);
        Frame.Run(0.0);
        Assert.True(renderer.bounds.Contains(new(90.5f, 1f, 5f)));
        // The renderer itself is still at the origin, so its own position must not be included in
        // the bounds.
        Assert.False(renderer.bounds.Contains(new(0f, 0f, 0f)));
        Assert.Equal(Color.red, Draw(CreateDrawingSettings()));
        // The mesh was visible in the last frame, so it is updated before this frame is drawn.
        lower.position = new(-0.5f, -1f, 5f);
        Camera.transform.position = Vector3.zero;
        Frame.Run(0.0);
        Assert.Equal(Color.red, Draw(CreateDrawingSettings()));
    }

    /// <summary>
    /// A camera that is rendered between two frames must use the current positions of the bones. For example, this happens for
    /// the icon of a character whose clothes have just been changed.
    /// </summary>
    [Fact]
    public void ManualCameraRenderUpdatesSkinnedBounds()
    {
        var renderer = CreateRenderer(CreateBanner(), out var lower, out _);
        // No frame runs between the two positions, so only the rendering of the camera can bring
        // the bounds up to date.
        foreach (float x in (float[])[90f, -90f])
        {
            lower.position = new(x, 0f, 5f);
            Camera.Render();
            Assert.True(renderer.bounds.Contains(new(x + 0.5f, 1f, 5f)));
        }
    }

    /// <summary>
    /// The bones must also move the coarse level of detail, which contains only the lower half of the mesh here.
    /// </summary>
    [Fact]
    public void CoarseLevelOfDetailFollowsBones()
    {
        Mesh mesh = CreateBanner();
        mesh.coarser = CreateBanner();
        // The coarse mesh keeps all six vertices but draws only the lower square.
        mesh.coarser.triangles = [0, 2, 1, 1, 2, 3];
        CreateRenderer(mesh, out var lower, out _).sharedMaterial = CreateColorMaterial(Color.red);
        Color DrawAtHeight(float height, float coarseDistance)
        {
            lower.position = new(-0.5f, height, 5f);
            Frame.Run(0.0);
            Assert.True(Camera.TryGetCullingParameters(out CullingParameters parameters));
            // The banner is at a distance of 5, so a coarse distance of 0 shows the full mesh here
            // and 2 shows the coarse one.
            parameters.coarseDistance = coarseDistance;
            DrawingSettings drawing = CreateDrawingSettings();
            return Draw(() => Context.DrawSceneRenderers(Context.Cull(ref parameters), drawing, FilteringSettings.defaultValue));
        }
        // At height -1.5, the full mesh reaches from -1.5 to 0.5 and covers height 0, but the
        // coarse one ends at -0.5. At height -0.5, the coarse mesh covers it too. Switching back
        // and forth shows that both levels follow the bones after a change of level.
        Assert.Equal(Color.red, DrawAtHeight(-1.5f, 0f));
        Assert.Equal(Color.black, DrawAtHeight(-1.5f, 2f));
        Assert.Equal(Color.red, DrawAtHeight(-0.5f, 2f));
        Assert.Equal(Color.black, DrawAtHeight(-1.5f, 2f));
        Assert.Equal(Color.red, DrawAtHeight(-1.5f, 0f));
    }

    /// <summary>
    /// The levels of detail deform differently, so the shadow of a coarser level would be visible on the mesh itself.
    /// </summary>
    [Fact]
    public void ShadowUsesLevelOfDetailOfVisibleMesh()
    {
        Camera.farClipPlane = 10f;
        Light sun = new SceneObject("Sun").AddComponent<Light>();
        sun.type = LightType.Directional;
        Mesh mesh = CreateBanner();
        mesh.coarser = CreateBanner();
        mesh.coarser.triangles = [0, 2, 1, 1, 2, 3];
        CreateRenderer(mesh, out var lower, out _).sharedMaterial = CreateColorMaterial(Color.red, "ShadowCaster");
        lower.position = new(-0.5f, -1.5f, 5f);
        Frame.Run(0.0);
        // Both draws use the same frame, so only the coarse distance decides which level casts the
        // shadow. The coarse one ends at -0.5 again and leaves the result black.
        Color DrawShadow(float coarseDistance) =>
            Draw(() =>
            {
                Assert.True(Camera.TryGetCullingParameters(out CullingParameters parameters));
                parameters.coarseDistance = coarseDistance;
                CullingResults culled = Context.Cull(ref parameters);
                Assert.True(culled.ComputeDirectionalShadowMatrices(0, 0, 1, new(1f, 0f, 0f), Size, 0f, out ShadowView shadow));
                Run(commands => commands.SetViewProjection(shadow.view, shadow.projection));
                Context.DrawShadowCasters(new(culled, 0) { splitData = shadow.split, layerMask = LayerMask.All });
            });
        Assert.Equal(Color.red, DrawShadow(5f));
        Assert.Equal(Color.black, DrawShadow(1f));
    }

    /// <summary>A horse outside the view must still move its rider.</summary>
    [Fact]
    public void HiddenCharacterAnimatesWhileItsRiderIsVisible()
    {
        Animator horse = TestCharacters.CreateAnimator(
            TestCharacters.CreateController(new State { name = "Turn", motion = TestCharacters.RotatingClip(1f, 0f, 90f) })
        );
        horse.cullingMode = AnimatorCullingMode.CullPose;
        SkinnedMeshRenderer horseSkin = CreateRenderer(CreateBanner(), out var lower, out _);
        horseSkin.transform.SetParent(horse.transform);
        horseSkin.sharedMaterial = CreateColorMaterial(Color.red);
        lower.position = new(-0.5f, -1f, 5f);
        SkinnedMeshRenderer rider = CreateRenderer(CreateBanner(), out lower, out _);
        // The rider hangs on the arm that the horse's clip turns, so it needs the pose of the
        // horse even if the horse is not drawn.
        rider.transform.SetParent(horse.transform.GetChild(0));
        rider.sceneObject.AddComponent<Animator>();
        rider.sharedMaterial = CreateColorMaterial(Color.red);
        lower.position = new(-0.5f, -1f, 5f);
        foreach (bool isRiderVisible in (bool[])[true, false])
        {
            rider.enabled = isRiderVisible;
            for (int i = 0; i < 3; i++)
            {
                Frame.Run(0.1);
                Draw(CreateDrawingSettings());
                // After the first drawn frame, only the rider can keep the horse animated.
                horseSkin.enabled = false;
            }
        }
        // The clip turns 90 degrees in a second, so 36 degrees is its pose at 0.4 s. The loop runs
        // six frames of 0.1 s: the pose kept moving for the rider's sake and stopped once both
        // were hidden.
        Assert.Equal(36f, horse.ArmAngle(), 0.1f);
    }

    /// <summary>If a character is destroyed together with its bones, no missing bones may be logged.</summary>
    [Fact]
    public void DestroyedCharacterLogsNoMissingBones()
    {
        var renderer = CreateRenderer(CreateBanner(), out var lower, out _);
        renderer.sharedMaterial = CreateColorMaterial(Color.red);
        lower.position = new(-0.5f, -1f, 5f);
        // As a child of the renderer, the lower bone is destroyed with it, and the upper bone with
        // the lower.
        lower.SetParent(renderer.transform);
        Frame.Run(0.0);
        Draw(CreateDrawingSettings());
        Engine.Object.Destroy(renderer.sceneObject);
        Frame.Run(0.0);
    }

    [Fact]
    public void VerticesOfMissingBoneFollowNearestBone()
    {
        var renderer = CreateRenderer(CreateBanner(), out var lower, out var upper);
        lower.position = new(2f, 0f, 0f);
        // The bone must be gone before the bake below, so its destruction can't wait for the next
        // frame.
        Engine.Object.DestroyImmediate(upper.sceneObject);
        var baked = new Mesh();
        renderer.BakeMesh(baked);
        Assert.Contains("1 of 2 bones are missing", TakeProblem());
        // Vertex 5 at (1, 2, 0) has its whole weight on the missing bone. It moves with the lower
        // bone by (2, 0, 0) instead.
        AssertNear(new(3f, 2f, 0f), baked.vertices[5]);
    }
}
