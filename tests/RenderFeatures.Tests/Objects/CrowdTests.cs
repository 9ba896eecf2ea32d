/*
 * Renders small scenes and compares their pixels to check the crowd's poses, shadows, depth,
 * culling and motion vectors. Characters with an Animator serve as the reference for those with an
 * AnimationInstance; both are placed by AddCharacter and posed at the same relative time. Most
 * checks take an image of the empty scene first, so that a threshold can be measured against what
 * the characters change and an invisible crowd cannot pass. TextureReader copies textures from the
 * render graph for the tests that need more than the screen.
 */
using Baking;
using Engine;
using Engine.Rendering;
using NimbraRenderer;
using PipelineTests;
using Tests;
using VoskPallad;

namespace RenderFeaturesTests.Objects;

/// <summary>Compares the instanced characters of a crowd to villagers that have animators.</summary>
public class CrowdTests : PipelineTest
{
    const string CharacterDirectory = "Assets/Package/people/";

    static readonly string[] characterNames = ["Farmer", "Baker", "Smith", "Weaver"];

    readonly Camera camera;

    public CrowdTests()
    {
        AddSun(40f, 30f);
        AddBox(new(0f, -0.5f, 0f), new(20f, 1f, 20f), new(0.4f, 0.4f, 0.3f));
        camera = AddCamera(new(0f, 2.4f, -9f), new(0f, 0.9f, 0f));
        // ToScreenFraction contains half of this angle, and the motion vector test fails if only
        // one of the two changes.
        camera.fieldOfView = 26f;
    }

    static SceneObject AddCharacter(string file, int index)
    {
        SceneObject person = Engine.Object.Instantiate(Resources.Load<SceneObject>(CharacterDirectory + file + ".json")!);
        // Indices 0 to 3 give x = -1.65, -0.55, 0.55 and 1.65. Characters with the same index thus
        // cover the same pixels in both variants.
        person.transform.position = new(index * 1.1f - 1.65f, 0f, 0f);
        person.transform.rotation = Quaternion.Euler(0f, 150f, 0f);
        return person;
    }

    /// <summary>
    /// Both variants take their clip from here, which keeps the poses comparable. Even and odd
    /// indices differ so that one image covers two clips.
    /// </summary>
    static string ClipOf(int index) => index % 2 == 0 ? "Move" : "State2";

    static void AddAnimatedCharacter(int index)
    {
        Animator animator = AddCharacter(characterNames[index], index).GetComponent<Animator>()!;
        animator.Stop();
        animator.Play(ClipOf(index), 0, 0.3f);
        // A step of zero applies the pose at 0.3 of the clip without advancing it.
        animator.Evaluate(0f);
    }

    static void AddToCrowd(int index, string animations = "Villager")
    {
        AnimationInstance character = AddCharacter("crowd/" + characterNames[index], index).GetComponent<AnimationInstance>()!;
        // The name selects the file in AnimationTexture and must be set before the first update of
        // the character.
        character.protoTypeName = animations;
        Engine.Frame.Run(0.0);
        character.PlayAnimation(character.FindAnimationInfo(TextHash.Compute(ClipOf(index))));
        // Matches the relative time of 0.3 that the animators use. A clip with 101 frames is posed
        // at frame 30.
        character.curFrame = 0.3f * (character.GetCurrentAnimationInfo()!.totalFrame - 1);
    }

    static byte[] RenderPixels()
    {
        // Objects that were added during the first frame are complete in the second one.
        RenderFrame();
        RenderFrame();
        // The detour through PNG turns the screen into a plain byte array that Difference can
        // compare.
        return ImageFile.Decode(ScreenCapture.EncodePng(Device.Screen))!.Texels;
    }

