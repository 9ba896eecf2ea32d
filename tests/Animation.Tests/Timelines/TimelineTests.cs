/*
 * Tests TimelineDirector with tracks for animation, activation, cameras and nested timelines. A
 * test adds tracks and bindings while the director's object is inactive; activating the object
 * starts the timeline, and Frame.Run moves it on. RecordingAsset writes the start, pauses and end
 * of its clip into the shared list of events, so a test can compare the whole history as one
 * string. Its static callback lets a test stop, pause or seek the director from within such an
 * event. The constructor connects the list for the current test, and Dispose removes the callback.
 */
using Engine;
using Engine.Animation;
using Engine.CameraRig;
using Engine.Playables;
using Engine.Timelines;
using EngineTests;

namespace AnimationTests.Timelines;

public sealed class TimelineTests : EngineTest
{
    readonly TimelineDirector director;
    readonly List<string> events = [];

    public TimelineTests()
    {
        var directorObject = new SceneObject("Director");
        // The object stays inactive so that the timeline doesn't start before a test has added its
        // tracks.
        directorObject.SetActive(false);
        director = directorObject.AddComponent<TimelineDirector>();
        director.asset = new();
        // The recorded clips only know the static field, so it has to point to the list of the
        // current test instance.
        RecordingAsset.Events = events;
    }

    [Theory]
    [InlineData(200)]
    [InlineData(20)]
    [InlineData(3)]
    public void TimelinePlaysEquallyAtAnyFrameRateAndRepeatedly(int framesPerSecond)
    {
        Animator character = TestCharacters.CreateAnimator(
            TestCharacters.CreateController(new State { name = "Rest", motion = TestCharacters.RotatingClip(1f, 5f, 5f) })
        );
        // The clips last one second each and overlap from 1 to 1.5 s, where they blend.
        AddTrack(new AnimationTrack { name = "Figure", clips = [RotationClip(0.5, 0f, 80f), RotationClip(1, 80f, 0f)] });
        // Clip "b" has no length, and at 3 frames per second the time jumps from 1.67 s to 2 s,
        // across the whole of "d". Both must still report their start and end.
        AddTrack(
            new RecordingTrack
            {
                clips =
                [
                    RecordingClip("a", 0, 0.5),
                    RecordingClip("b", 0.5, 0),
                    RecordingClip("c", 0.5, 0.5),
                    RecordingClip("d", 1.9, 0.1),
                ],
            }
        );
        director.SetBinding("Figure", character);
        // The second round checks that a finished timeline starts again from 0 and leaves nothing
        // behind from the first.
        for (int iteration = 0; iteration < 2; iteration++)
        {
            events.Clear();
            // The first frame does not advance the timeline, whatever its duration.
            director.sceneObject.SetActive(true);
            Frame.Run(0.9);
            Assert.Equal((0.0, 5f), (director.time, MathF.Round(character.ArmAngle())));
            float middleAngle = 0f;
            for (int frame = 1; director.isRunning; frame++)
            {
                Frame.Run(1.0 / framesPerSecond);
                // The starting frame isn't counted, so this is the frame that reaches 1 s,
                // whatever the rate.
                if (frame == framesPerSecond)
                    middleAngle = character.ArmAngle();
            }
            Assert.Equal(40f, middleAngle, 0.5f); // half of the first clip, and the start of the second
            Assert.Equal("+a -a +b -b +c -c +d -d", string.Join(' ', events));
            Frame.Run(0.0);
            // After the end, the arm is back in the state of the controller, which holds it at 5
            // degrees.
            Assert.Equal(5f, character.ArmAngle(), 0.1f);
            director.sceneObject.SetActive(false);
        }
    }

