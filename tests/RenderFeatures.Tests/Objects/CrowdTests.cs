using Baking;
using Engine;
using Engine.Rendering;
using NimbraRenderer;
using PipelineTests;
using Tests;
using VoskPallad;

namespace RenderFeaturesTests.Objects;

/// <summary>Compares villagers with animators with the instanced characters of a crowd.</summary>
public class CrowdTests : PipelineTest
{
    const string Folder = "Assets/Package/people/";

    static readonly string[] people = ["Farmer", "Baker", "Smith", "Weaver"];

    readonly Camera camera;

    public CrowdTests()
    {
        AddSun(40f, 30f);
        AddBox(new(0f, -0.5f, 0f), new(20f, 1f, 20f), new(0.4f, 0.4f, 0.3f));
        camera = AddCamera(new(0f, 2.4f, -9f), new(0f, 0.9f, 0f));
        camera.fieldOfView = 26f;
    }

    static SceneObject Add(string file, int place)
    {
        SceneObject person = Engine.Object.Instantiate(Resources.Load<SceneObject>(Folder + file + ".json")!);
        person.transform.position = new(place * 1.1f - 1.65f, 0f, 0f);
        person.transform.rotation = Quaternion.Euler(0f, 150f, 0f);
        return person;
    }

    static string ClipOf(int place) => place % 2 == 0 ? "Move" : "State2";

    static void AddSingle(int place)
    {
        Animator animator = Add(people[place], place).GetComponent<Animator>()!;
        animator.Stop();
        animator.Play(ClipOf(place), 0, 0.3f);
        animator.Evaluate(0f);
    }

    static void AddToCrowd(int place, string animations = "Villager")
    {
        AnimationInstance figure = Add("crowd/" + people[place], place).GetComponent<AnimationInstance>()!;
        figure.protoTypeName = animations;
        Engine.Frame.Run(0.0);
        figure.PlayAnimation(figure.FindAnimationInfo(TextHash.Of(ClipOf(place))));
        figure.curFrame = 0.3f * (figure.GetCurrentAnimationInfo()!.totalFrame - 1);
    }

    static byte[] Picture()
    {
        // Objects that were added during the first frame are complete in the second one.
        RenderFrame();
        RenderFrame();
        return PictureFile.Decode(ScreenCapture.Picture(Device.Screen))!.Texels;
    }

    static double Difference(byte[] a, byte[] b) => a.Zip(b, static (x, y) => Math.Abs(x - y)).Average();

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void LookLikeSingleFigures(bool isNight)
    {
        if (isNight)
        {
            SceneObject.FindComponent<Light>()!.intensity = 0.02f;
            for (int i = 0; i < 2; i++)
            {
                Light lamp = new SceneObject("Lamp").AddComponent<Light>();
                lamp.transform.position = new(i * 3f - 1.5f, 2f, -2f);
                (lamp.type, lamp.range, lamp.intensity) = (LightType.Point, 8f, 8f);
            }
        }
        byte[] nobody = Picture();
        for (int i = 0; i < people.Length; i++)
            AddSingle(i);
        byte[] single = Picture();
        foreach (Animator person in SceneObject.FindComponents<Animator>())
            Engine.Object.Destroy(person.sceneObject);
        for (int i = 0; i < people.Length; i++)
            AddToCrowd(i);
        byte[] crowd = Picture();
        double wanted = Difference(single, nobody);
        Assert.True(wanted > 1, "No character is visible.");
        Assert.InRange(Difference(single, crowd) / wanted, 0, 0.35);

        if (isNight)
            return;
        // Characters of the crowd cast shadows.
        AnimationInstanceMgr.Instance.SetShadowEnable(false);
        Assert.True(Difference(Picture(), crowd) > wanted * 0.05, "The crowd casts no shadows.");
    }