    /// <summary>
    /// The mean difference per color channel, from 0 to 255. Bytes are subtracted as int, so the
    /// result cannot wrap: [10, 20] and [13, 19] give (3 + 1) / 2 = 2. Zip stops at the shorter
    /// array, so both images must have the same size.
    /// </summary>
    static double Difference(byte[] a, byte[] b) => a.Zip(b, static (x, y) => Math.Abs(x - y)).Average();

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void CrowdLooksLikeAnimatedCharacters(bool isNight)
    {
        if (isNight)
        {
            // The sun is almost switched off, which leaves the two point lights at x = -1.5 and
            // 1.5 to light the characters.
            SceneObject.FindComponent<Light>()!.intensity = 0.02f;
            for (int i = 0; i < 2; i++)
            {
                Light light = new SceneObject("Light").AddComponent<Light>();
                light.transform.position = new(i * 3f - 1.5f, 2f, -2f);
                (light.type, light.range, light.intensity) = (LightType.Point, 8f, 8f);
            }
        }
        byte[] emptyScene = RenderPixels();
        for (int i = 0; i < characterNames.Length; i++)
            AddAnimatedCharacter(i);
        byte[] single = RenderPixels();
        // The crowd does not exist yet, so this removes just the reference characters.
        foreach (Animator person in SceneObject.FindComponents<Animator>())
            Engine.Object.Destroy(person.sceneObject);
        for (int i = 0; i < characterNames.Length; i++)
            AddToCrowd(i);
        byte[] crowd = RenderPixels();
        double visibleDifference = Difference(single, emptyScene);
        Assert.True(visibleDifference > 1, "No character is visible.");
        // Relating the difference to the visible one makes the limit independent of how much of
        // the image the characters cover. If they change the empty scene by 4 on average, the
        // variants may differ by 1.4.
        Assert.InRange(Difference(single, crowd) / visibleDifference, 0, 0.35);

        // The sun is too dim at night for its shadows to reach the threshold below.
        if (isNight)
            return;
        // Characters of the crowd cast shadows.
        AnimationInstanceMgr.Instance.SetShadowEnable(false);
        Assert.True(Difference(RenderPixels(), crowd) > visibleDifference * 0.05, "The crowd casts no shadows.");
    }

    /// <summary>Poses are blended either in the vertex shader or beforehand for each character.</summary>
    [Fact]
    public void PoseBlendingModesLookSame()
    {
        using TestFiles files = [];
        // The same animation data is available under a second name, so the characters of both
        // images play identical animations.
        files.Add("AnimationTexture/Others.bytes", Resources.Load<TextAsset>("AnimationTexture/Villager.bytes")!.bytes);
        byte[] emptyScene = RenderPixels();
        AddToCrowd(1);
        AddToCrowd(2);
        byte[] crowd = RenderPixels();
        foreach (AnimationInstance character in SceneObject.FindComponents<AnimationInstance>())
            Engine.Object.Destroy(character.sceneObject);
        // Flips whichever mode is active, so the test does not depend on the default.
        AnimationInstanceMgr.Instance.blendsPoses ^= true;
        AddToCrowd(1, "Others");
        AddToCrowd(2, "Others");
        // The modes may differ by 1% of what the characters change in the empty scene.
        Assert.InRange(Difference(RenderPixels(), crowd) / Difference(crowd, emptyScene), 0, 0.01);
    }

