using Engine;
using Engine.Timelines;
using GameTests.Effects;
using NimbraRenderer;
using VoskEngine;
using Object = Engine.Object;

namespace GameTests.Timelines;

/// <summary>Tests a cut-in that lasts one second and has a camera and a character.</summary>
public sealed class TimelineHelperTests : EffectTest
{
    static readonly Vector3 home = new(1f, 2f, 3f);

    readonly Camera main;
    readonly TimelineHelper helper;
    readonly SceneObject template;
    readonly SceneObject figure;

    public TimelineHelperTests()
    {
        (template, figure) = (new("Cutin"), new("Figure"));
        main = new SceneObject("Main") { tag = "MainCamera" }.AddComponent<Camera>();
        main.cullingMask = 5;
        main.transform.position = home;
        helper = new SceneObject("Place").AddComponent<TimelineHelper>();
        helper.transform.position = new(0f, 0f, 10f);

        SceneObject eye = new("Eye");
        eye.transform.SetParent(template.transform);
        eye.transform.localPosition = new(0f, 1f, 0f);
        eye.AddComponent<Camera>();
        figure.SetActive(false);
        template.SetActive(false);
        TimelineDirector director = template.AddComponent<TimelineDirector>();
        director.asset = new()
        {
            tracks =
            [
                new ActivationTrack { name = "Figure", clips = [new() { duration = 1, asset = new ActivationPlayableAsset() }] },
            ],
        };
        director.SetBinding("Figure", figure);
        CutinAsset.enable = true;
    }

    [Fact]
    public void TheCutinHasThePictureUntilItEndsAlsoWhileTheGameStandsStill()
    {
        Time.timeScale = 0f;
        var late = new SceneObject("Late", active: false);
        late.transform.SetParent(template.transform);
        late.AddComponent<ParticleSystem>();
        late.AddComponent<Animator>();
        helper.Setup(template, autoPlay: true);
        late = helper.timelineObject!.transform.Find("Late")!.sceneObject;
        Assert.Equal(AnimatorUpdateMode.UnscaledTime, late.GetComponent<Animator>()!.updateMode);
        Assert.True(late.GetComponent<ParticleSystem>()!.main.useUnscaledTime);
        for (int round = 0; round < 2; round++)
        {
            Frame.Run(0.25);
            Camera eye = CutinCamera;
            Assert.Equal((true, 0, true), (helper.IsInPlaystate(), main.cullingMask.value, figure.activeSelf));
            Assert.Equal((1f, (int)LayerMask.GetMask("Cutin"), true), (eye.depth, eye.cullingMask.value, eye.isActiveAndEnabled));
            AssertNear(new(0f, 1f, 10f), eye.transform.position);
            Assert.False(CutinAsset.enable);
            for (int i = 0; i < 4; i++)
                Frame.Run(0.25);
            Assert.True(helper.IsInPlaystate());
            Frame.Run(0.25);
            AssertGivenBack();
            helper.Play();
        }
        // Only the transition of the camera to the cut-in depends on the game time.
        helper.inOutSpeed = 4f;
        helper.Play();
        foreach (float speed in (float[])[0f, 1f])
        {
            Time.timeScale = speed;
            for (int i = 0; i < 2; i++)
                Frame.Run(0.125);
            Assert.Equal(speed > 0f, helper.IsInPlaystate());
        }
    }

    [Theory]
    [InlineData("skipped")]
    [InlineData("skipped, without a way back")]
    [InlineData("replaced")]
    [InlineData("covered")]
    [InlineData("played again")]
    [InlineData("switched off")]
    [InlineData("destroyed")]
    [InlineData("without its template's copy")]
    public void WhicheverWayItIsLeftEverythingIsGivenBack(string how)
    {
        foreach (float speed in (float[])[-1f, 4f])
        {
            TimelineHelper left = new SceneObject("Left").AddComponent<TimelineHelper>();
            left.inOutSpeed = speed;
            left.Setup(template, autoPlay: true);
            for (int i = 0; i < 4; i++)
                Frame.Run(0.125);
            Assert.Equal((true, 0, true), (left.IsInPlaystate(), main.cullingMask.value, figure.activeSelf));
            Assert.Equal(speed > 0f, main.transform.position != home);
            if (how == "skipped, without a way back")
                left.inOutSpeed = 0f;
            if (how.StartsWith("skipped"))
                left.SkipTimeline();
            else if (how == "replaced")
                left.Setup(template);
            else if (how == "covered")
                left.FadeInBlack();
            else if (how == "played again")
                left.Play();
            else if (how == "switched off")
                left.sceneObject.SetActive(false);
            else if (how == "destroyed")
                Object.Destroy(left.sceneObject);
            else
                Object.Destroy(left.timelineObject);
            if (how == "played again")
                AssertGivenBack();
            for (int i = 0; i < 20; i++)
                Frame.Run(0.125);
            AssertGivenBack();
            Object.Destroy(left.sceneObject);
        }
    }

    [Fact]
    public void TwoCutinsAtOnceGiveTheCameraItsOwnMaskBack()
    {
        TimelineHelper other = new SceneObject("Other").AddComponent<TimelineHelper>();
        helper.Setup(template, true);
        other.Setup(template, true);
        Frame.Run(0.1);
        helper.SkipTimeline();
        Assert.Equal(0, main.cullingMask.value);
        // For example, a photo mode copies the camera. Nothing would restore the culling mask of the copy.
        Assert.Equal(5, Object.Instantiate(main).cullingMask.value);
        other.SkipTimeline();
        Assert.Equal(5, main.cullingMask.value);
    }

