using AK.Wwise;
using Engine;
using Engine.Sound;
using Engine.Timelines;
using Engine.UI;
using EngineTests;
using Tests;
using VoskEngine;
using VoskPallad;
using static AK.Wwise.WwiseBanksManifestAsset;

namespace GameTests.Sound;

/// <summary>
/// Tests the sound manager with banks that the test writes. No device plays the sound, and the test controls the clock.
/// </summary>
public sealed class AudioManagerTests : EngineTest
{
    const double Second = 1.0;

    readonly WwiseAudioManager manager = WwiseAudioManager.Instance;
    readonly TestFiles files = [];
    readonly List<string> ends = [];
    double now = 1000.0;

    public override void Dispose()
    {
        manager.UnInit();
        Assert.Null(SceneObject.Find("WwiseGlobal"));
        files.Dispose();
        base.Dispose();
    }

    [Fact]
    public void BeforeTheBeginningEveryCallIsNeutral()
    {
        Assert.Same(manager, WwiseAudioManager.Instance);
        Assert.False(manager.IsWwiseRunning());
        Assert.Equal(0u, manager.PlaySound("Once", null, 0, 1, End));
        Assert.Equal(-2f, manager.GetEventLength("Once"));
        Assert.Equal(AKRESULT.AK_Fail, manager.ExecuteActionOnEvent(1, default, null, 0, default));
        Assert.False(manager.Init(null, null, null));
        // The failed state remains until the manager is uninitialized.
        Assert.False(manager.Init(new(), new(), null));
        Assert.Empty(ends);
    }

    [Fact]
    public void BanksStayForAsLongAsTheirEventsCanSoundAndAWhileLonger()
    {
        Begin();
        uint once = manager.PlaySound("Once", null, 0, 0, null);
        Assert.Equal((true, true), (SoundLibrary.IsLoaded("One"), SoundLibrary.IsLoaded("Two")));
        now += 10.0;
        manager.PlaySound("Once", null, 0, 0, null);
        now += 120.5;
        Tick();
        Assert.True(SoundLibrary.IsLoaded("One"));
        now += 1.0;
        Tick();
        Assert.False(SoundLibrary.IsLoaded("One"));
        Assert.True(SoundLibrary.IsLoaded("Init"));

        // An endless sound keeps its bank loaded until the sound is stopped.
        uint forever = manager.PlaySound("Forever", null, 0, 0, null);
        now += 10_000.0;
        Tick();
        Assert.True(SoundLibrary.IsLoaded("One"));
        manager.StopPlayingID(forever, 0);
        Pass(0.1);
        now += 119.0;
        Tick();
        Assert.True(SoundLibrary.IsLoaded("One"));
        now += 2.0;
        Tick();
        Assert.False(SoundLibrary.IsLoaded("One"));
        Assert.NotEqual(once, forever);
    }

    [Fact]
    public void WhoWaitsForASoundIsToldWhenThereIsNone()
    {
        Begin();
        // The end callback also runs if the caller subscribed to further callback types.
        Assert.Equal(0u, manager.PlaySound("NoSuchEvent", null, 0, 1 | 64, End));
        Assert.Equal(["AK_EndOfEvent "], ends);
        Assert.Equal(0u, manager.PlaySound("NoSuchEvent", null, 0, 0, End));
        Assert.Equal(0u, manager.PostEvent(12345, new SceneObject("Source"), 1, End, null));
        // A misspelled event name is logged only once.
        Assert.Equal(["There is no sound event \"NoSuchEvent\".", "There is no sound event 12345."], TakeProblems());
        Assert.Single(ends);
        var gone = new SceneObject("Gone");
        Engine.Object.DestroyImmediate(gone);
        Assert.Equal(0u, manager.PlaySound("Once", gone, 0, 1, End));
        Assert.Equal(["AK_EndOfEvent ", "AK_EndOfEvent "], ends);

        uint playing = manager.PlaySound("Once", null, 300, 1, End);
        Pass(0.6);
        Assert.Equal(2, ends.Count);
        Pass(0.2);
        Assert.Equal($"AK_EndOfEvent {playing}", ends[2]);
    }