    /// <summary>
    /// Each cascade contains only the characters whose shadows can fall into it. Characters on a roof outside the view cast
    /// shadows, too.
    /// </summary>
    [Theory]
    [InlineData(12f, 0f, 0f)]
    [InlineData(12f, 110f, 0f)]
    [InlineData(12f, 180f, 0f)]
    [InlineData(40f, 250f, 0f)]
    [InlineData(40f, 250f, 8f)]
    public void CulledCrowdShadowsAreComplete(float sunHeight, float sunDirection, float roof)
    {
        SceneObject.FindComponent<Light>()!.transform.rotation = Quaternion.Euler(sunHeight, sunDirection, 0f);
        // The larger ground gives long shadows from a low sun a surface to fall on.
        AddBox(new(0f, -0.5f, 0f), new(80f, 1f, 80f), Color.gray);
        camera.fieldOfView = 50f;
        // Places 7 columns and 9 rows at a spacing of 4 units, from x = -12 to 12 and from z = -18
        // to 14. Some characters stand behind the camera at z = -9, and only their shadows can be
        // visible. A roof of 8 raises them above the camera; no roof is built.
        for (int i = 0; i < 63; i++)
            AddCharacter("crowd/" + characterNames[i % 4], 0).transform.position = new(i % 7 * 4f - 12f, roof, i / 7 * 4f - 18f);
        byte[] completeImage = RenderPixels();
        config.m_CoarseDistance = 1000f;
        Assert.Equal(0, Difference(RenderPixels(), completeImage), 0.001);
        AnimationInstanceMgr.Instance.SetShadowEnable(false);
        // Without this check, the comparison above would also succeed if no shadows were drawn at
        // all.
        Assert.True(Difference(RenderPixels(), completeImage) > 0.1, "The crowd casts no shadows.");
    }

    /// <summary>
    /// The scene depth must include the crowd. Otherwise, effects would use the depth of the objects behind the characters.
    /// </summary>
    [Fact]
    public void SceneDepthIncludesCrowd()
    {
        RenderTexture depth = new(Width, Height, 0, GraphicsFormat.R32G32B32A32_SFloat);
        config.m_RendererFeatures.OfType<RenderFeatureCopyDepth>().Single().m_UseDepthLayers = LayerMask.All;
        // The reader copies the depth texture in every frame, so the variable depth holds the
        // state of the latest one.
        config.m_RendererFeatures.Add(new TextureReader(RTNameConst.DepthTexture, depth));
        AddToCrowd(1);
        RenderFrame();
        RenderFrame();
        Transform person = SceneObject.FindComponent<AnimationInstance>()!.transform;
        Vector3 chest = camera.WorldToScreenPoint(person.position + Vector3.up * 1.1f);
        // The character must be read before it is destroyed, since the next frame overwrites the
        // copy.
        float characterDepth = PixelOf(depth, (int)chest.x, (int)chest.y).r;
        Engine.Object.Destroy(person.sceneObject);
        RenderFrame();
        // Depth grows with the distance from the camera, so the ground or background behind the
        // character has a larger value.
        Assert.True(characterDepth < PixelOf(depth, (int)chest.x, (int)chest.y).r);
    }

    [Fact]
    public void CrowdFollowsCameraCullingMask()
    {
        byte[] emptyScene = RenderPixels();
        for (int i = 0; i < characterNames.Length; i++)
            AddToCrowd(i);
        // The second camera has the same view and a higher depth, so its image covers that of the
        // first camera and can be compared to the empty scene.
        Camera second = AddCamera(camera.transform.position, new(0f, 0.9f, 0f));
        (second.fieldOfView, second.depth) = (camera.fieldOfView, camera.depth + 1);
        byte[] crowdImage = RenderPixels();
        Assert.True(Difference(crowdImage, emptyScene) > 1, "The second camera does not show the crowd.");
        second.cullingMask = LayerMask.GetMask("Default");
        // The first camera keeps its culling mask. The characters must vanish from the screen
        // because the second camera now excludes their layer.
        foreach (AnimationInstance character in SceneObject.FindComponents<AnimationInstance>())
            character.sceneObject.layer = LayerMask.NameToLayer("UI");
        Assert.True(
            Difference(RenderPixels(), emptyScene) < 0.1,
            "The second camera shows characters on a layer that its culling mask excludes."
        );
    }

