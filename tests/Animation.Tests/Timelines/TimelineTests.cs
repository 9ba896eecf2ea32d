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
    readonly List<string> heard = [];

    public TimelineTests()
    {
        var o = new SceneObject("Director");
        o.SetActive(false);
        director = o.AddComponent<TimelineDirector>();
        director.asset = new();
        Note.Heard = heard;
    }

    [Theory]
    [InlineData(200)]
    [InlineData(20)]
    [InlineData(3)]
    public void LooksTheSameAtAnyFrameRateAndWhenItIsPlayedAgain(int rate)
    {
        Animator figure = Figures.Make(Figures.Controller(new State { name = "Rest", motion = Figures.Turn(1f, 5f, 5f) }));
        Add(new AnimationTrack { name = "Figure", clips = [Turn(0.5, 0f, 80f), Turn(1, 80f, 0f)] });
        Add(new NoteTrack { clips = [Clip("a", 0, 0.5), Clip("b", 0.5, 0), Clip("c", 0.5, 0.5), Clip("d", 1.9, 0.1)] });
        director.SetBinding("Figure", figure);
        for (int round = 0; round < 2; round++)
        {
            heard.Clear();
            // The first frame does not advance the timeline, whatever its duration.
            director.sceneObject.SetActive(true);
            Frame.Run(0.9);
            Assert.Equal((0.0, 5f), (director.time, MathF.Round(figure.ArmAngle())));
            float middle = 0f;
            for (int frame = 1; director.isRunning; frame++)
            {
                Frame.Run(1.0 / rate);
                if (frame == rate)
                    middle = figure.ArmAngle();
            }
            Assert.Equal(40f, middle, 0.5f); // half of the first clip, and the start of the second
            Assert.Equal("+a -a +b -b +c -c +d -d", string.Join(' ', heard));
            Frame.Run(0.0);
            Assert.Equal(5f, figure.ArmAngle(), 0.1f);
            director.sceneObject.SetActive(false);
        }
    }

    [Theory]
    [InlineData(0.0)]
    [InlineData(0.2)]
    public void AFigureHearsAllThatIsInItsClips(double ease)
    {
        Animator figure = Figures.Make(Figures.Controller(new State { name = "Rest" }));
        // As a double, the length of the clip is slightly more than 0.4.
        AnimationClip clip = Figures.Turn(0.4f, 0f, 10f, false, Figures.At(0f, "start"), Figures.At(0.4f, "end"));
        TimelineClip Play(double start) =>
            new()
            {
                start = start,
                duration = 0.4,
                easeIn = ease,
                asset = new AnimationPlayableAsset { clip = clip },
            };
        Add(new AnimationTrack { name = "Figure", clips = [Play(0), Play(1)] });
        director.SetBinding("Figure", figure);
        director.sceneObject.SetActive(true);
        for (int i = 0; i < 12; i++)
            Frame.Run(0.15);
        Assert.Equal(["start", "end", "start", "end"], figure.Heard());
    }

    [Fact]
    public void AClipWithinAnotherOneIsSeenInItsPlace()
    {
        Animator figure = Figures.Make(Figures.Controller(new State { name = "Rest" }));
        TimelineClip Still(double start, double duration, float angle) =>
            Make(start, duration, new AnimationPlayableAsset { clip = Figures.Turn(1f, angle, angle) });
        Add(new AnimationTrack { name = "Figure", clips = [Still(0, 1, 20f), Still(0.15, 0.2, 40f), Still(0.55, 0.2, 60f)] });
        director.SetBinding("Figure", figure);
        director.sceneObject.SetActive(true);
        var seen = new List<float>();
        for (int i = 0; i < 10; i++)
        {
            Frame.Run(0.1);
            seen.Add(MathF.Round(figure.ArmAngle()));
        }
        Assert.Equal([20f, 20f, 40f, 40f, 20f, 20f, 60f, 60f, 20f, 20f], seen);
    }

    [Fact]
    public void AJumpPassesOverAndAnEndIsToldAlwaysAndOnce()
    {
        Add(new NoteTrack { clips = [Clip("long", 0, 5), Clip("short", 1, 1), Clip("late", 3, 2)] });
        director.sceneObject.SetActive(true);
        Frame.Run(0.1);
        director.time = 2.5;
        Frame.Run(0.1);
        Assert.Equal((2.5, "+long"), (director.time, string.Join(' ', heard)));
        Frame.Run(0.3);
        Frame.Run(0.3);
        director.time = 1.5;
        Frame.Run(0.1);
        Assert.Equal("+long +late -late +short", string.Join(' ', heard));
        director.Stop();
        director.Stop();
        Assert.Equal("+long +late -late +short -long -short", string.Join(' ', heard));
    }

    [Fact]
    public void ASectionIsRepeatedWhenItsEndAsksForIt()
    {
        int rounds = 0;
        Add(new NoteTrack { clips = [Clip("section", 0.5, 0.5), Clip("end", 1.1, 1)] });
        Note.Told = what =>
        {
            if (what == "-section" && ++rounds < 3)
                director.time = 0.5;
        };
        director.sceneObject.SetActive(true);
        Frame.Run(0.1);
        for (int i = 0; i < 10; i++)
            Frame.Run(0.22);
        // 2.2 seconds have passed, including two repetitions of half a second.
        Assert.Equal(1.2, director.time, 1e-6);
        Assert.Equal("+section -section +section -section +section -section +end", string.Join(' ', heard));
        Note.Told = what => director.Stop();
        for (int i = 0; i < 5; i++)
            Frame.Run(0.22);
        Assert.Equal((false, "-end"), (director.isRunning, heard[^1]));

        // A timeline that is stopped in the middle starts at 0 the next time.
        Note.Told = what => director.time = 0.5;
        director.Play();
        director.time = 0.7;
        Frame.Run(0.1);
        director.Stop();
        Assert.Equal(0.0, director.time);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void WhatEndsAtTheVeryEndMayLetItGoOn(bool fromBeginning)
    {
        int rounds = 0;
        Add(new NoteTrack { clips = [Clip("section", 0.5, 0.5)] });
        Note.Told = what =>
        {
            if (what != "-section" || ++rounds == 3)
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
        Assert.Equal("+section -section +section -section +section -section", string.Join(' ', heard));
        Assert.Equal(fromBeginning ? 27 : 19, frames);
        Assert.False(director.isRunning);
    }

    [Fact]
    public void ATrackWithoutTargetIsLeftOutAndSaysSo()
    {
        SceneObject gone = new("gone"),
            shown = new("shown");
        shown.SetActive(false);
        // This track could not be read.
        Add(null!);
        Add(new AnimationTrack { name = "Nobody", clips = [Turn(0, 0f, 80f)] });
        Add(new ActivationTrack { name = "Gone", clips = [On(0, 1)] });
        Add(new ActivationTrack { name = "Shown", clips = [On(0.5, 1), new() { start = 4 }] });
        director.SetBinding("Gone", gone);
        director.SetBinding("Shown", shown);
        director.sceneObject.SetActive(true);
        Frame.Run(0.1);
        Assert.Contains("\"Nobody\" is not bound to an object of type Animator", TakeProblem());
        Engine.Object.Destroy(gone);
        Frame.Run(0.3);
        Assert.False(shown.activeSelf);
        Frame.Run(0.3);
        Assert.True(shown.activeSelf);
        // If the timeline is stopped early, the object returns to its previous state.
        director.sceneObject.SetActive(false);
        Assert.False(shown.activeSelf);
    }

    [Fact]
    public void TwoThatFollowEachOtherCloselyLeaveAnObjectAsItWas()
    {
        var shown = new SceneObject("shown");
        shown.SetActive(false);
        Add(new ActivationTrack { name = "Shown", clips = [On(0, 1)] });
        director.SetBinding("Shown", shown);
        SceneObject next = Engine.Object.Instantiate(director.sceneObject);
        director.sceneObject.SetActive(true);
        Frame.Run(0.1);
        next.SetActive(true);
        Frame.Run(0.1);
        director.Stop();
        Assert.True(shown.activeSelf);
        next.SetActive(false);
        Assert.False(shown.activeSelf);
    }

    [Fact]
    public void ACopyBeginsAsItsOriginalWasBefore()
    {
        var shown = new SceneObject("shown");
        shown.transform.SetParent(director.transform, false);
        shown.SetActive(false);
        Add(new ActivationTrack { name = "Shown", clips = [On(0, 1)] });
        director.SetBinding("Shown", shown);
        director.sceneObject.SetActive(true);
        Frame.Run(0.1);
        TimelineDirector copy = Engine.Object.Instantiate(director);
        Frame.Run(0.1);
        SceneObject shownThere = copy.transform.Find("shown")!.sceneObject;
        Assert.True(shownThere.activeSelf);
        copy.Stop();
        Assert.Equal((true, false), (shown.activeSelf, shownThere.activeSelf));
    }

    [Fact]
    public void OneThatSwitchesItselfOffEndsThere()
    {
        Add(new ActivationTrack { name = "Self", clips = [On(0, 0.2)] });
        Add(new NoteTrack { clips = [Clip("a", 0, 1)] });
        director.SetBinding("Self", director.sceneObject);
        director.sceneObject.SetActive(true);
        for (int i = 0; i < 5; i++)
            Frame.Run(0.1);
        Assert.Equal(["+a", "-a"], heard);
        Assert.False(director.sceneObject.activeSelf);
    }

    [Fact]
    public void OneThatIsDestroyedInItsFirstFrameDoesNotBegin()
    {
        var shown = new SceneObject("shown");
        shown.transform.SetParent(director.transform, false);
        Add(new ActivationTrack { name = "Shown", clips = [On(0, 1)] });
        Add(new NoteTrack { clips = [Clip("a", 0, 1)] });
        director.SetBinding("Shown", shown);
        director.sceneObject.SetActive(true);
        Engine.Object.Destroy(director.sceneObject);
        Frame.Run(0.1);
        Assert.Empty(heard);
    }

    [Fact]
    public void WhatBeginsWhileItIsPausedStandsStillAtOnce()
    {
        Add(new NoteTrack { clips = [Clip("a", 0, 1), Clip("b", 0, 1), Clip("c", 1, 1)] });
        Note.Told = what =>
        {
            if (what == "+a")
                director.Pause();
        };
        director.sceneObject.SetActive(true);
        Frame.Run(0.1);
        director.time = 1;
        director.Evaluate();
        Assert.Equal("+a +b held held -a -b +c held", string.Join(' ', heard));
    }

    [Fact]
    public void OneThatIsPausedInItsLastPictureKeepsIt()
    {
        Add(new NoteTrack { clips = [Clip("a", 0, 0.5), Clip("b", 0.5, 0)] });
        Add(new NoteTrack { clips = [Clip("c", 0, 9)], muted = true });
        Note.Told = what =>
        {
            if (what == "+b")
                director.Pause();
        };
        director.sceneObject.SetActive(true);
        Frame.Run(0.1);
        Frame.Run(1);
        Frame.Run(1);
        Assert.Equal((0.5, true), (director.time, director.isPaused));
        director.Play();
        Frame.Run(0.1);
        Assert.False(director.isRunning);
    }

    [Fact]
    public void APausedOneGoesOnWhereItStood()
    {
        Add(new NoteTrack { clips = [Clip("a", 0, 2)] });
        director.clock = PlayableClock.Unscaled;
        Time.timeScale = 0f;
        director.sceneObject.SetActive(true);
        Frame.Run(0.1);
        Frame.Run(0.25);
        director.Pause();
        Frame.Run(0.25);
        Assert.Equal((0.25, true), (director.time, director.isPaused));
        director.Play();
        Frame.Run(0.25);
        Time.timeScale = 1f;
        Assert.Equal((0.5, "+a held goes on"), (director.time, string.Join(' ', heard)));
        // The timeline also continues after the game was paused for a long time.
        Frame.Run(1000.0);
        Assert.True(director.isRunning);
    }

    [Fact]
    public void ATimelineWithinAnotherRunsAlong()
    {
        TimelineDirector part = AddPart(1, 1, Clip("a", 0.1, 0.1), Clip("b", 0.5, 1));
        for (int i = 0; i < 8; i++)
            Frame.Run(0.2);
        Assert.Equal((1.4, 0.4), (Math.Round(director.time, 5), Math.Round(part.time, 5)));
        director.Pause();
        Frame.Run(0.2);
        director.Play();
        Frame.Run(0.2);
        Assert.Equal("+a -a +b", string.Join(' ', heard));
        director.Stop();
        Assert.Equal(("+a -a +b -b", false), (string.Join(' ', heard), part.sceneObject.activeSelf));
    }

    [Fact]
    public void ATimelineMayNameTheOneThatItIsAPartOf()
    {
        TimelineDirector part = AddPart(0, 2, Clip("a", 0.1, 0.1));
        var whole = new ControlTrack { name = "Whole", clips = [Make(0, 2, new ControlPlayableAsset())] };
        part.asset!.tracks = [.. part.asset.tracks, whole];
        part.SetBinding("Whole", director.sceneObject);
        for (int i = 0; i < 4; i++)
            Frame.Run(0.2);
        Assert.Equal((0.6, 0.6), (Math.Round(director.time, 5), Math.Round(part.time, 5)));
        Assert.Equal("+a -a", string.Join(' ', heard));
    }

    /// <summary>One story continues in the next one.</summary>
    [Fact]
    public void TheTimelineThatBeginsLastLeadsAPartOfTwo()
    {
        TimelineDirector part = AddPart(0, 1, Clip("a", 0, 2));
        Frame.Run(0);
        director.time = 0.9;
        Frame.Run(0);
        heard.Clear();
        TimelineDirector next = new SceneObject("next").AddComponent<TimelineDirector>();
        next.asset = new() { tracks = [new ControlTrack { name = "Part", clips = [Make(0, 2, new ControlPlayableAsset())] }] };
        next.SetBinding("Part", part.sceneObject);
        next.Play();
        for (int i = 0; i < 4; i++)
            Frame.Run(0.2);
        Assert.False(director.isRunning);
        Assert.Equal(next.time, part.time);
        Assert.Empty(heard);
    }

    [Theory]
    [InlineData(0.3)]
    [InlineData(0.07)]
    public void ATimelineWithinAnotherPlaysAllOnceAndJumpsWithIt(double step)
    {
        AddPart(1, 3, Clip("a", 0, 0), Clip("b", 0.1, 0.1), Clip("c", 0.5, 0.25));
        Frame.Run(0);
        while (director.time < 2)
            Frame.Run(step);
        director.Pause();
        director.Play();
        Frame.Run(step);
        Assert.Equal("+a -a +b -b +c -c", string.Join(' ', heard));
        heard.Clear();
        director.time = 1.15;
        Frame.Run(step);
        director.time = 3;
        Frame.Run(step);
        Frame.Run(step);
        Assert.Equal("+b -b", string.Join(' ', heard));
    }

    [Fact]
    public void ACameraCutsFromClipToClipAndBlendsWhereTheyOverlap()
    {
        Camera camera = new SceneObject("camera").AddComponent<Camera>();
        camera.farClipPlane = 4000f;
        foreach (var (name, x) in new[] { ("A", 0f), ("B", 10f), ("C", 50f) })
        {
            RigCamera view = new SceneObject(name).AddComponent<RigCamera>();
            view.enabled = false;
            view.transform.SetParent(director.transform);
            view.transform.position = new(x, 0f, 0f);
        }
        Add(new CameraTrack { name = "Camera", clips = [View("A", 0, 2), View("B", 1, 2), View("C", 3, 1), View("D", 4, 1)] });
        director.SetBinding("Camera", camera.sceneObject);
        director.sceneObject.SetActive(true);
        var seen = new List<float>();
        for (int i = 0; i < 10; i++)
        {
            Frame.Run(1.0 / 3);
            seen.Add(MathF.Round(camera.transform.position.x, 2));
        }
        Assert.Contains("rig camera \"D\" does not exist", TakeProblem());
        Assert.Equal([0f, 0f, 0f, 0f, 2.59f, 7.41f, 10f, 10f, 10f, 50f], seen);
        director.Stop();
        Assert.Equal(4000f, camera.farClipPlane);
    }

    /// <summary>Adds a nested timeline that runs during a clip of the tested one, and starts the tested one.</summary>
    TimelineDirector AddPart(double start, double duration, params TimelineClip[] clips)
    {
        var inner = new SceneObject("inner");
        inner.SetActive(false);
        TimelineDirector part = inner.AddComponent<TimelineDirector>();
        part.asset = new() { tracks = [new NoteTrack { clips = clips }] };
        Add(new ControlTrack { name = "Part", clips = [Make(start, duration, new ControlPlayableAsset())] });
        director.SetBinding("Part", inner);
        director.sceneObject.SetActive(true);
        return part;
    }

    void Add(TimelineTrack track) => director.asset!.tracks = [.. director.asset.tracks, track];

    static TimelineClip Turn(double start, float from, float to) =>
        new()
        {
            start = start,
            asset = new AnimationPlayableAsset { clip = Figures.Turn(1f, from, to) },
        };

    static TimelineClip On(double start, double duration) => Make(start, duration, new ActivationPlayableAsset());

    static TimelineClip View(string name, double start, double duration) =>
        Make(start, duration, new CameraPlayableAsset { view = name });

    static TimelineClip Clip(string name, double start, double duration) => Make(start, duration, new Note { name = name });

    static TimelineClip Make(double start, double duration, PlayableAsset asset) =>
        new()
        {
            start = start,
            duration = duration,
            asset = asset,
        };

    sealed class NoteTrack : TimelineTrack;

    /// <summary>Records the start, the pauses and the end of its clip.</summary>
    sealed class Note : PlayableAsset
    {
        public static List<string> Heard = [];
        public static Action<string>? Told;

        public override Playable CreatePlayable(PlayableGraph graph, SceneObject owner) =>
            new ScriptPlayable<Behaviour>(graph, new() { Name = name });

        sealed class Behaviour : PlayableBehaviour
        {
            bool isProcessed;

            public string Name { get; init; } = "";

            public override void OnBehaviourPlay(Playable playable) => Tell("+" + Name);

            public override void ProcessFrame(Playable playable, Engine.Object? target) => isProcessed = true;

            public override void OnHold(Playable playable, bool isHeld) => Tell(isHeld ? "held" : "goes on");

            public override void OnBehaviourPause(Playable playable)
            {
                Assert.True(isProcessed || !playable.isOver, "the clip was never processed");
                Tell("-" + Name);
            }

            static void Tell(string what)
            {
                Heard.Add(what);
                Told?.Invoke(what);
            }
        }
    }

    public override void Dispose()
    {
        Note.Told = null;
        base.Dispose();
    }
}