    /// <summary>Poses are blended either in the vertex shader or beforehand for each character.</summary>
    [Fact]
    public void WhoeverBlendsTheirPosesTheyLookTheSame()
    {
        using TestFiles files = [];
        files.Add("AnimationTexture/Others.bytes", Resources.Load<TextAsset>("AnimationTexture/Villager.bytes")!.bytes);
        byte[] nobody = Picture();
        AddToCrowd(1);
        AddToCrowd(2);
        byte[] crowd = Picture();
        foreach (AnimationInstance figure in SceneObject.FindComponents<AnimationInstance>())
            Engine.Object.Destroy(figure.sceneObject);
        AnimationInstanceMgr.Instance.blendsPoses ^= true;
        AddToCrowd(1, "Others");
        AddToCrowd(2, "Others");
        Assert.InRange(Difference(Picture(), crowd) / Difference(crowd, nobody), 0, 0.01);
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
    public void ShadowsAreWholeWhereTheyAreToCostLittle(float sunHeight, float sunDirection, float roof)
    {
        SceneObject.FindComponent<Light>()!.transform.rotation = Quaternion.Euler(sunHeight, sunDirection, 0f);
        AddBox(new(0f, -0.5f, 0f), new(80f, 1f, 80f), Color.gray);
        camera.fieldOfView = 50f;
        for (int i = 0; i < 63; i++)
            Add("crowd/" + people[i % 4], 0).transform.position = new(i % 7 * 4f - 12f, roof, i / 7 * 4f - 18f);
        byte[] whole = Picture();
        config.m_CoarseDistance = 1000f;
        Assert.Equal(0, Difference(Picture(), whole), 0.001);
        AnimationInstanceMgr.Instance.SetShadowEnable(false);
        Assert.True(Difference(Picture(), whole) > 0.1, "The crowd casts no shadows.");
    }

    /// <summary>Effects that read the scene depth would otherwise see the objects behind the characters.</summary>
    [Fact]
    public void TheDepthOfTheSceneHasThem()
    {
        RenderTexture depth = new(Width, Height, 0, GraphicsFormat.R32G32B32A32_SFloat);
        config.m_RendererFeatures.OfType<RenderFeatureCopyDepth>().Single().m_UseDepthLayers = LayerMask.All;
        config.m_RendererFeatures.Add(new Reader(RTNameConst.DepthTexture, depth));
        AddToCrowd(1);
        RenderFrame();
        RenderFrame();
        Transform person = SceneObject.FindComponent<AnimationInstance>()!.transform;
        Vector3 chest = camera.WorldToScreenPoint(person.position + Vector3.up * 1.1f);
        float seen = PixelOf(depth, (int)chest.x, (int)chest.y).r;
        Engine.Object.Destroy(person.sceneObject);
        RenderFrame();
        Assert.True(seen < PixelOf(depth, (int)chest.x, (int)chest.y).r);
    }

    [Fact]
    public void EachCameraSeesThemThatShowsTheirLayer()
    {
        byte[] nobody = Picture();
        for (int i = 0; i < people.Length; i++)
            AddToCrowd(i);
        Camera second = AddCamera(camera.transform.position, new(0f, 0.9f, 0f));
        (second.fieldOfView, second.depth) = (camera.fieldOfView, camera.depth + 1);
        byte[] seen = Picture();
        Assert.True(Difference(seen, nobody) > 1, "The second camera does not show the crowd.");
        second.cullingMask = LayerMask.GetMask("Default");
        foreach (AnimationInstance figure in SceneObject.FindComponents<AnimationInstance>())
            figure.sceneObject.layer = LayerMask.NameToLayer("UI");
        Assert.True(
            Difference(Picture(), nobody) < 0.1,
            "The second camera shows characters on a layer that its culling mask excludes."
        );
    }

    /// <summary>An animation can move a character far away from the position of its object.</summary>
    [Fact]
    public void WhoLeapsIntoThePictureIsSeen()
    {
        byte[] nobody = Picture();
        var leap = new AnimationClip { name = "Leap" };
        leap.SetCurve("Hips", "Engine.Transform", "localPosition.x", AnimationCurve.Constant(9f));
        SceneObject single = Add("Smith", 0);
        using TestFiles files = [];
        files.Add("AnimationTexture/Leaper.bytes", AnimationBaker.Bake(single, [leap]));
        Engine.Object.Destroy(single);
        SceneObject leaper = Add("crowd/Smith", 0);
        leaper.GetComponent<AnimationInstance>()!.protoTypeName = "Leaper";
        leaper.transform.SetPositionAndRotation(new(-9f, 0f, 0f), Quaternion.identity);
        Assert.True(Difference(Picture(), nobody) > 0.5);
    }

    /// <summary>Without motion vectors, temporal anti-aliasing leaves trails behind walking characters.</summary>
    [Fact]
    public void WhoWalksHasMotion()
    {
        RenderTexture motion = new(Width, Height, 0, GraphicsFormat.R32G32B32A32_SFloat);
        config.m_RendererFeatures.Add(new Reader(RTNameConst.CameraMotionVectorOutput, motion));
        AddToCrowd(1);
        AddToCrowd(2);
        Transform[] people = [.. SceneObject.FindComponents<AnimationInstance>().Select(static figure => figure.transform)];
        RenderFrame();
        Transform walker = people.MaxBy(static person => person.position.x)!;
        walker.position += new Vector3(0.1f, 0f, 0f);
        RenderFrame();
        Assert.Equal([0f, Across(0.1f)], people.Select(MotionOf).Order(), static (a, b) => Math.Abs(a - b) < 1e-3f);
        RenderFrame();
        Assert.Equal(0f, MotionOf(walker), 1e-3f);

        float Across(float way) => way / (2f * MathF.Tan(13f * Mathf.Deg2Rad) * 9.1f * Width / Height);

        float MotionOf(Transform person)
        {
            Vector3 chest = camera.WorldToScreenPoint(person.position + Vector3.up * 1.1f);
            return PixelOf(motion, (int)chest.x, (int)chest.y).r;
        }
    }

    sealed class Reader(string texture, RenderTexture copy) : INBRPRenderFeature
    {
        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
            graph.AddRenderPass<ReaderData>("Reader", InjectPoint.RenderPostEffect, SetUp, Render);

        void SetUp(PassSetUpContext ctx, ref ReaderData data)
        {
            ctx.pass.AvoidCull = true;
            data.source = ctx.pass.InputTexture(texture);
        }

        void Render(PassRenderContext ctx, ref ReaderData data) => ctx.cmd.Blit(ctx.pass.GetGraphicIdentier(data.source), copy);

        struct ReaderData
        {
            public ResourceProxy source;
        }
    }
}