    /// <summary>An animation can move a character far away from the position of its object.</summary>
    [Fact]
    public void CharacterAnimatedIntoViewIsVisible()
    {
        byte[] emptyScene = RenderPixels();
        var leap = new AnimationClip { name = "Leap" };
        // The constant curve holds the hips 9 units along x from their parent.
        leap.SetCurve("Hips", "Engine.Transform", "localPosition.x", AnimationCurve.Constant(9f));
        // This character only provides the skeleton for baking and is destroyed before the next
        // image.
        SceneObject character = AddCharacter("Smith", 0);
        using TestFiles files = [];
        files.Add("AnimationTexture/Leaper.bytes", AnimationBaker.Bake(character, [leap]));
        Engine.Object.Destroy(character);
        SceneObject leaper = AddCharacter("crowd/Smith", 0);
        leaper.GetComponent<AnimationInstance>()!.protoTypeName = "Leaper";
        // The object stands 9 units left of the center, outside the view, and the animation brings
        // the body back to about x = 0. The rotation must be reset, because the 150 degrees from
        // AddCharacter would turn the offset in another direction. Culling by the position of the
        // object alone would leave the scene empty.
        leaper.transform.SetPositionAndRotation(new(-9f, 0f, 0f), Quaternion.identity);
        Assert.True(Difference(RenderPixels(), emptyScene) > 0.5);
    }

    /// <summary>Without motion vectors, temporal anti-aliasing leaves trails behind walking characters.</summary>
    [Fact]
    public void MovingCharactersHaveMotionVectors()
    {
        RenderTexture motion = new(Width, Height, 0, GraphicsFormat.R32G32B32A32_SFloat);
        config.m_RendererFeatures.Add(new TextureReader(RTNameConst.CameraMotionVectorOutput, motion));
        AddToCrowd(1);
        AddToCrowd(2);
        Transform[] characters =
        [
            .. SceneObject.FindComponents<AnimationInstance>().Select(static character => character.transform),
        ];
        RenderFrame();
        // The characters stand at x = -0.55 and 0.55, so the walker is the one with index 2.
        Transform walker = characters.MaxBy(static character => character.position.x)!;
        walker.position += new Vector3(0.1f, 0f, 0f);
        RenderFrame();
        // Sorting puts the standing character first. It must have no motion, while the walker has
        // moved by the projected width of 0.1 units.
        Assert.Equal([0f, ToScreenFraction(0.1f)], characters.Select(MotionOf).Order(), static (a, b) => Math.Abs(a - b) < 1e-3f);
        // The walker stands still in this frame, so its motion must return to zero instead of
        // keeping the last value.
        RenderFrame();
        Assert.Equal(0f, MotionOf(walker), 1e-3f);

        // The divisor is the width of the visible area at the distance of the characters: 13
        // degrees is half the field of view, and 9.1 is roughly the distance from the camera. For
        // a square image, the width is about 4.2, and 0.1 units become 0.024.
        float ToScreenFraction(float distance) => distance / (2f * MathF.Tan(13f * Mathf.Deg2Rad) * 9.1f * Width / Height);

        float MotionOf(Transform character)
        {
            // The pixel follows from the current position, so the character must not move between
            // rendering and this call.
            Vector3 chest = camera.WorldToScreenPoint(character.position + Vector3.up * 1.1f);
            return PixelOf(motion, (int)chest.x, (int)chest.y).r;
        }
    }

    /// <summary>
    /// Copies a texture of the render graph into one that the test owns and can read after the
    /// frame.
    /// </summary>
    sealed class TextureReader(string texture, RenderTexture copy) : INBRPRenderFeature
    {
        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
            graph.AddRenderPass<ReaderData>("Reader", InjectPoint.RenderPostEffect, SetUp, Render);

        void SetUp(PassSetUpContext ctx, ref ReaderData data)
        {
            // The copy is not a resource of the graph, so no other pass depends on this one and it
            // must be kept explicitly.
            ctx.pass.AvoidCull = true;
            // Declares the texture as an input and stores its handle in the pass data, from which
            // Render takes it.
            data.source = ctx.pass.InputTexture(texture);
        }

        void Render(PassRenderContext ctx, ref ReaderData data) => ctx.cmd.Blit(ctx.pass.GetGraphicIdentier(data.source), copy);

        struct ReaderData
        {
            public ResourceProxy source;
        }
    }
}
