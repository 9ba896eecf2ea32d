/*
 * Plays cut-ins through TimelineHelper and checks that the main camera and the scene return to
 * their former state however a cut-in ends. The constructor builds an inactive template with its
 * own camera, a bound character and a one-second activation track; Setup works on a copy of it,
 * reachable as timelineObject. A test then advances time with Frame.Run and reads the main
 * camera's culling mask and position, the character's active flag and the static
 * CutinAsset.enable. AssertStateIsRestored holds the common end condition. Time.timeScale is also
 * static, so Dispose resets it for later tests.
 */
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
    /// <summary>
    /// Differs from the origin and from the helper's place, so a camera left at either of them
    /// fails the comparison.
    /// </summary>
    static readonly Vector3 mainCameraPosition = new(1f, 2f, 3f);

    readonly Camera mainCamera;
    readonly TimelineHelper helper;
    readonly SceneObject template;
    readonly SceneObject character;

    public TimelineHelperTests()
    {
        (template, character) = (new("Cutin"), new("Figure"));
        mainCamera = new SceneObject("Main") { tag = "MainCamera" }.AddComponent<Camera>();
        // A cut-in hides the main camera by setting this mask to 0. The value 5 is what must come
        // back afterwards.
        mainCamera.cullingMask = 5;
        mainCamera.transform.position = mainCameraPosition;
        helper = new SceneObject("Place").AddComponent<TimelineHelper>();
        // The copy is placed here, so the cut-in camera, 1 above its root, is expected at (0, 1,
        // 10).
        helper.transform.position = new(0f, 0f, 10f);

        SceneObject cutinCameraObject = new("Eye");
        cutinCameraObject.transform.SetParent(template.transform);
        cutinCameraObject.transform.localPosition = new(0f, 1f, 0f);
        cutinCameraObject.AddComponent<Camera>();
        // The character starts inactive, so that an active character proves that the activation
        // track is running.
        character.SetActive(false);
        // The template stays inactive, so its own camera is not among Camera.allCameras when
        // AssertStateIsRestored demands a single one.
        template.SetActive(false);
        TimelineDirector director = template.AddComponent<TimelineDirector>();
        director.asset = new()
        {
            tracks =
            [
                new ActivationTrack { name = "Figure", clips = [new() { duration = 1, asset = new ActivationPlayableAsset() }] },
            ],
        };
        // The key must equal the track's name. The character is not a child of the template, so
        // the copy acts on this same object and the tests can watch it.
        director.SetBinding("Figure", character);
        // Starts as true so that the later check for false shows that a playing cut-in has cleared
        // it.
        CutinAsset.enable = true;
    }

    [Fact]
    public void CutinControlsViewUntilItsEndAtAnyTimeScale()
    {
        // With the game time stopped, the cut-in can only advance by unscaled time.
        Time.timeScale = 0f;
        // Animators and particle systems in inactive children must be switched to unscaled time
        // too, since a track may activate them later.
        var inactiveChild = new SceneObject("Late", active: false);
        inactiveChild.transform.SetParent(template.transform);
        inactiveChild.AddComponent<ParticleSystem>();
        inactiveChild.AddComponent<Animator>();
        helper.Setup(template, autoPlay: true);
        // From here on, the variable refers to the child in the helper's copy; the template's
        // child is not examined.
        inactiveChild = helper.timelineObject!.transform.Find("Late")!.sceneObject;
        Assert.Equal(AnimatorUpdateMode.UnscaledTime, inactiveChild.GetComponent<Animator>()!.updateMode);
        Assert.True(inactiveChild.GetComponent<ParticleSystem>()!.main.useUnscaledTime);
        // The second pass starts from the Play call at the end of the first one and shows that the
        // same copy can be played repeatedly.
        for (int iteration = 0; iteration < 2; iteration++)
        {
            Frame.Run(0.25);
            Camera cutinCamera = CutinCamera;
            Assert.Equal((true, 0, true), (helper.IsInPlaystate(), mainCamera.cullingMask.value, character.activeSelf));
            Assert.Equal(
                (1f, (int)LayerMask.GetMask("Cutin"), true),
                (cutinCamera.depth, cutinCamera.cullingMask.value, cutinCamera.isActiveAndEnabled)
            );
            AssertNear(new(0f, 1f, 10f), cutinCamera.transform.position);
            Assert.False(CutinAsset.enable);
            // These four frames bring the total to 1.25 s, and the cut-in still counts as playing.
            // The sixth frame, at 1.5 s, must end it and restore everything.
            for (int i = 0; i < 4; i++)
                Frame.Run(0.25);
            Assert.True(helper.IsInPlaystate());
            Frame.Run(0.25);
            AssertStateIsRestored();
            helper.Play();
        }
        // Only the transition of the camera to the cut-in depends on the game time.
        helper.inOutSpeed = 4f;
        helper.Play();
        // The order matters: two frames at time scale 0 must leave the cut-in waiting, then two
        // frames at scale 1 give 0.25 s of game time, which is enough at speed 4 to begin it.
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
    public void StateIsRestoredHoweverCutinEnds(string endCause)
    {
        // A negative speed leaves the main camera in place, while 4 moves it towards the cut-in.
        // Each cause of the end is tested with both, because only the second has a position to
        // restore.
        foreach (float speed in (float[])[-1f, 4f])
        {
            TimelineHelper endedHelper = new SceneObject("Left").AddComponent<TimelineHelper>();
            endedHelper.inOutSpeed = speed;
            endedHelper.Setup(template, autoPlay: true);
            // Half a second passes, so the cut-in is interrupted in the middle of its one-second
            // track, after any transition.
            for (int i = 0; i < 4; i++)
                Frame.Run(0.125);
            Assert.Equal((true, 0, true), (endedHelper.IsInPlaystate(), mainCamera.cullingMask.value, character.activeSelf));
            Assert.Equal(speed > 0f, mainCamera.transform.position != mainCameraPosition);
            // The speed becomes 0 only after the camera has moved, so no gradual return is
            // possible and the position must be restored at once.
            if (endCause == "skipped, without a way back")
                endedHelper.inOutSpeed = 0f;
            if (endCause.StartsWith("skipped"))
                endedHelper.SkipTimeline();
            else if (endCause == "replaced")
                endedHelper.Setup(template);
            else if (endCause == "covered")
                endedHelper.FadeInBlack();
            else if (endCause == "played again")
                endedHelper.Play();
            else if (endCause == "switched off")
                endedHelper.sceneObject.SetActive(false);
            else if (endCause == "destroyed")
                Object.Destroy(endedHelper.sceneObject);
            else
                Object.Destroy(endedHelper.timelineObject);
            // Play must first undo the running cut-in, within the same call. Otherwise the new run
            // would take the hidden, moved camera for the normal state.
            if (endCause == "played again")
                AssertStateIsRestored();
            // These 2.5 s leave enough time for the camera's way back and, after "played again",
            // for the whole second run.
            for (int i = 0; i < 20; i++)
                Frame.Run(0.125);
            AssertStateIsRestored();
            Object.Destroy(endedHelper.sceneObject);
        }
    }

    [Fact]
    public void CullingMaskIsRestoredAfterOverlappingCutins()
    {
        // Both cut-ins hide the same camera. If the second one remembered the mask it found, it
        // would later restore 0 instead of 5.
        TimelineHelper other = new SceneObject("Other").AddComponent<TimelineHelper>();
        helper.Setup(template, true);
        other.Setup(template, true);
        Frame.Run(0.1);
        helper.SkipTimeline();
        // The first cut-in has ended, but the second still needs the camera hidden.
        Assert.Equal(0, mainCamera.cullingMask.value);
        // For example, a photo mode copies the camera. Nothing would restore the culling mask of the copy.
        Assert.Equal(5, Object.Instantiate(mainCamera).cullingMask.value);
        other.SkipTimeline();
        Assert.Equal(5, mainCamera.cullingMask.value);
    }

    [Fact]
    public void NewMainCameraIsHiddenUntilCutinEnds()
    {
        helper.Setup(template, true);
        Frame.Run(0.1);
        // The main camera changes during the cut-in: the old one must get its mask 5 back although
        // it is inactive, and the new one must be hidden with its own mask 7 remembered.
        mainCamera.sceneObject.SetActive(false);
        Camera newCamera = new SceneObject("Next") { tag = "MainCamera" }.AddComponent<Camera>();
        newCamera.cullingMask = 7;
        Frame.Run(0.1);
        Assert.Equal((5, 0), (mainCamera.cullingMask.value, newCamera.cullingMask.value));
        helper.SkipTimeline();
        Assert.Equal(7, newCamera.cullingMask.value);
    }

    /// <summary>The next cut-in starts, or the current one is destroyed, while the camera moves.</summary>
    [Theory]
    [InlineData(true, false)]
    [InlineData(false, true)]
    [InlineData(true, true)]
    public void CameraReturnsAfterInterruptedTransition(bool startsNext, bool destroysCutin)
    {
        TimelineHelper other = new SceneObject("Other").AddComponent<TimelineHelper>();
        (helper.inOutSpeed, other.inOutSpeed) = (2f, 2f);
        helper.Setup(template, true);
        // A quarter of a second at speed 2 leaves the camera between its own position and the
        // cut-in.
        Frame.Run(0.25);
        Assert.NotEqual(mainCameraPosition, mainCamera.transform.position);
        // If another cut-in follows, the whole first helper is destroyed, otherwise only its copy
        // of the template. In both cases the object that was moving the camera can no longer
        // finish normally.
        if (destroysCutin)
            Object.Destroy(startsNext ? helper.sceneObject : helper.timelineObject);
        if (startsNext)
            other.Setup(template, true);
        // After 3.75 s the camera must be at its first position, not at the intermediate point
        // where the second transition took it over.
        for (int i = 0; i < 30; i++)
            Frame.Run(0.125);
        AssertNear(mainCameraPosition, mainCamera.transform.position);
    }

    [Fact]
    public void TransitionMovesCurrentMainCamera()
    {
        helper.Setup(template);
        // The tag moves to another camera between Setup and Play, so the camera must be looked up
        // when the transition starts, not during Setup.
        mainCamera.tag = "Untagged";
        Camera newCamera = new SceneObject("Next") { tag = "MainCamera" }.AddComponent<Camera>();
        helper.inOutSpeed = 2f;
        helper.Play();
        Frame.Run(0.25);
        Assert.Equal(mainCameraPosition, mainCamera.transform.position);
        // The new camera starts at the origin and has covered 3.5 of the 10 units to the helper.
        // Its height is still 0, so it heads for the helper's place, not for the cut-in camera at
        // height 1.
        AssertNear(new(0f, 0f, 3.5f), newCamera.transform.position);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void CameraReturnsToItsPositionOnMovingRig(bool isInterrupted)
    {
        Transform rig = new SceneObject("Rig").transform;
        mainCamera.transform.SetParent(rig);
        helper.inOutSpeed = 4f;
        helper.Setup(template, autoPlay: true);
        // The rig moves by 1 and turns by 9 degrees in each frame, 180 degrees in all. A return to
        // a stored world position would therefore miss the camera's place on the rig.
        for (int i = 0; i < 20; i++)
        {
            rig.position += Vector3.right;
            rig.Rotate(Vector3.up * 9f);
            if (isInterrupted && i == 3)
                Object.Destroy(helper.sceneObject);
            Frame.Run(0.125);
        }
        // The rig was at the origin when the camera was attached, so the local position equals the
        // initial world position.
        AssertNear(mainCameraPosition, mainCamera.transform.localPosition);
        AssertNear(rig.forward, mainCamera.transform.forward);
    }

    [Fact]
    public void CutinWaitsForMainCamera()
    {
        helper.Setup(template, true);
        // The camera disappears after Setup but before the first frame, so the first helper has to
        // wait as well as the second, which is set up without any camera.
        Object.DestroyImmediate(mainCamera.sceneObject);
        Frame.Run(0.1);
        TimelineHelper secondHelper = new SceneObject("Late").AddComponent<TimelineHelper>();
        secondHelper.Setup(template, true);
        Frame.Run(0.1);
        Assert.False(secondHelper.timelineObject!.activeSelf);
        new SceneObject("Next") { tag = "MainCamera" }.AddComponent<Camera>();
        Frame.Run(0.1);
        Assert.True(helper.IsInPlaystate() && secondHelper.IsInPlaystate());
    }

    [Fact]
    public void ReplacedCutinLoadIsReleased()
    {
        helper.Setup(Spark, true);
        // The second Setup comes while the first load is still pending. The abandoned effect must
        // not keep a reference or create an object when its load completes.
        helper.Setup(Fire, true);
        WaitForLoads();
        Assert.Equal((0, 1, 1), (ReferenceCount(Spark), ReferenceCount(Fire), EffectCount));
        Object.Destroy(helper.sceneObject);
        WaitForLoads();
        Assert.Equal((0, 0), (ReferenceCount(Fire), EffectCount));

        // An object that was never active must also release its loaded cut-in when it is
        // destroyed.
        var inactiveObject = new SceneObject("Unseen", active: false);
        inactiveObject.AddComponent<TimelineHelper>().Setup(Fire);
        WaitForLoads();
        Object.Destroy(inactiveObject);
        WaitForLoads();
        Assert.Equal((0, 0), (ReferenceCount(Fire), EffectCount));
    }

    [Fact]
    public void BlackScreenLastsUntilFadeOut()
    {
        CutinAsset.enable = false;
        // Fading out without a preceding fade-in must not cancel the fade-in that follows in the
        // same frame.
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
        WaitForLoads();
        // Takes the problem reported for the missing cut-in, which is expected here.
        TakeProblem();
        Assert.False(CutinAsset.enable);
        // The veil is also removed if the loaded cut-in is not played.
        helper.FadeInBlack();
        Frame.Run(0.1);
        helper.Setup(template);
        helper.FadeOutBlack();
        // No frame runs between the fade-out and this check, so the veil must be gone immediately.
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

    /// <summary>
    /// Searches the helper's copy, so it can be used only after Setup has created timelineObject.
    /// </summary>
    Camera CutinCamera => helper.timelineObject!.GetComponentInChildren<Camera>()!;

    void AssertStateIsRestored()
    {
        Assert.Equal((5, false), (mainCamera.cullingMask.value, character.activeSelf));
        AssertNear(mainCameraPosition, mainCamera.transform.position);
        // Only the main camera may remain enabled; a leftover cut-in camera would be a second
        // entry.
        Assert.Single(Camera.allCameras);
    }
}