    [Fact]
    public void SoundsAreStoppedByTheirNamesOrAllAtOnce()
    {
        Begin();
        var source = new SceneObject("Source");
        Assert.False(manager.IsSoundEventPlaying(source, ""));
        manager.PlaySound("Once", source, 0, 1, End);
        manager.PlaySound("Forever", source, 0, 1, End);
        manager.PlaySound("Forever", source, 0, 1, End);
        uint elsewhere = manager.PlaySound("Forever", null, 0, 0, null);
        manager.StopSound("Forever", source, 0);
        Pass(0.1);
        Assert.Equal(2, ends.Count);
        Assert.Equal(
            (true, false),
            (manager.IsSoundEventPlaying(source, "Once"), manager.IsSoundEventPlaying(source, "Forever"))
        );
        manager.StopSound("", source, 0);
        Pass(0.1);
        Assert.Equal(3, ends.Count);
        Assert.True(manager.IsSoundEventPlaying(null, "Forever"));
        Assert.Equal(
            (1f, -1f, 0f),
            (manager.GetEventLength("Once"), manager.GetEventLength("Forever"), manager.GetEventLength("No"))
        );

        Assert.Equal(
            (false, true, true),
            (
                manager.SeekTimeOnPlayingID(0, 5),
                manager.SeekTimeOnPlayingID(elsewhere, -5),
                manager.SeekTimeOnPlayingID(elsewhere, 1.5f)
            )
        );
        Assert.Equal((false, true), (manager.SetRTPC("No", 1f, null), manager.SetRTPC("Wind", 1f, null)));
        Assert.Equal(
            (false, false, true),
            (manager.SetState("Time", "Dusk"), manager.SetState("No", "Day"), manager.SetState("Time", "Night"))
        );
        Assert.Equal(
            (false, false, true),
            (
                manager.SetSwitch("Ground", "Ice", source),
                manager.SetSwitch("No", "Snow", source),
                manager.SetSwitch("Ground", "Snow", source)
            )
        );
        Assert.False(manager.SetLocalization("../Other"));
        Assert.Equal(6, TakeProblems().Length);
    }

    /// <summary>The sound plays even if the click closes the panel and destroys everything on it.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void AClickIsHeard(bool isOnTrigger)
    {
        Begin();
        var panel = new SceneObject("panel");
        panel.AddComponent<UIWwiseEvent>().m_onClickEvent = "Once";
        UITrigger? trigger = isOnTrigger ? panel.AddComponent<UITrigger>() : null;
        Button? button = isOnTrigger ? null : panel.AddComponent<Button>();
        AutoClose closing = panel.AddComponent<AutoClose>();
        closing.Init();
        closing.AddTriggerAutoClose(_ => Engine.Object.Destroy(panel));
        closing.AddBtnAutoClose(() => Engine.Object.Destroy(panel));
        trigger?.OnPointerClick(new());
        button?.onClick.Invoke();
        Assert.False(panel.Exists());
        Assert.True(SoundLibrary.IsLoaded("One"));
    }