    [Theory]
    [InlineData(0.0)]
    [InlineData(0.2)]
    public void TimelineClipsRaiseAllTheirEvents(double ease)
    {
        Animator character = TestCharacters.CreateAnimator(TestCharacters.CreateController(new State { name = "Rest" }));
        // As a double, the length of the clip is slightly more than 0.4.
        AnimationClip clip = TestCharacters.RotatingClip(
            0.4f,
            0f,
            10f,
            false,
            TestCharacters.EventAt(0f, "start"),
            TestCharacters.EventAt(0.4f, "end")
        );
        // The end event at 0.4f lies just behind the clip's duration of 0.4 and must not be lost.
        // With easing, the start event is due while the clip has hardly any weight.
        TimelineClip ClipAt(double start) =>
            new()
            {
                start = start,
                duration = 0.4,
                easeIn = ease,
                asset = new AnimationPlayableAsset { clip = clip },
            };
        AddTrack(new AnimationTrack { name = "Figure", clips = [ClipAt(0), ClipAt(1)] });
        director.SetBinding("Figure", character);
        director.sceneObject.SetActive(true);
        // The first frame stays at 0, so the 12 frames end at 1.65 s, after the second clip is
        // over at 1.4 s.
        for (int i = 0; i < 12; i++)
            Frame.Run(0.15);
        Assert.Equal(["start", "end", "start", "end"], character.ReceivedEvents());
    }

    [Fact]
    public void ClipInsideAnotherReplacesItTemporarily()
    {
        Animator character = TestCharacters.CreateAnimator(TestCharacters.CreateController(new State { name = "Rest" }));
        TimelineClip StaticClip(double start, double duration, float angle) =>
            CreateClip(start, duration, new AnimationPlayableAsset { clip = TestCharacters.RotatingClip(1f, angle, angle) });
        AddTrack(
            new AnimationTrack
            {
                name = "Figure",
                clips = [StaticClip(0, 1, 20f), StaticClip(0.15, 0.2, 40f), StaticClip(0.55, 0.2, 60f)],
            }
        );
        director.SetBinding("Figure", character);
        director.sceneObject.SetActive(true);
        var angles = new List<float>();
        // The frames are at 0, 0.1 and so on up to 0.9 s. Those at 0.2 and 0.3 fall into the clip
        // from 0.15 to 0.35, those at 0.6 and 0.7 into the one from 0.55 to 0.75. The long clip
        // shows before, between and after them.
        for (int i = 0; i < 10; i++)
        {
            Frame.Run(0.1);
            angles.Add(MathF.Round(character.ArmAngle()));
        }
        Assert.Equal([20f, 20f, 40f, 40f, 20f, 20f, 60f, 60f, 20f, 20f], angles);
    }

    [Fact]
    public void SeekSkipsClipsAndEndIsReportedOnce()
    {
        AddTrack(
            new RecordingTrack
            {
                clips = [RecordingClip("long", 0, 5), RecordingClip("short", 1, 1), RecordingClip("late", 3, 2)],
            }
        );
        director.sceneObject.SetActive(true);
        Frame.Run(0.1);
        director.time = 2.5;
        Frame.Run(0.1);
        // The frame after a seek shows exactly the chosen time and does not add its own duration.
        // The clip "short" from 1 to 2 s was jumped over, so it records nothing.
        Assert.Equal((2.5, "+long"), (director.time, string.Join(' ', events)));
        // Two frames of 0.3 s lead to 3.1 s, inside "late". Seeking back to 1.5 s leaves that clip
        // and enters "short", while "long" continues without a new start.
        Frame.Run(0.3);
        Frame.Run(0.3);
        director.time = 1.5;
        Frame.Run(0.1);
        Assert.Equal("+long +late -late +short", string.Join(' ', events));
        director.Stop();
        // Stopping again must not report the ends a second time.
        director.Stop();
        Assert.Equal("+long +late -late +short -long -short", string.Join(' ', events));
    }

