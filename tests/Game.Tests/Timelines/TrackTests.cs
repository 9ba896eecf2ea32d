/*
 * Plays single timeline tracks on a director and checks what they do to scripts, a video player
 * and a character. Each test binds its target by the track's name and calls Play, which assigns
 * the tracks and only then activates the stage. Time advances through Run and Frame.Run, and the
 * tests change the director's time, its pause state or the time scale in between. Clips come from
 * small factory methods at the end of the class.
 */
using Engine;
using Engine.Timelines;
using Engine.Video;
using GameTests.Animation;
using Tests.Scripts;
using VoskEngine;

namespace GameTests.Timelines;

/// <summary>Tests the effects of the game's own timeline clips.</summary>
public sealed class TrackTests : CharacterTest
{
    readonly SceneObject stage;
    readonly TimelineDirector director;

    public TrackTests()
    {
        stage = new("Stage");
        // The stage is inactive while the director is added and bound, so that nothing plays
        // before Play has supplied the tracks.
        stage.SetActive(false);
        director = stage.AddComponent<TimelineDirector>();
    }

    [Fact]
    public void ScriptsHearOfEventsSectionsAndAllLinesAtOnce() =>
        WithScripts(() =>
        {
            // Replaces the game's script modules with fakes that append their name and arguments
            // to one shared list, which also records the order of the calls. The parent packages
            // "ui" and "ui.utils" need entries too, because Python imports them before
            // "ui.utils.ui_utils".
            Python.Execute(
                """
                import sys
                from types import ModuleType

                calls = sys.timeline_calls = []
                def add_module(name, function):
                    module = sys.modules[name] = ModuleType(name)
                    setattr(module, function, lambda *arguments: calls.append((name, *arguments)))
                add_module("TimeLineGlobal", "DistachGlobalEvent")
                add_module("game_manager", "DistachGlobalEvent")
                add_module("wwise_manager", "DistachPlayDialogEvent")
                add_module("ui", "")
                add_module("ui.utils", "")
                add_module("ui.utils.ui_utils", "ShowTimelineDialogue")
                """
            );
            // The dialog lines start at 0.5 and 1.5 but must arrive in a single call, as lists of
            // starts, durations and texts. The other notifications arrive one by one when their
            // time comes.
            Play(
                new GameNotifyTrack
                {
                    clips =
                    [
                        Notify(0.5, NotifyType.Dialog, "one"),
                        Notify(1.5, NotifyType.Dialog, "two"),
                        Notify(0.5, NotifyType.GlobalEvent, "door", "open"),
                        Notify(0.75, NotifyType.Wwise, "VO_Hello"),
                    ],
                },
                new TimelineLoopTrack { clips = [Clip(1.25, 0.5, new TimelineLoopClip())] }
            );
            // Stops inside the loop clip, which covers 1.25 to 1.75, so the pause events expected
            // below must come from Stop. Both receive the start of the clip, "1.25", as text.
            Run(1.5);
            director.Stop();
            // Compares the calls in their exact order, then removes the fake modules so that later
            // scripts in the same interpreter do not import them.
            Python.Execute(
                """
                import sys
                assert sys.timeline_calls == [
                    ("ui.utils.ui_utils", [0.5, 1.5], [0.5, 0.5], ["one", "two"]),
                    ("game_manager", "door", "open"),
                    ("wwise_manager", "VO_Hello"),
                    ("TimeLineGlobal", "on_timeline_loop_clip_play", "1.25"),
                    ("game_manager", "on_timeline_loop_clip_play", "1.25"),
                    ("TimeLineGlobal", "on_timeline_loop_clip_pause", "1.25"),
                    ("game_manager", "on_timeline_loop_clip_pause", "1.25"),
                ], sys.timeline_calls
                for name in "TimeLineGlobal", "game_manager", "wwise_manager", "ui", "ui.utils", "ui.utils.ui_utils":
                    del sys.modules[name]
                """
            );
        });