    [Fact]
    public void MusicIsPostedOnceAndTheListenerMovesItsEmitters()
    {
        Begin();
        Assert.Equal(0u, manager.PlayMusic("BGM_GameEnter"));
        Assert.False(manager.WwiseProvider!.IsMusicPlaying());
        Assert.NotEqual(0u, manager.PlayMusic("Forever"));
        Assert.Equal(0u, manager.PlayMusic("Forever"));
        Assert.True(manager.WwiseProvider.IsMusicPlaying());
        Assert.Equal(0u, manager.PlayMusic("BGM_GameEnter"));
        manager.StopMusic();
        Assert.False(manager.WwiseProvider.IsMusicPlaying());
        manager.PlayBGMPlayListFromBeginning();

        manager.UpdateAudioListenerLocation(new(1f, 2f, 3f), Quaternion.identity);
        AssertNear(new(1f, 2f, 3f), manager.DefaultMusicEmitter!.transform.position);
        Assert.Same(WwiseHelper.GetDefaultAudioListener(), manager.DefaultVoiceEmitter!.transform.parent!.sceneObject);
        Assert.False(manager.Init(new(), new(), null));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void ATimelineLeavesNoSoundBehindAndGivesTheMusicBack(bool isBrokenOff)
    {
        Begin();
        manager.PlayMusic("Once");
        static TimelineClip Clip(string name, WwiseProvider.AudioAPIType type, double start = 0) =>
            new()
            {
                start = start,
                asset = new SoundPlayableAsset { eventName = name, apiType = type },
                duration = 0.25,
            };
        var source = new SceneObject("Source");
        source.SetActive(false);
        TimelineDirector director = source.AddComponent<TimelineDirector>();
        director.asset = new()
        {
            tracks =
            [
                new SoundTrack
                {
                    clips =
                    [
                        Clip("Forever", WwiseProvider.AudioAPIType.PlayMusic),
                        Clip("Endless", WwiseProvider.AudioAPIType.PlayMusic, start: 0.2),
                        Clip("Endless", WwiseProvider.AudioAPIType.PlayMusic, start: 0.4),
                    ],
                },
                new SoundTrack { name = "Sounds", clips = [Clip("Forever", WwiseProvider.AudioAPIType.PlaySound)] },
            ],
        };
        director.SetBinding("Sounds", source);
        source.SetActive(true);
        Frame.Run(0.1);
        Assert.Equal(("Forever", true), (manager.CurrentMusic, manager.IsSoundEventPlaying(source, "Forever")));
        if (isBrokenOff)
            director.Stop();
        else
        {
            Frame.Run(0.22);
            Assert.Equal("Endless", manager.CurrentMusic);
            Frame.Run(0.1);
            Frame.Run(0.1);
            Pass(0.5);
            Assert.True(manager.IsSoundEventPlaying(manager.DefaultMusicEmitter, "Endless"));
            Frame.Run(0.3);
        }
        Pass(0.5);
        Assert.Equal(("Once", false), (manager.CurrentMusic, manager.IsSoundEventPlaying(source, "Forever")));
    }

    /// <summary>Some languages get their voice files later.</summary>
    [Fact]
    public void VoicesAreHeardAgainInALanguageThatHasThem()
    {
        Begin();
        SoundEvent word = new() { name = "Word", actions = [new() { does = SoundActionKind.Play, name = "Tone" }] };
        SoundNode tone = new() { name = "Tone", files = ["wave"] };
        var bank = new SoundBank
        {
            isLocalized = true,
            sounds = [tone],
            events = [word],
        };
        Write("Known/Talk", bank);
        var record = new WwiseAkEvent
        {
            ID = SoundEvent.IdOf("Word"),
            Name = "Word",
            Duration = 1f,
        };
        manager.LoadWwiseBanksManifest(new() { SoundBankList = [new() { SoundBankName = "Talk", EventList = [record] }] });
        bool Speaks(string language) => manager.SetLocalization(language) && manager.PlayVoice("Word", null, 0, null, 0) != 0;
        Assert.False(Speaks("Coming"));
        Assert.Contains("Talk", TakeProblem());
        Assert.Equal((true, false, true), (Speaks("Known"), Speaks("Coming"), Speaks("Known")));

        // The voice bank is added while scripts continue to request voices.
        Assert.False(Speaks("Coming"));
        Write("Coming/Talk", bank);
        for (int i = 0; i < 26; i++)
        {
            now += 10.0;
            Tick();
            Speaks("Coming");
        }
        Assert.True(Speaks("Coming"));
    }

    /// <summary>A sound advances in real time, whereas a timeline can pause and seek.</summary>
    [Fact]
    public void ASoundOfATimelineKeepsStepWithIt()
    {
        Begin();
        var source = new SceneObject("Source");
        TimelineDirector director = Timeline(source, seconds: 1);
        director.time = 0.5;
        director.Play();
        Time.timeScale = 0f;
        AssertHeard(2.0, true);
        Time.timeScale = 1f;
        AssertHeard(0.4, true);
        director.time = 0.1;
        AssertHeard(0.8, true);
        AssertHeard(0.2, false);
        director.time = 0.7;
        AssertHeard(0.2, true);
        AssertHeard(0.2, false);
        director.time = 0;
        AssertHeard(0.1, true);
        for (int i = 0; i < 5; i++)
            Frame.Run(0.25);
        AssertHeard(0.3, false);

        void AssertHeard(double seconds, bool isHeard)
        {
            Pass(seconds);
            Assert.Equal(isHeard, manager.IsSoundEventPlaying(source, "Once"));
        }
    }

    /// <summary>A timeline advances by a limited time in a long frame, whereas the sound plays for the full time.</summary>
    [Fact]
    public void AfterALongFrameASoundIsWhereItsTimelineIs()
    {
        Begin();
        var source = new SceneObject("Source");
        Timeline(source, seconds: 2).Play();
        Frame.Run(0.1);
        // The timeline advances by a third of a second in each frame. The sound ends in the last frame and does not restart.
        for (int frame = 1; frame < 5; frame++)
        {
            Assert.Equal(frame < 4, manager.IsSoundEventPlaying(source, "Once"));
            Pass(2.0, frames: false);
            Frame.Run(2.0);
        }
    }

    [Theory]
    [InlineData(WwiseProvider.AudioAPIType.PlaySound)]
    [InlineData(WwiseProvider.AudioAPIType.PlayMusic)]
    public void WhatOutlastsItsClipDoesNotStandStillForEver(WwiseProvider.AudioAPIType type)
    {
        Begin();
        bool isMusic = type == WwiseProvider.AudioAPIType.PlayMusic;
        SceneObject? emitter = isMusic ? manager.DefaultMusicEmitter : null;
        TimelineDirector director = new SceneObject("Source").AddComponent<TimelineDirector>();
        var asset = new SoundPlayableAsset { eventName = "Once", apiType = type };
        director.asset = new()
        {
            tracks = [new SoundTrack { clips = [new() { duration = 0.2, asset = asset }, new() { start = 9, asset = asset }] }],
        };
        director.Play();
        Frame.Run(0.1);
        Time.timeScale = 0f;
        Frame.Run(0.1);
        if (isMusic)
        {
            manager.PlayMusic("Once");
            director.Stop();
        }
        Time.timeScale = 1f;
        Frame.Run(0.3);
        Assert.True(manager.IsSoundEventPlaying(emitter, "Once"));
        Pass(1.2);
        Assert.False(manager.IsSoundEventPlaying(emitter, "Once"));
    }

    /// <summary>A cut-in leads to the next scene, which uses the same music.</summary>
    [Fact]
    public void MusicOfATimelineThatAScriptChoosesTooGoesOn()
    {
        Begin();
        manager.PlayMusic("Once");
        TimelineDirector director = new SceneObject("Source").AddComponent<TimelineDirector>();
        var asset = new SoundPlayableAsset { eventName = "Forever", apiType = WwiseProvider.AudioAPIType.PlayMusic };
        director.asset = new() { tracks = [new SoundTrack { clips = [new() { duration = 1, asset = asset }] }] };
        director.Play();
        Frame.Run(0.1);
        manager.PlayMusic("Forever");
        director.Stop();
        Pass(0.5);
        Assert.Equal("Forever", manager.CurrentMusic);
        Assert.True(manager.IsSoundEventPlaying(manager.DefaultMusicEmitter, "Forever"));
    }

    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void TheSoundOfSomebodyWhoHasGoneIsNotHeardElsewhere(int framesBefore)
    {
        Begin();
        var stage = new SceneObject("Stage");
        var source = new SceneObject("Source");
        stage.SetActive(false);
        TimelineDirector director = stage.AddComponent<TimelineDirector>();
        var asset = new SoundPlayableAsset { eventName = "Forever" };
        director.asset = new()
        {
            tracks =
            [
                new SoundTrack
                {
                    name = "Sounds",
                    clips =
                    [
                        new()
                        {
                            start = 0.1,
                            duration = 1,
                            asset = asset,
                        },
                    ],
                },
            ],
        };
        director.SetBinding("Sounds", source);
        stage.SetActive(true);
        for (int i = 0; i < framesBefore; i++)
            Frame.Run(0.05);
        Engine.Object.DestroyImmediate(source);
        for (int i = 0; i < 3; i++)
            Frame.Run(0.2);
        Assert.False(manager.IsSoundEventPlaying(null, "Forever"));
    }

    void Begin()
    {
        SoundOutput.IsManual = true;
        Write(
            "Init",
            new()
            {
                parameters = [new() { name = "Wind" }],
                states = [new() { name = "Time", values = ["Day", "Night"] }],
                switches = [new() { name = "Ground", values = ["Grass", "Snow"] }],
            }
        );
        Write(
            "One",
            new()
            {
                sounds =
                [
                    new() { name = "Tone", files = ["wave"] },
                    new()
                    {
                        name = "Hum",
                        files = ["wave"],
                        loops = true,
                    },
                ],
            }
        );
        Write("Two", new() { events = [Event("Once", "Tone"), Event("Forever", "Hum"), Event("Endless", "Hum")] });
        Write(
            "Music",
            new()
            {
                sounds =
                [
                    new()
                    {
                        name = "Music",
                        files = ["wave"],
                        loops = true,
                    },
                ],
                events = [Event("BGM_GameEnter", "Music"), Event("BGM_None", "")],
            }
        );
        var manifest = new WwiseBanksManifestAsset
        {
            RTPCs = ["Wind"],
            StateGroups = [new() { GroupName = "Time", ValueNames = ["Day", "Night"] }],
            SwitchGroups = [new() { GroupName = "Ground", ValueNames = ["Grass", "Snow"] }],
            SoundBankList =
            [
                new()
                {
                    SoundBankName = "Two",
                    EventList = [Record("Once"), Record("Forever", endless: true), Record("Endless", endless: true)],
                },
                new() { SoundBankName = "Music", EventList = [Record("BGM_GameEnter", endless: true), Record("BGM_None")] },
            ],
        };
        var template = new SceneObject("WwiseGlobal");
        var ears = new SceneObject("AudioListener");
        ears.transform.SetParent(template.transform);
        foreach (string name in (string[])["SFXEmitter", "VoiceEmitter", "MusicEmitter"])
            new SceneObject(name).transform.SetParent(ears.transform);
        Assert.True(manager.Init(new(), manifest, template));
        Engine.Object.DestroyImmediate(template);
        manager.WwiseProvider!.Clock = () => now;

        static SoundEvent Event(string name, string sound) =>
            new() { name = name, actions = sound == "" ? [] : [new() { does = SoundActionKind.Play, name = sound }] };

        static WwiseAkEvent Record(string name, bool endless = false) =>
            new()
            {
                ID = SoundEvent.IdOf(name),
                Name = name,
                Duration = endless ? 0f : (float)Second,
                DurationType = endless ? DurationTypeEnum.Infinite : DurationTypeEnum.OneShot,
                SoundBankList = name.StartsWith("BGM") ? [] : ["One", "Init"],
            };
    }

    /// <summary>Adds a bank where the client finds it.</summary>
    void Write(string name, SoundBank bank)
    {
        var second = new StoredWave(
            new byte[(int)(Mixer.Rate * Second) * sizeof(short)],
            1,
            Mixer.Rate,
            (long)(Mixer.Rate * Second),
            false
        );
        files.Add(
            PackedBank.Folder + name + PackedBank.Extension,
            PackedBank.Write(StoredFile.Write(bank), new Dictionary<string, StoredWave> { ["wave"] = second })
        );
    }

    /// <summary>Creates a timeline that plays a sound.</summary>
    static TimelineDirector Timeline(SceneObject source, double seconds)
    {
        TimelineDirector director = source.AddComponent<TimelineDirector>();
        var asset = new SoundPlayableAsset { eventName = "Once" };
        director.asset = new()
        {
            tracks = [new SoundTrack { name = "Sounds", clips = [new() { duration = seconds, asset = asset }] }],
        };
        director.SetBinding("Sounds", source);
        return director;
    }

    void Tick()
    {
        manager.Tick();
        Pass(0.01);
    }

    static void Pass(double seconds, bool frames = true)
    {
        var block = new float[Mixer.BlockFrames * 2];
        for (double passed = 0.0; passed < seconds; passed += Mixer.BlockFrames / (double)Mixer.Rate)
        {
            SoundOutput.Mixer.Mix(block);
            if (frames)
                Frame.Run(0.0);
        }
    }

    void End(object? cookie, AkCallbackType type, AkCallbackInfo? information) =>
        ends.Add($"{type} {(information as AkEventCallbackInfo)?.playingID}");
}