    [Fact]
    public void EndOfClipMaySeekBackToRepeatSection()
    {
        int repetitions = 0;
        AddTrack(new RecordingTrack { clips = [RecordingClip("section", 0.5, 0.5), RecordingClip("end", 1.1, 1)] });
        RecordingAsset.OnEvent = text =>
        {
            // The first two ends of the section jump back and the third lets the timeline go on.
            if (text == "-section" && ++repetitions < 3)
                director.time = 0.5;
        };
        director.sceneObject.SetActive(true);
        Frame.Run(0.1);
        // The time beyond the end of the section is kept when it repeats: the fifth step reaches
        // 1.1 s, 0.1 s too far, and continues from 0.6 s. The seventh reaches 1.04 s and continues
        // from 0.54 s, so the tenth ends at 1.2 s, inside the clip "end".
        for (int i = 0; i < 10; i++)
            Frame.Run(0.22);
        // 2.2 seconds have passed, including two repetitions of half a second.
        Assert.Equal(1.2, director.time, 1e-6);
        Assert.Equal("+section -section +section -section +section -section +end", string.Join(' ', events));
        // Stopping from within the end event must not report that end again.
        RecordingAsset.OnEvent = text => director.Stop();
        for (int i = 0; i < 5; i++)
            Frame.Run(0.22);
        Assert.Equal((false, "-end"), (director.isRunning, events[^1]));

        // A timeline that is stopped in the middle starts at 0 the next time.
        RecordingAsset.OnEvent = text => director.time = 0.5;
        director.Play();
        director.time = 0.7;
        Frame.Run(0.1);
        // Stopping ends the section, and its callback seeks to 0.5 s in the middle of the stop.
        // The time must be 0 afterwards all the same.
        director.Stop();
        Assert.Equal(0.0, director.time);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void EndOfLastClipMayRestartTimeline(bool fromBeginning)
    {
        int repetitions = 0;
        AddTrack(new RecordingTrack { clips = [RecordingClip("section", 0.5, 0.5)] });
        RecordingAsset.OnEvent = text =>
        {
            // Only ends of the section are counted, and the third one lets the timeline finish.
            if (text != "-section" || ++repetitions == 3)
                return;
            if (fromBeginning)
                director.Play();
            else
                director.time = 0.5;
        };
        director.sceneObject.SetActive(true);
        int frames = 0;
        for (; director.isRunning; frames++)
            Frame.Run(0.125);
        Assert.Equal("+section -section +section -section +section -section", string.Join(' ', events));
        // The step of 0.125 is exact in binary, so the counts don't depend on rounding. A run from
        // the beginning takes one frame at 0 and eight to reach 1 s, which makes 27 for three
        // runs. From 0.5 s, a repetition takes five frames, one at 0.5 s and four to the end: 9 +
        // 5 + 5 = 19.
        Assert.Equal(fromBeginning ? 27 : 19, frames);
        Assert.False(director.isRunning);
    }

    [Fact]
    public void TrackWithoutTargetIsSkippedAndLogged()
    {
        SceneObject destroyedTarget = new("gone"),
            target = new("shown");
        target.SetActive(false);
        // This track could not be read.
        AddTrack(null!);
        // No binding is set for this name, which must be logged without keeping the other tracks
        // from playing.
        AddTrack(new AnimationTrack { name = "Nobody", clips = [RotationClip(0, 0f, 80f)] });
        AddTrack(new ActivationTrack { name = "Gone", clips = [ActivationClip(0, 1)] });
        // The second clip has no asset and must not disturb the first.
        AddTrack(new ActivationTrack { name = "Shown", clips = [ActivationClip(0.5, 1), new() { start = 4 }] });
        director.SetBinding("Gone", destroyedTarget);
        director.SetBinding("Shown", target);
        director.sceneObject.SetActive(true);
        Frame.Run(0.1);
        Assert.Contains("\"Nobody\" is not bound to an object of type Animator", TakeProblem());
        // The target disappears while its clip from 0 to 1 s is active, so the track has to cope
        // with losing it halfway.
        Engine.Object.Destroy(destroyedTarget);
        // This frame is at 0.3 s, before the clip starts at 0.5 s, and the next one at 0.6 s is
        // inside it.
        Frame.Run(0.3);
        Assert.False(target.activeSelf);
        Frame.Run(0.3);
        Assert.True(target.activeSelf);
        // If the timeline is stopped early, the object returns to its previous state.
        director.sceneObject.SetActive(false);
        Assert.False(target.activeSelf);
    }

    [Fact]
    public void OverlappingTimelinesRestoreObjectState()
    {
        var target = new SceneObject("shown");
        target.SetActive(false);
        AddTrack(new ActivationTrack { name = "Shown", clips = [ActivationClip(0, 1)] });
        director.SetBinding("Shown", target);
        // The copy is made before the timeline starts, so it is inactive as well. The target is
        // not part of the copied object, so both timelines control the same one.
        SceneObject next = Engine.Object.Instantiate(director.sceneObject);
        director.sceneObject.SetActive(true);
        Frame.Run(0.1);
        next.SetActive(true);
        Frame.Run(0.1);
        director.Stop();
        // The first timeline must not hide the target while the second still shows it.
        Assert.True(target.activeSelf);
        next.SetActive(false);
        // The second timeline found the target already active. It must return to the state from
        // before the first timeline, not to the one that the second found.
        Assert.False(target.activeSelf);
    }

    [Fact]
    public void CopyOfRunningTimelineRestoresOriginalState()
    {
        var target = new SceneObject("shown");
        // As a child of the director, the target is copied with it, and the binding of the copy
        // leads to the copied child.
        target.transform.SetParent(director.transform, false);
        target.SetActive(false);
        AddTrack(new ActivationTrack { name = "Shown", clips = [ActivationClip(0, 1)] });
        director.SetBinding("Shown", target);
        director.sceneObject.SetActive(true);
        Frame.Run(0.1);
        // The target is active at this moment only because the clip shows it. The copy has to take
        // over the remembered inactive state, or its target would stay visible after the stop.
        TimelineDirector copy = Engine.Object.Instantiate(director);
        Frame.Run(0.1);
        SceneObject copiedTarget = copy.transform.Find("shown")!.sceneObject;
        Assert.True(copiedTarget.activeSelf);
        copy.Stop();
        Assert.Equal((true, false), (target.activeSelf, copiedTarget.activeSelf));
    }

    [Fact]
    public void TimelineDeactivatingItselfStops()
    {
        // The end of this clip at 0.2 s deactivates the director's own object in the middle of its
        // update. The timeline must then stop and end "a" exactly once, long before that clip
        // would be over.
        AddTrack(new ActivationTrack { name = "Self", clips = [ActivationClip(0, 0.2)] });
        AddTrack(new RecordingTrack { clips = [RecordingClip("a", 0, 1)] });
        director.SetBinding("Self", director.sceneObject);
        director.sceneObject.SetActive(true);
        for (int i = 0; i < 5; i++)
            Frame.Run(0.1);
        Assert.Equal(["+a", "-a"], events);
        Assert.False(director.sceneObject.activeSelf);
    }

    [Fact]
    public void TimelineDestroyedInFirstFrameDoesNotStart()
    {
        var target = new SceneObject("shown");
        target.transform.SetParent(director.transform, false);
        AddTrack(new ActivationTrack { name = "Shown", clips = [ActivationClip(0, 1)] });
        AddTrack(new RecordingTrack { clips = [RecordingClip("a", 0, 1)] });
        director.SetBinding("Shown", target);
        director.sceneObject.SetActive(true);
        // The destruction is requested after the activation but before the first frame, so no clip
        // may start.
        Engine.Object.Destroy(director.sceneObject);
        Frame.Run(0.1);
        Assert.Empty(events);
    }

    [Fact]
    public void ClipStartedDuringPauseIsPaused()
    {
        AddTrack(new RecordingTrack { clips = [RecordingClip("a", 0, 1), RecordingClip("b", 0, 1), RecordingClip("c", 1, 1)] });
        // The pause comes from the start of "a", while "b" has yet to start in the same frame.
        // Both clips start first and are then told about the pause.
        RecordingAsset.OnEvent = text =>
        {
            if (text == "+a")
                director.Pause();
        };
        director.sceneObject.SetActive(true);
        Frame.Run(0.1);
        director.time = 1;
        // Evaluating applies the new time although the timeline is paused. "c" starts and is
        // paused at once.
        director.Evaluate();
        Assert.Equal("+a +b paused paused -a -b +c paused", string.Join(' ', events));
    }

    [Fact]
    public void TimelinePausedAtItsEndStaysThere()
    {
        AddTrack(new RecordingTrack { clips = [RecordingClip("a", 0, 0.5), RecordingClip("b", 0.5, 0)] });
        // The muted track must not count towards the length, which stays 0.5 s instead of 9 s.
        AddTrack(new RecordingTrack { clips = [RecordingClip("c", 0, 9)], muted = true });
        RecordingAsset.OnEvent = text =>
        {
            if (text == "+b")
                director.Pause();
        };
        director.sceneObject.SetActive(true);
        Frame.Run(0.1);
        // The step of 1 s goes far beyond the end, but "b" pauses the timeline there. The time has
        // to stay at 0.5 s, and the timeline must not finish until it is resumed.
        Frame.Run(1);
        Frame.Run(1);
        Assert.Equal((0.5, true), (director.time, director.isPaused));
        director.Play();
        Frame.Run(0.1);
        Assert.False(director.isRunning);
    }

    [Fact]
    public void PausedTimelineResumesAtSameTime()
    {
        AddTrack(new RecordingTrack { clips = [RecordingClip("a", 0, 2)] });
        // With this clock, the timeline moves although the time scale is 0.
        director.clock = PlayableClock.Unscaled;
        Time.timeScale = 0f;
        director.sceneObject.SetActive(true);
        Frame.Run(0.1);
        Frame.Run(0.25);
        director.Pause();
        // This frame passes during the pause and must not count: the time goes from 0.25 s to 0.5
        // s only through the frame after Play.
        Frame.Run(0.25);
        Assert.Equal((0.25, true), (director.time, director.isPaused));
        director.Play();
        Frame.Run(0.25);
        // The time scale is static and would otherwise stay at 0 for later tests.
        Time.timeScale = 1f;
        Assert.Equal((0.5, "+a paused resumed"), (director.time, string.Join(' ', events)));
        // The timeline also continues after the game was paused for a long time.
        Frame.Run(1000.0);
        // The clip ends at 2 s, so the timeline can only still be running if the long frame was
        // not counted in full.
        Assert.True(director.isRunning);
    }

    [Fact]
    public void NestedTimelineFollowsItsParent()
    {
        // The nested timeline runs from 1 s to 2 s of its parent, so its time is that of the
        // parent minus 1.
        TimelineDirector nested = AddNestedTimeline(1, 1, RecordingClip("a", 0.1, 0.1), RecordingClip("b", 0.5, 1));
        for (int i = 0; i < 8; i++)
            Frame.Run(0.2);
        // The first frame is at 0, so eight frames reach 1.4 s. Rounding removes the error of
        // adding 0.2 repeatedly.
        Assert.Equal((1.4, 0.4), (Math.Round(director.time, 5), Math.Round(nested.time, 5)));
        director.Pause();
        Frame.Run(0.2);
        director.Play();
        // The nested time is now 0.6 s, inside "b". No pause was recorded, because no nested clip
        // was active during it.
        Frame.Run(0.2);
        Assert.Equal("+a -a +b", string.Join(' ', events));
        director.Stop();
        // Stopping the parent also ends the nested clip and deactivates the nested object.
        Assert.Equal(("+a -a +b -b", false), (string.Join(' ', events), nested.sceneObject.activeSelf));
    }

    [Fact]
    public void NestedTimelineMayReferToItsParent()
    {
        TimelineDirector nested = AddNestedTimeline(0, 2, RecordingClip("a", 0.1, 0.1));
        var parentTrack = new ControlTrack { name = "Whole", clips = [CreateClip(0, 2, new ControlPlayableAsset())] };
        // The nested timeline now controls the one that controls it. Neither may restart the
        // other, advance it twice or recurse without end.
        nested.asset!.tracks = [.. nested.asset.tracks, parentTrack];
        nested.SetBinding("Whole", director.sceneObject);
        for (int i = 0; i < 4; i++)
            Frame.Run(0.2);
        Assert.Equal((0.6, 0.6), (Math.Round(director.time, 5), Math.Round(nested.time, 5)));
        Assert.Equal("+a -a", string.Join(' ', events));
    }

    /// <summary>If two timelines contain the same nested timeline, the timeline that was started last controls it.</summary>
    [Fact]
    public void LatestParentControlsSharedNestedTimeline()
    {
        TimelineDirector nested = AddNestedTimeline(0, 1, RecordingClip("a", 0, 2));
        Frame.Run(0);
        // This leaves the first timeline just before its end at 1 s, so it finishes while the
        // second one is running.
        director.time = 0.9;
        Frame.Run(0);
        events.Clear();
        TimelineDirector next = new SceneObject("next").AddComponent<TimelineDirector>();
        next.asset = new()
        {
            tracks = [new ControlTrack { name = "Part", clips = [CreateClip(0, 2, new ControlPlayableAsset())] }],
        };
        next.SetBinding("Part", nested.sceneObject);
        next.Play();
        for (int i = 0; i < 4; i++)
            Frame.Run(0.2);
        Assert.False(director.isRunning);
        Assert.Equal(next.time, nested.time);
        // The end of the first timeline must not stop the nested one, and the change of parent
        // must not restart it. Either would record an event for "a".
        Assert.Empty(events);
    }

    [Theory]
    [InlineData(0.3)]
    [InlineData(0.07)]
    public void NestedTimelinePlaysClipsOnceAndSeeksWithParent(double step)
    {
        // Clip "a" has no length and "b" is shorter than the step of 0.3 s, so both can fall
        // between two frames.
        AddNestedTimeline(1, 3, RecordingClip("a", 0, 0), RecordingClip("b", 0.1, 0.1), RecordingClip("c", 0.5, 0.25));
        Frame.Run(0);
        // At 2 s the nested timeline is at 1 s or later, behind its last clip. Pausing and
        // resuming there must not play anything again.
        while (director.time < 2)
            Frame.Run(step);
        director.Pause();
        director.Play();
        Frame.Run(step);
        Assert.Equal("+a -a +b -b +c -c", string.Join(' ', events));
        events.Clear();
        // This is 0.15 s in the nested timeline, inside "b". The next seek leads to 2 s there, so
        // "b" ends and "c" is skipped without an event.
        director.time = 1.15;
        Frame.Run(step);
        director.time = 3;
        Frame.Run(step);
        Frame.Run(step);
        Assert.Equal("+b -b", string.Join(' ', events));
    }

    [Fact]
    public void CameraCutsBetweenClipsAndBlendsOverlaps()
    {
        Camera camera = new SceneObject("camera").AddComponent<Camera>();
        camera.farClipPlane = 4000f;
        foreach (var (name, x) in new[] { ("A", 0f), ("B", 10f), ("C", 50f) })
        {
            RigCamera view = new SceneObject(name).AddComponent<RigCamera>();
            // The views are switched off, so they reach the camera only through the clips of the
            // track.
            view.enabled = false;
            view.transform.SetParent(director.transform);
            view.transform.position = new(x, 0f, 0f);
        }
        AddTrack(
            new CameraTrack
            {
                name = "Camera",
                clips = [CameraClip("A", 0, 2), CameraClip("B", 1, 2), CameraClip("C", 3, 1), CameraClip("D", 4, 1)],
            }
        );
        director.SetBinding("Camera", camera.sceneObject);
        director.sceneObject.SetActive(true);
        var positions = new List<float>();
        for (int i = 0; i < 10; i++)
        {
            Frame.Run(1.0 / 3);
            positions.Add(MathF.Round(camera.transform.position.x, 2));
        }
        Assert.Contains("rig camera \"D\" does not exist", TakeProblem());
        // The blend eases in and out as 3t² - 2t³. At 4/3 s, t is 1/3, which gives 7/27 of the way
        // from 0 to 10, or 2.59. At 5/3 s it gives 20/27, or 7.41. The tenth frame is at 3 s,
        // where C begins.
        Assert.Equal([0f, 0f, 0f, 0f, 2.59f, 7.41f, 10f, 10f, 10f, 50f], positions);
        director.Stop();
        // The timeline has to give the camera back with the settings it had before.
        Assert.Equal(4000f, camera.farClipPlane);
    }

    /// <summary>
    /// Adds a nested timeline that runs during a clip of the tested timeline, and starts the tested timeline.
    /// </summary>
    TimelineDirector AddNestedTimeline(double start, double duration, params TimelineClip[] clips)
    {
        var inner = new SceneObject("inner");
        // The nested object is inactive so that only the control track can start it.
        inner.SetActive(false);
        TimelineDirector nested = inner.AddComponent<TimelineDirector>();
        nested.asset = new() { tracks = [new RecordingTrack { clips = clips }] };
        AddTrack(new ControlTrack { name = "Part", clips = [CreateClip(start, duration, new ControlPlayableAsset())] });
        director.SetBinding("Part", inner);
        // Activation comes last, because it starts the timeline, which needs the track and its
        // binding.
        director.sceneObject.SetActive(true);
        return nested;
    }

    void AddTrack(TimelineTrack track) => director.asset!.tracks = [.. director.asset.tracks, track];

    /// <summary>
    /// Leaves the duration unset, unlike the clips from CreateClip. The animation itself is one
    /// second long.
    /// </summary>
    static TimelineClip RotationClip(double start, float from, float to) =>
        new()
        {
            start = start,
            asset = new AnimationPlayableAsset { clip = TestCharacters.RotatingClip(1f, from, to) },
        };

    static TimelineClip ActivationClip(double start, double duration) =>
        CreateClip(start, duration, new ActivationPlayableAsset());

    static TimelineClip CameraClip(string name, double start, double duration) =>
        CreateClip(start, duration, new CameraPlayableAsset { view = name });

    static TimelineClip RecordingClip(string name, double start, double duration) =>
        CreateClip(start, duration, new RecordingAsset { name = name });

    static TimelineClip CreateClip(double start, double duration, PlayableAsset asset) =>
        new()
        {
            start = start,
            duration = duration,
            asset = asset,
        };

    sealed class RecordingTrack : TimelineTrack;

    /// <summary>Records the start, the pauses and the end of its clip.</summary>
    sealed class RecordingAsset : PlayableAsset
    {
        public static List<string> Events = [];
        /// <summary>
        /// Called after each recorded text, possibly while the director is in the middle of an
        /// update or a stop.
        /// </summary>
        public static Action<string>? OnEvent;

        /// <summary>
        /// Each playable gets its own behaviour, so isProcessed starts as false for a copied or
        /// repeated timeline too.
        /// </summary>
        public override Playable CreatePlayable(PlayableGraph graph, SceneObject owner) =>
            new ScriptPlayable<Behaviour>(graph, new() { Name = name });

        sealed class Behaviour : PlayableBehaviour
        {
            bool isProcessed;

            public string Name { get; init; } = "";

            public override void OnBehaviourPlay(Playable playable) => Record("+" + Name);

            public override void ProcessFrame(Playable playable, Engine.Object? target) => isProcessed = true;

            public override void OnPausedChanged(Playable playable, bool isPaused) => Record(isPaused ? "paused" : "resumed");

            public override void OnBehaviourPause(Playable playable)
            {
                // A clip that has run to its end must have been processed at least once, even if
                // it was shorter than a frame. A clip that is left early is exempt.
                Assert.True(isProcessed || !playable.isOver, "the clip was never processed");
                Record("-" + Name);
            }

            static void Record(string text)
            {
                // The text is stored before the callback runs, so events caused by the callback
                // come after their cause.
                Events.Add(text);
                OnEvent?.Invoke(text);
            }
        }
    }

    public override void Dispose()
    {
        // The constructor replaces only the list. Without this, the callback of one test would act
        // on its old director during the next test.
        RecordingAsset.OnEvent = null;
        base.Dispose();
    }
}
