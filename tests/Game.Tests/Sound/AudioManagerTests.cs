/*
 * Drives the sound manager from initialization to shutdown: playing and stopping events, unloading
 * banks, music, voices, click sounds and timeline tracks. InitializeManager writes small banks and
 * a manifest, starts the manager and hands it a clock that reads clockTime. Two times therefore
 * run separately: clockTime moves the manager's timeouts, while MixSeconds moves the sounds
 * themselves, and Frame.Run moves the timelines. A test that needs a working manager calls
 * InitializeManager first, and Dispose shuts the shared manager down so that the next test starts
 * from an uninitialized one.
 */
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
    /// <summary>
    /// Length of the test wave and the duration that finite events state in the manifest. The two
    /// must agree, because some tests compare the manifest length with the clock and others mix the
    /// wave to its end.
    /// </summary>
    const double Second = 1.0;

    /// <summary>
    /// This is the shared instance, not one for each test, so state left in it would reach the next
    /// test.
    /// </summary>
    readonly WwiseAudioManager manager = WwiseAudioManager.Instance;
    readonly TestFiles files = [];
    /// <summary>
    /// Filled by RecordEnd in the order of the callbacks; tests compare its count before and after
    /// mixing to see how many sounds have ended.
    /// </summary>
    readonly List<string> endEvents = [];
    /// <summary>
    /// The manager's clock reads this field on each call, so adding to it lets time pass for the
    /// manager without mixing any sound.
    /// </summary>
    double clockTime = 1000.0;

    public override void Dispose()
    {
        // The manager is shut down first, while the scene and the bank files still exist. The
        // check after it proves that the manager's own scene object went with it.
        manager.UnInit();
        Assert.Null(SceneObject.Find("WwiseGlobal"));
        files.Dispose();
        base.Dispose();
    }

    [Fact]
    public void CallsBeforeInitializationHaveNoEffect()
    {
        Assert.Same(manager, WwiseAudioManager.Instance);
        Assert.False(manager.IsWwiseRunning());
        // The callback type 1 is requested here, yet endEvents stays empty at the end of the test:
        // without initialization a failed play does not report an end, unlike a missing event in a
        // running manager.
        Assert.Equal(0u, manager.PlaySound("Once", null, 0, 1, RecordEnd));
        // The value -2 marks a manager that is not running. Once it runs, 0 stands for an unknown
        // event and -1 for an endless one.
        Assert.Equal(-2f, manager.GetEventLength("Once"));
        Assert.Equal(AKRESULT.AK_Fail, manager.ExecuteActionOnEvent(1, default, null, 0, default));
        Assert.False(manager.Init(null, null, null));
        // The failed state remains until the manager is uninitialized.
        Assert.False(manager.Init(new(), new(), null));
        Assert.Empty(endEvents);
    }

    [Fact]
    public void BankUnloadsAfterItsSoundsEndAndTimeout()
    {
        InitializeManager();
        uint once = manager.PlaySound("Once", null, 0, 0, null);
        // Both banks are loaded as soon as PlaySound returns: bank Two holds the event and bank
        // One the sound that it starts.
        Assert.Equal((true, true), (SoundLibrary.IsLoaded("One"), SoundLibrary.IsLoaded("Two")));
        clockTime += 10.0;
        manager.PlaySound("Once", null, 0, 0, null);
        // The second play at 1010 with a duration of 1 second ends at 1011 on the clock. At 1130.5
        // this is 119.5 seconds ago and the bank stays; at 1131.5 it is 120.5 seconds ago and the
        // bank goes. The later play counts, since the first one ended at 1001.
        clockTime += 120.5;
        TickManager();
        Assert.True(SoundLibrary.IsLoaded("One"));
        clockTime += 1.0;
        TickManager();
        Assert.False(SoundLibrary.IsLoaded("One"));
        // The manifest lists Init next to One for the same events, but Init holds the shared
        // parameters, states and switches and must outlast the timeout.
        Assert.True(SoundLibrary.IsLoaded("Init"));

        // An endless sound keeps its bank loaded until the sound is stopped.
        uint forever = manager.PlaySound("Forever", null, 0, 0, null);
        clockTime += 10_000.0;
        TickManager();
        Assert.True(SoundLibrary.IsLoaded("One"));
        manager.StopPlayingID(forever, 0);
        // Mixing lets the stop take effect before the clock moves on. The bank must then survive
        // 119 seconds and be gone after 121, so the idle time starts at the stop and not at the
        // play 10000 seconds earlier.
        MixSeconds(0.1);
        clockTime += 119.0;
        TickManager();
        Assert.True(SoundLibrary.IsLoaded("One"));
        clockTime += 2.0;
        TickManager();
        Assert.False(SoundLibrary.IsLoaded("One"));
        Assert.NotEqual(once, forever);
    }

    [Fact]
    public void EndCallbackRunsEvenIfEventIsMissing()
    {
        InitializeManager();
        // The end callback also runs if the caller subscribed to further callback types.
        Assert.Equal(0u, manager.PlaySound("NoSuchEvent", null, 0, 1 | 64, RecordEnd));
        Assert.Equal(["AK_EndOfEvent "], endEvents);
        // Without the bit 1 in the callback types, the missing event reports no end. PostEvent
        // with an unknown ID does not report one either, so the list still has a single entry
        // below.
        Assert.Equal(0u, manager.PlaySound("NoSuchEvent", null, 0, 0, RecordEnd));
        Assert.Equal(0u, manager.PostEvent(12345, new SceneObject("Source"), 1, RecordEnd, null));
        // A misspelled event name is logged only once.
        Assert.Equal(["There is no sound event \"NoSuchEvent\".", "There is no sound event 12345."], TakeProblems());
        Assert.Single(endEvents);
        var destroyedSource = new SceneObject("Gone");
        Engine.Object.DestroyImmediate(destroyedSource);
        // A destroyed source is treated like a missing event: the result is 0, but the end
        // callback runs, so a caller that waits for the end does not hang.
        Assert.Equal(0u, manager.PlaySound("Once", destroyedSource, 0, 1, RecordEnd));
        Assert.Equal(["AK_EndOfEvent ", "AK_EndOfEvent "], endEvents);

        // The 300 skips the first 0.3 seconds of the one-second wave, which leaves 0.7 seconds.
        // The sound must therefore still play after 0.6 seconds of mixing and have ended after
        // 0.8.
        uint playing = manager.PlaySound("Once", null, 300, 1, RecordEnd);
        MixSeconds(0.6);
        Assert.Equal(2, endEvents.Count);
        MixSeconds(0.2);
        Assert.Equal($"AK_EndOfEvent {playing}", endEvents[2]);
    }

    [Fact]
    public void SoundsStopByNameOrAllTogether()
    {
        InitializeManager();
        var source = new SceneObject("Source");
        Assert.False(manager.IsSoundEventPlaying(source, ""));
        manager.PlaySound("Once", source, 0, 1, RecordEnd);
        manager.PlaySound("Forever", source, 0, 1, RecordEnd);
        manager.PlaySound("Forever", source, 0, 1, RecordEnd);
        uint otherId = manager.PlaySound("Forever", null, 0, 0, null);
        // Stops both instances of the event on this source, hence two ends. Once on the same
        // source and Forever without a source are left alone.
        manager.StopSound("Forever", source, 0);
        MixSeconds(0.1);
        Assert.Equal(2, endEvents.Count);
        Assert.Equal(
            (true, false),
            (manager.IsSoundEventPlaying(source, "Once"), manager.IsSoundEventPlaying(source, "Forever"))
        );
        // Once has been mixed for about 0.1 of its 1 second, so the third end comes from this stop
        // and not from the end of the wave.
        manager.StopSound("", source, 0);
        MixSeconds(0.1);
        Assert.Equal(3, endEvents.Count);
        Assert.True(manager.IsSoundEventPlaying(null, "Forever"));
        Assert.Equal(
            (1f, -1f, 0f),
            (manager.GetEventLength("Once"), manager.GetEventLength("Forever"), manager.GetEventLength("No"))
        );

        // ID 0 is what a failed play returns, so it cannot be sought. For a sound that plays, a
        // negative time and a time beyond the one-second wave are both accepted.
        Assert.Equal(
            (false, true, true),
            (
                manager.SeekTimeOnPlayingID(0, 5),
                manager.SeekTimeOnPlayingID(otherId, -5),
                manager.SeekTimeOnPlayingID(otherId, 1.5f)
            )
        );
        Assert.Equal((false, true), (manager.SetRTPC("No", 1f, null), manager.SetRTPC("Wind", 1f, null)));
        // Both a value missing from a known group and an unknown group are refused; the switches
        // below follow the same rule.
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
        // Six matches the refused settings: one parameter, two states, two switches and one
        // language.
        Assert.Equal(6, TakeProblems().Length);
    }

    /// <summary>The sound of a click must play even if the click closes the panel and destroys everything on it.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void ClickSoundPlaysIfPanelIsDestroyed(bool isOnTrigger)
    {
        InitializeManager();
        var panel = new SceneObject("panel");
        panel.AddComponent<UIWwiseEvent>().m_onClickEvent = "Once";
        UITrigger? trigger = isOnTrigger ? panel.AddComponent<UITrigger>() : null;
        Button? button = isOnTrigger ? null : panel.AddComponent<Button>();
        AutoClose closing = panel.AddComponent<AutoClose>();
        closing.Init();
        // Both ways of closing are registered in each case, but the panel has just one of the two
        // components, so one handler runs. It destroys the panel during the same click that has to
        // start the sound.
        closing.AddTriggerAutoClose(_ => Engine.Object.Destroy(panel));
        closing.AddBtnAutoClose(() => Engine.Object.Destroy(panel));
        trigger?.OnPointerClick(new());
        button?.onClick.Invoke();
        Assert.False(panel.Exists());
        // Once needs bank One, so the loaded bank serves as evidence that the click requested the
        // sound.
        Assert.True(SoundLibrary.IsLoaded("One"));
    }

    [Fact]
    public void MusicPlaysOnceAndEmittersFollowListener()
    {
        InitializeManager();
        Assert.Equal(0u, manager.PlayMusic("BGM_GameEnter"));
        Assert.False(manager.WwiseProvider!.IsMusicPlaying());
        Assert.NotEqual(0u, manager.PlayMusic("Forever"));
        // Requesting the music that already plays returns 0 and lets it continue, so callers
        // cannot take 0 as a sign of silence.
        Assert.Equal(0u, manager.PlayMusic("Forever"));
        Assert.True(manager.WwiseProvider.IsMusicPlaying());
        Assert.Equal(0u, manager.PlayMusic("BGM_GameEnter"));
        manager.StopMusic();
        Assert.False(manager.WwiseProvider.IsMusicPlaying());
        manager.PlayBGMPlayListFromBeginning();

        manager.UpdateAudioListenerLocation(new(1f, 2f, 3f), Quaternion.identity);
        // The listener is moved, not the emitter. The music emitter is a child of the listener in
        // the template and so arrives at the same position.
        AssertNear(new(1f, 2f, 3f), manager.DefaultMusicEmitter!.transform.position);
        Assert.Same(WwiseHelper.GetDefaultAudioListener(), manager.DefaultVoiceEmitter!.transform.parent!.sceneObject);
        Assert.False(manager.Init(new(), new(), null));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void TimelineStopsItsSoundsAndRestoresMusic(bool isInterrupted)
    {
        InitializeManager();
        // This is the music that the timeline must bring back when it finishes or is stopped.
        manager.PlayMusic("Once");
        static TimelineClip CreateClip(string name, WwiseProvider.AudioAPIType type, double start = 0) =>
            new()
            {
                start = start,
                asset = new SoundPlayableAsset { eventName = name, apiType = type },
                duration = 0.25,
            };
        var source = new SceneObject("Source");
        // The director starts when its object becomes active, so the object stays inactive until
        // the tracks and the binding are in place.
        source.SetActive(false);
        TimelineDirector director = source.AddComponent<TimelineDirector>();
        director.asset = new()
        {
            tracks =
            [
                new SoundTrack
                {
                    // The clips overlap: Forever runs from 0 to 0.25, the first Endless from 0.2
                    // to 0.45 and the second from 0.4 to 0.65. Each handover thus happens while
                    // the previous clip is still active.
                    clips =
                    [
                        CreateClip("Forever", WwiseProvider.AudioAPIType.PlayMusic),
                        CreateClip("Endless", WwiseProvider.AudioAPIType.PlayMusic, start: 0.2),
                        CreateClip("Endless", WwiseProvider.AudioAPIType.PlayMusic, start: 0.4),
                    ],
                },
                new SoundTrack { name = "Sounds", clips = [CreateClip("Forever", WwiseProvider.AudioAPIType.PlaySound)] },
            ],
        };
        director.SetBinding("Sounds", source);
        source.SetActive(true);
        Frame.Run(0.1);
        Assert.Equal(("Forever", true), (manager.CurrentMusic, manager.IsSoundEventPlaying(source, "Forever")));
        if (isInterrupted)
            director.Stop();
        else
        {
            Frame.Run(0.22);
            Assert.Equal("Endless", manager.CurrentMusic);
            Frame.Run(0.1);
            Frame.Run(0.1);
            // The first Endless clip is over by now. Half a second of mixing would expose a stop
            // issued at its end, which must not silence the second clip with the same event.
            MixSeconds(0.5);
            Assert.True(manager.IsSoundEventPlaying(manager.DefaultMusicEmitter, "Endless"));
            // Moves the timeline past 0.65, the end of its last clip, so both cases now expect the
            // earlier music and no sound on the source.
            Frame.Run(0.3);
        }
        MixSeconds(0.5);
        Assert.Equal(("Once", false), (manager.CurrentMusic, manager.IsSoundEventPlaying(source, "Forever")));
    }

    /// <summary>Some languages get their voice files later.</summary>
    [Fact]
    public void VoicesPlayOnceLanguageHasFiles()
    {
        InitializeManager();
        SoundEvent wordEvent = new() { name = "Word", actions = [new() { does = SoundActionKind.Play, name = "Tone" }] };
        SoundNode toneNode = new() { name = "Tone", files = ["wave"] };
        var bank = new SoundBank
        {
            isLocalized = true,
            sounds = [toneNode],
            events = [wordEvent],
        };
        // The language is part of the path, so this bank exists for Known and not yet for Coming.
        AddBank("Known/Talk", bank);
        var record = new WwiseAkEvent
        {
            ID = SoundEvent.GetId("Word"),
            Name = "Word",
            Duration = 1f,
        };
        manager.LoadWwiseBanksManifest(new() { SoundBankList = [new() { SoundBankName = "Talk", EventList = [record] }] });
        // Setting the language comes first, and if it is refused, no voice is requested. A voice
        // ID other than 0 means that the bank was found and the voice started.
        bool CanSpeak(string language) => manager.SetLocalization(language) && manager.PlayVoice("Word", null, 0, null, 0) != 0;
        Assert.False(CanSpeak("Coming"));
        Assert.Contains("Talk", TakeProblem());
        // A language without files must not spoil the others: switching away from Known and back
        // leaves its voices working.
        Assert.Equal((true, false, true), (CanSpeak("Known"), CanSpeak("Coming"), CanSpeak("Known")));

        // The voice bank is added while scripts continue to request voices.
        Assert.False(CanSpeak("Coming"));
        AddBank("Coming/Talk", bank);
        // The results in the loop are ignored. After 26 steps of 10 seconds, 260 seconds in all, a
        // request must succeed, so a failed load may not be remembered longer than that even
        // though requests keep arriving.
        for (int i = 0; i < 26; i++)
        {
            clockTime += 10.0;
            TickManager();
            CanSpeak("Coming");
        }
        Assert.True(CanSpeak("Coming"));
    }

    /// <summary>A sound advances in real time, whereas a timeline can pause and seek.</summary>
    [Fact]
    public void TimelineSoundFollowsPauseAndSeek()
    {
        InitializeManager();
        var source = new SceneObject("Source");
        TimelineDirector director = CreateTimeline(source, seconds: 1);
        // Playback begins in the middle of the clip, so the sound has to start at 0.5 seconds as
        // well.
        director.time = 0.5;
        director.Play();
        Time.timeScale = 0f;
        // Two seconds exceed the remaining half second, so the sound must be held and not just
        // left running. After the pause, 0.4 more seconds bring it to 0.9, still short of its end.
        AssertPlaying(2.0, true);
        Time.timeScale = 1f;
        AssertPlaying(0.4, true);
        // Seeking back moves the sound to 0.1: after 0.8 seconds it is at 0.9 and plays, after
        // another 0.2 it has ended. The later seek to 0.7 revives it for 0.3 seconds in the same
        // way.
        director.time = 0.1;
        AssertPlaying(0.8, true);
        AssertPlaying(0.2, false);
        director.time = 0.7;
        AssertPlaying(0.2, true);
        AssertPlaying(0.2, false);
        director.time = 0;
        AssertPlaying(0.1, true);
        // Five frames take the timeline to about 1.25 seconds with no mixing between them. The
        // sound has played roughly 0.1 seconds, yet it must count as finished because the timeline
        // has passed its length.
        for (int i = 0; i < 5; i++)
            Frame.Run(0.25);
        AssertPlaying(0.3, false);

        void AssertPlaying(double seconds, bool isExpected)
        {
            // The frames run by MixSeconds have a length of zero, so the sound advances here while
            // the timeline stands still. A sound that reaches its end must not be restarted by
            // this lag.
            MixSeconds(seconds);
            Assert.Equal(isExpected, manager.IsSoundEventPlaying(source, "Once"));
        }
    }

    /// <summary>A timeline advances by a limited time in a long frame, whereas the sound plays for the full time.</summary>
    [Fact]
    public void TimelineSoundIsSynchronizedAfterLongFrame()
    {
        InitializeManager();
        var source = new SceneObject("Source");
        // The clip lasts 2 seconds and the sound 1, so the sound ends by its own length while its
        // clip is still active.
        CreateTimeline(source, seconds: 2).Play();
        Frame.Run(0.1);
        // The timeline advances by a third of a second in each frame. The sound ends in the last frame and does not restart.
        for (int frame = 1; frame < 5; frame++)
        {
            Assert.Equal(frame < 4, manager.IsSoundEventPlaying(source, "Once"));
            // Mixes past the end of the wave without frames, as in a stalled game. The long frame
            // that follows must bring the sound back to the position of the timeline as long as
            // that is below 1 second.
            MixSeconds(2.0, runsFrames: false);
            Frame.Run(2.0);
        }
    }

    [Theory]
    [InlineData(WwiseProvider.AudioAPIType.PlaySound)]
    [InlineData(WwiseProvider.AudioAPIType.PlayMusic)]
    public void SoundLongerThanClipResumesAndEnds(WwiseProvider.AudioAPIType type)
    {
        InitializeManager();
        bool isMusic = type == WwiseProvider.AudioAPIType.PlayMusic;
        // No binding is set, so a plain sound plays without a source, whereas music plays on the
        // manager's music emitter.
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
            // While the sound is paused, a script requests the same music and the timeline stops.
            // The paused music must then resume for the script and not stay held by the timeline.
            manager.PlayMusic("Once");
            director.Stop();
        }
        Time.timeScale = 1f;
        Frame.Run(0.3);
        Assert.True(manager.IsSoundEventPlaying(emitter, "Once"));
        // More than the full length of the sound, so it has to end wherever it resumed and must
        // not start over.
        MixSeconds(1.2);
        Assert.False(manager.IsSoundEventPlaying(emitter, "Once"));
    }

    /// <summary>
    /// The music of a timeline must continue after its end if a script has requested the same music, for example for the next
    /// scene.
    /// </summary>
    [Fact]
    public void TimelineMusicContinuesIfScriptRequestsIt()
    {
        InitializeManager();
        manager.PlayMusic("Once");
        TimelineDirector director = new SceneObject("Source").AddComponent<TimelineDirector>();
        var asset = new SoundPlayableAsset { eventName = "Forever", apiType = WwiseProvider.AudioAPIType.PlayMusic };
        director.asset = new() { tracks = [new SoundTrack { clips = [new() { duration = 1, asset = asset }] }] };
        director.Play();
        Frame.Run(0.1);
        // Forever already plays for the timeline, so this request changes who wants it and not
        // what is heard. Stopping the director must then neither silence it nor restore Once.
        manager.PlayMusic("Forever");
        director.Stop();
        MixSeconds(0.5);
        Assert.Equal("Forever", manager.CurrentMusic);
        Assert.True(manager.IsSoundEventPlaying(manager.DefaultMusicEmitter, "Forever"));
    }

    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void SoundOfDestroyedSourceIsNotPlayed(int framesBefore)
    {
        InitializeManager();
        var stage = new SceneObject("Stage");
        // The source is separate from the stage, so destroying it leaves the director running with
        // a lost binding.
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
        // With 0 the source is gone before the first frame, with 1 the timeline already runs but
        // has not reached the clip at 0.1.
        for (int i = 0; i < framesBefore; i++)
            Frame.Run(0.05);
        Engine.Object.DestroyImmediate(source);
        for (int i = 0; i < 3; i++)
            Frame.Run(0.2);
        // The sound must not fall back to playing without a source. Forever is endless, so it
        // cannot have ended by itself before this check.
        Assert.False(manager.IsSoundEventPlaying(null, "Forever"));
    }

    void InitializeManager()
    {
        // Sound is mixed when a test calls the mixer, so the progress of a sound does not depend
        // on real time.
        SoundOutput.IsManual = true;
        AddBank(
            "Init",
            new()
            {
                parameters = [new() { name = "Wind" }],
                states = [new() { name = "Time", values = ["Day", "Night"] }],
                switches = [new() { name = "Ground", values = ["Grass", "Snow"] }],
            }
        );
        // Holds the sounds without events, while bank Two has the events without sounds. Playing
        // one of them therefore depends on both banks, which the tests of loading use. Hum loops
        // and never ends by itself.
        AddBank(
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
        AddBank(
            "Two",
            new() { events = [CreateEvent("Once", "Tone"), CreateEvent("Forever", "Hum"), CreateEvent("Endless", "Hum")] }
        );
        AddBank(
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
                events = [CreateEvent("BGM_GameEnter", "Music"), CreateEvent("BGM_None", "")],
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
                    EventList =
                    [
                        CreateManifestEvent("Once"),
                        CreateManifestEvent("Forever", isEndless: true),
                        CreateManifestEvent("Endless", isEndless: true),
                    ],
                },
                new()
                {
                    SoundBankName = "Music",
                    EventList = [CreateManifestEvent("BGM_GameEnter", isEndless: true), CreateManifestEvent("BGM_None")],
                },
            ],
        };
        var template = new SceneObject("WwiseGlobal");
        var listener = new SceneObject("AudioListener");
        listener.transform.SetParent(template.transform);
        foreach (string name in (string[])["SFXEmitter", "VoiceEmitter", "MusicEmitter"])
            new SceneObject(name).transform.SetParent(listener.transform);
        Assert.True(manager.Init(new(), manifest, template));
        // The manager must work without the template after Init. Removing it also matters for
        // Dispose, which expects to find no object of this name.
        Engine.Object.DestroyImmediate(template);
        // The provider is available after Init, so the clock is replaced here, before any sound is
        // played.
        manager.WwiseProvider!.Clock = () => clockTime;

        static SoundEvent CreateEvent(string name, string sound) =>
            new() { name = name, actions = sound == "" ? [] : [new() { does = SoundActionKind.Play, name = sound }] };

        // An endless event states a duration of 0 and is recognized by its type. Events starting
        // with BGM name no further banks, because the Music bank contains their sound as well.
        static WwiseAkEvent CreateManifestEvent(string name, bool isEndless = false) =>
            new()
            {
                ID = SoundEvent.GetId(name),
                Name = name,
                Duration = isEndless ? 0f : (float)Second,
                DurationType = isEndless ? DurationTypeEnum.Infinite : DurationTypeEnum.OneShot,
                SoundBankList = name.StartsWith("BGM") ? [] : ["One", "Init"],
            };
    }

    /// <summary>Adds a sound bank at the path at which the client searches for it.</summary>
    void AddBank(string name, SoundBank bank)
    {
        // One second of silence with one 16-bit sample per frame: at a rate of 48000, for example,
        // 96000 bytes. Silence is enough because the tests ask whether a sound plays and not how
        // it sounds.
        var oneSecondWave = new StoredWave(
            new byte[(int)(Mixer.Rate * Second) * sizeof(short)],
            1,
            Mixer.Rate,
            (long)(Mixer.Rate * Second),
            false
        );
        // The key must equal the file name in the sound nodes. The wave is stored in each bank,
        // including those without sounds.
        files.Add(
            PackedBank.BankDirectory + name + PackedBank.Extension,
            PackedBank.Write(StoredFile.Write(bank), new Dictionary<string, StoredWave> { ["wave"] = oneSecondWave })
        );
    }

    /// <summary>Creates a timeline that plays a sound.</summary>
    static TimelineDirector CreateTimeline(SceneObject source, double seconds)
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

    /// <summary>
    /// Lets the manager act on the current clockTime, then mixes at least one block and runs a
    /// frame, so that the effects of the tick have arrived before the next check.
    /// </summary>
    void TickManager()
    {
        manager.Tick();
        MixSeconds(0.01);
    }

    /// <summary>
    /// Mixes whole blocks, so the time is rounded up: with blocks of 512 frames at a rate of 48000,
    /// 0.1 seconds become 10 blocks or about 0.107 seconds. Tests therefore keep some distance from
    /// the exact end of a sound. The frame after each block has a length of zero and does not
    /// advance timelines.
    /// </summary>
    static void MixSeconds(double seconds, bool runsFrames = true)
    {
        var block = new float[Mixer.BlockFrames * 2];
        for (double time = 0.0; time < seconds; time += Mixer.BlockFrames / (double)Mixer.Rate)
        {
            SoundOutput.Mixer.Mix(block);
            if (runsFrames)
                Frame.Run(0.0);
        }
    }

    /// <summary>
    /// A callback without event information leaves the ID empty, which is why the expected text for
    /// sounds that never started ends with a space.
    /// </summary>
    void RecordEnd(object? cookie, AkCallbackType type, AkCallbackInfo? information) =>
        endEvents.Add($"{type} {(information as AkEventCallbackInfo)?.playingID}");
}