    [Fact]
    public void AFilmThatIsOverDoesNotBeginAnewWhenItsTimelineGoesOn()
    {
        // A player without a clip ends immediately.
        VideoPlayer player = new SceneObject("Film").AddComponent<VideoPlayer>();
        // Only the track may start the player, otherwise an end from its own start would be
        // counted as well.
        player.playOnCreate = false;
        int ends = 0;
        player.endReached += _ => ends++;
        director.SetBinding("Film", player);
        Play(new VideoTrack { name = "Film", clips = [Clip(0, 2, new VideoPlayableAsset())] });
        Run(0.5);
        // The clip lasts 2 s, so the timeline is still inside it when it is paused and continued.
        // Starting the ended film again would raise a second end event.
        director.Pause();
        Run(0.5);
        director.Play();
        Run(0.5);
        Assert.Equal(1, ends);
    }

    [Fact]
    public void AFilmGoesAlongWhenItsTimelineJumps()
    {
        VideoPlayer player = new SceneObject("Film").AddComponent<VideoPlayer>();
        player.enabled = false;
        director.SetBinding("Film", player);
        // The timeline begins in the middle of the clip: at time 2, a clip that starts at 0.5 must
        // show its film at 1.5.
        director.time = 2;
        Play(new VideoTrack { name = "Film", clips = [Clip(0.5, 4, new VideoPlayableAsset())] });
        Frame.Run(0.25);
        Assert.Equal((1.5, true), (player.time, player.isPlaying));
        Frame.Run(0.25);
        // A small difference is corrected without a jump of the video.
        director.time += 0.05;
        Frame.Run(0.25);
        Assert.Equal(1.5, player.time);
        // The film has to stop with the game time, although the director itself is not paused.
        Time.timeScale = 0f;
        Frame.Run(0.25);
        Assert.False(player.isPlaying);
        // A jump must reach the film even while it stands still: 1 - 0.5 = 0.5. It continues only
        // when the time scale is positive again.
        director.time = 1;
        Frame.Run(0.25);
        Assert.Equal((0.5, false), (player.time, player.isPlaying));
        Time.timeScale = 1f;
        Frame.Run(0.25);
        Assert.True(player.isPlaying);
    }

    [Fact]
    public void ACharacterIsToldOnceForEachClipWhatToDo()
    {
        MixAnimationMecanim hero = Character("Move", "StartPose");
        Animator animator = hero.animator!;
        director.SetBinding("Hero", hero);
        Play(
            new MixAnimationTrack
            {
                name = "Hero",
                clips = [Clip(0, 1, Act("Run")), Clip(1, 0.01, Act("Idle")), Clip(1.5, 1, Act("Jump")), Clip(3, 1, Act("None"))],
            }
        );
        // The clips of the character are loaded slightly later.
        hero.isInited = false;
        Frame.Run(Step);
        hero.isInited = true;
        Frame.Run(Step);
        Assert.True(hero.IsRun());
        // Clears the flag by hand within the Run clip. If the track repeated its command in each
        // frame, the flag would be set again.
        animator.SetBool("isRun", false);
        Run(0.5);
        Assert.False(hero.IsRun());
        // Makes the character run again, so that only the Idle clip at 1 can stop it. That clip
        // lasts 0.01 s and no frame needs to fall inside it for its command to count.
        hero.Run();
        Run(0.6); // the clip in this interval is shorter than a frame
        Assert.False(hero.IsRun());
        // Passes 1.5, where the Jump clip starts and sets the state to 12.
        Run(0.5);
        Assert.Equal(12, animator.GetInteger("State"));
    }

    /// <summary>
    /// The asset must be assigned before the stage becomes active, because activation starts the
    /// director.
    /// </summary>
    void Play(params TimelineTrack[] tracks)
    {
        director.asset = new() { tracks = tracks };
        stage.SetActive(true);
    }

    /// <summary>
    /// The fixed duration of 0.5 is what the script test expects in its list of durations.
    /// </summary>
    static TimelineClip Notify(double start, NotifyType type, string what, string more = "") =>
        Clip(
            start,
            0.5,
            new GameNotifyClip
            {
                template = new()
                {
                    notifyType = type,
                    param1 = what,
                    param2 = more,
                },
            }
        );

    static MixAnimationPlayClip Act(string action) => new() { action = action };

    static TimelineClip Clip(double start, double duration, PlayableAsset asset) =>
        new()
        {
            start = start,
            duration = duration,
            asset = asset,
        };
}