    [Fact]
    public void AMainCameraThatComesDuringACutinWaitsForItsEnd()
    {
        helper.Setup(template, true);
        Frame.Run(0.1);
        main.sceneObject.SetActive(false);
        Camera next = new SceneObject("Next") { tag = "MainCamera" }.AddComponent<Camera>();
        next.cullingMask = 7;
        Frame.Run(0.1);
        Assert.Equal((5, 0), (main.cullingMask.value, next.cullingMask.value));
        helper.SkipTimeline();
        Assert.Equal(7, next.cullingMask.value);
    }

    /// <summary>The next cut-in starts, or the current one is destroyed, while the camera moves.</summary>
    [Theory]
    [InlineData(true, false)]
    [InlineData(false, true)]
    [InlineData(true, true)]
    public void ACameraOnItsWayComesHomeInTheEnd(bool isNext, bool isLost)
    {
        TimelineHelper other = new SceneObject("Other").AddComponent<TimelineHelper>();
        (helper.inOutSpeed, other.inOutSpeed) = (2f, 2f);
        helper.Setup(template, true);
        Frame.Run(0.25);
        Assert.NotEqual(home, main.transform.position);
        if (isLost)
            Object.Destroy(isNext ? helper.sceneObject : helper.timelineObject);
        if (isNext)
            other.Setup(template, true);
        for (int i = 0; i < 30; i++)
            Frame.Run(0.125);
        AssertNear(home, main.transform.position);
    }

    [Fact]
    public void TheCameraGoesThereThatIsTheMainOneWhenItBegins()
    {
        helper.Setup(template);
        main.tag = "Untagged";
        Camera next = new SceneObject("Next") { tag = "MainCamera" }.AddComponent<Camera>();
        helper.inOutSpeed = 2f;
        helper.Play();
        Frame.Run(0.25);
        Assert.Equal(home, main.transform.position);
        AssertNear(new(0f, 0f, 3.5f), next.transform.position);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void ACameraComesHomeToARigThatHasMovedMeanwhile(bool isBrokenOff)
    {
        Transform rig = new SceneObject("Rig").transform;
        main.transform.SetParent(rig);
        helper.inOutSpeed = 4f;
        helper.Setup(template, autoPlay: true);
        for (int i = 0; i < 20; i++)
        {
            rig.position += Vector3.right;
            rig.Rotate(Vector3.up * 9f);
            if (isBrokenOff && i == 3)
                Object.Destroy(helper.sceneObject);
            Frame.Run(0.125);
        }
        AssertNear(home, main.transform.localPosition);
        AssertNear(rig.forward, main.transform.forward);
    }

    [Fact]
    public void BetweenTwoScenesACutinWaitsForAPicture()
    {
        helper.Setup(template, true);
        Object.DestroyImmediate(main.sceneObject);
        Frame.Run(0.1);
        TimelineHelper late = new SceneObject("Late").AddComponent<TimelineHelper>();
        late.Setup(template, true);
        Frame.Run(0.1);
        Assert.False(late.timelineObject!.activeSelf);
        new SceneObject("Next") { tag = "MainCamera" }.AddComponent<Camera>();
        Frame.Run(0.1);
        Assert.True(helper.IsInPlaystate() && late.IsInPlaystate());
    }

    [Fact]
    public void ALoadThatNobodyWaitsForIsGivenBack()
    {
        helper.Setup(Spark, true);
        helper.Setup(Fire, true);
        Settle();
        Assert.Equal((0, 1, 1), (HoldersOf(Spark), HoldersOf(Fire), Shown));
        Object.Destroy(helper.sceneObject);
        Settle();
        Assert.Equal((0, 0), (HoldersOf(Fire), Shown));

        var unseen = new SceneObject("Unseen", active: false);
        unseen.AddComponent<TimelineHelper>().Setup(Fire);
        Settle();
        Object.Destroy(unseen);
        Settle();
        Assert.Equal((0, 0), (HoldersOf(Fire), Shown));
    }

    [Fact]
    public void TheVeilIsThereFromTheCallUntilTheOther()
    {
        CutinAsset.enable = false;
        helper.FadeOutBlack();
        helper.FadeInBlack();
        Frame.Run(0.1);
        Assert.True(CutinAsset.enable);
        helper.FadeOutBlack();
        Frame.Run(0.1);
        Assert.False(CutinAsset.enable);
        // The veil hides the loading of a cut-in that does not exist.
        helper.FadeInBlack();
        Frame.Run(0.1);
        helper.Setup("cutins/Missing.json", true);
        Settle();
        TakeProblem();
        Assert.False(CutinAsset.enable);
        // The veil is also removed if the loaded cut-in is not played.
        helper.FadeInBlack();
        Frame.Run(0.1);
        helper.Setup(template);
        helper.FadeOutBlack();
        Assert.False(CutinAsset.enable);
        helper.FadeInBlack();
        Frame.Run(0.1);
        Object.Destroy(helper.sceneObject);
        Frame.Run(0.1);
        Assert.False(CutinAsset.enable);
    }

    public override void Dispose()
    {
        Time.timeScale = 1f;
        base.Dispose();
    }

    Camera CutinCamera => helper.timelineObject!.GetComponentInChildren<Camera>()!;

    void AssertGivenBack()
    {
        Assert.Equal((5, false), (main.cullingMask.value, figure.activeSelf));
        AssertNear(home, main.transform.position);
        Assert.Single(Camera.allCameras);
    }
}
