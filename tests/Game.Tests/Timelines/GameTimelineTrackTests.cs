/*
 * Plays the game's timeline tracks on a director and checks what they do to scripts, a video
 * player and a character. The constructor keeps the stage inactive; a test sets its bindings and
 * start time and then calls PlayTracks, which assigns the tracks and activates the stage, and this
 * starts the director. Frames of chosen length then move the timeline across the borders of the
 * clips. Small factory methods build the clips, whose starts and durations are in seconds.
 */
using Engine;
using Engine.Timelines;
using Engine.Video;
using GameTests.Animation;
using Tests.Scripts;
using VoskEngine;

namespace GameTests.Timelines;

/// <summary>Tests the effects of the game's own timeline clips.</summary>
public sealed class GameTimelineTrackTests : CharacterTest
{
    readonly SceneObject stage;
    readonly TimelineDirector director;

    public GameTimelineTrackTests()
    {
        // Activating the stage starts the director, so it must stay inactive until the tracks and
        // bindings are complete.
        stage = new("Stage");
        stage.SetActive(false);
        director = stage.AddComponent<TimelineDirector>();
    }

    [Fact]
    public void TimelineNotifiesScriptsOfEventsLoopsAndDialogue() =>
        RunWithPython(() =>
        {
            // Replaces the script modules with stubs that append their name and arguments to one
            // shared list. The list hangs on sys so that the second script can read it, and it
            // records the order across modules.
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
            // Both dialogue clips arrive in one call at the front of the list, with their starts,
            // durations and texts, although the second begins at 1.5. The other clips are reported
            // at their own start: 0.5, 0.75 and 1.25.
            PlayTracks(
                new GameNotifyTrack
                {
                    clips =
                    [
                        NotifyClip(0.5, NotifyType.Dialog, "one"),
                        NotifyClip(1.5, NotifyType.Dialog, "two"),
                        NotifyClip(0.5, NotifyType.GlobalEvent, "door", "open"),
                        NotifyClip(0.75, NotifyType.Wwise, "VO_Hello"),
                    ],
                },
                new TimelineLoopTrack { clips = [CreateClip(1.25, 0.5, new TimelineLoopClip())] }
            );
            // The loop clip lasts from 1.25 to 1.75, so stopping at 1.5 interrupts it, and the
            // pause notification has to come from the stop.
            Run(1.5);
            director.Stop();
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
    public void FinishedVideoDoesNotRestartWhenTimelineResumes()
    {
        // A player without a clip ends immediately.
        VideoPlayer player = new SceneObject("Film").AddComponent<VideoPlayer>();
        // Leaves the start to the timeline, so that the end counted below belongs to the clip.
        player.playOnCreate = false;
        int endCount = 0;
        player.endReached += _ => endCount++;
        director.SetBinding("Film", player);
        PlayTracks(new VideoTrack { name = "Film", clips = [CreateClip(0, 2, new VideoPlayableAsset())] });
        Run(0.5);
        director.Pause();
        Run(0.5);
        // The timeline resumes inside the two-second clip whose video is already over. A second
        // start would end at once again and raise the count to 2.
        director.Play();
        Run(0.5);
        Assert.Equal(1, endCount);
    }

    [Fact]
    public void VideoFollowsSeekAndPauseOfTimeline()
    {
        VideoPlayer player = new SceneObject("Film").AddComponent<VideoPlayer>();
        player.enabled = false;
        director.SetBinding("Film", player);
        // The clip starts at 0.5, so a timeline at 2 seconds puts the video at 1.5. The player
        // starts out disabled and must still be playing after the first frame.
        director.time = 2;
        PlayTracks(new VideoTrack { name = "Film", clips = [CreateClip(0.5, 4, new VideoPlayableAsset())] });
        Frame.Run(0.25);
        Assert.Equal((1.5, true), (player.time, player.isPlaying));
        Frame.Run(0.25);
        // A small difference is corrected without a jump of the video.
        director.time += 0.05;
        Frame.Run(0.25);
        Assert.Equal(1.5, player.time);
        Time.timeScale = 0f;
        Frame.Run(0.25);
        Assert.False(player.isPlaying);
        // A seek must reach the video during the pause too: 1 minus the clip start of 0.5 gives
        // 0.5, and the player stays paused.
        director.time = 1;
        Frame.Run(0.25);
        Assert.Equal((0.5, false), (player.time, player.isPlaying));
        Time.timeScale = 1f;
        Frame.Run(0.25);
        Assert.True(player.isPlaying);
    }

    [Fact]
    public void EachClipStartsCharacterActionOnce()
    {
        MixAnimationMecanim character = Character("Move", "StartPose");
        Animator animator = character.animator!;
        director.SetBinding("Hero", character);
        PlayTracks(
            new MixAnimationTrack
            {
                name = "Hero",
                clips =
                [
                    CreateClip(0, 1, ActionClip("Run")),
                    CreateClip(1, 0.01, ActionClip("Idle")),
                    CreateClip(1.5, 1, ActionClip("Jump")),
                    CreateClip(3, 1, ActionClip("None")),
                ],
            }
        );
        // The clips of the character are loaded slightly later.
        character.isInited = false;
        // The first clip begins while the character is not ready, so its action must be kept and
        // applied once isInited is true.
        Frame.Run(Step);
        character.isInited = true;
        Frame.Run(Step);
        Assert.True(character.IsRun());
        // Undoing the action by hand shows whether the clip applies it again during its remaining
        // time, which it must not.
        animator.SetBool("isRun", false);
        Run(0.5);
        Assert.False(character.IsRun());
        character.Run();
        Run(0.6); // the clip in this interval is shorter than a frame
        Assert.False(character.IsRun());
        // Carries the timeline past 1.5, where the Jump clip starts, but not as far as the clip at
        // 3.
        Run(0.5);
        Assert.Equal(12, animator.GetInteger("State"));
    }

    /// <summary>
    /// Call this after the bindings and the start time are set, since activating the stage starts
    /// playback.
    /// </summary>
    void PlayTracks(params TimelineTrack[] tracks)
    {
        director.asset = new() { tracks = tracks };
        stage.SetActive(true);
    }

    /// <summary>
    /// Each notification lasts 0.5 seconds, which is where the durations in the expected dialogue
    /// call come from.
    /// </summary>
    static TimelineClip NotifyClip(double start, NotifyType type, string parameter, string secondParameter = "") =>
        CreateClip(
            start,
            0.5,
            new GameNotifyClip
            {
                template = new()
                {
                    notifyType = type,
                    param1 = parameter,
                    param2 = secondParameter,
                },
            }
        );

    static MixAnimationPlayClip ActionClip(string action) => new() { action = action };

    static TimelineClip CreateClip(double start, double duration, PlayableAsset asset) =>
        new()
        {
            start = start,
            duration = duration,
            asset = asset,
        };
}
