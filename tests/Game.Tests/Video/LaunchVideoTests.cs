/*
 * Checks that LaunchVideo hides its cover object once the clip can play or has failed to load.
 * Each case builds a player, adds the component to it and runs frames until the cover is inactive.
 */
using Engine;
using Engine.Sound;
using Engine.Video;
using EngineTests.Rendering;

namespace GameTests.Video;

public sealed class LaunchVideoTests : DrawingTest
{
    /// <summary>The screen must not stay covered, even if the clip is damaged.</summary>
    [Theory]
    [InlineData(false, false)]
    [InlineData(true, false)]
    [InlineData(false, true)]
    public void CoverIsHiddenWhenVideoIsReadyOrDamaged(bool isDamaged, bool isPreparedEarly)
    {
        SoundOutput.IsManual = true;
        var cover = new SceneObject("Cover");
        VideoPlayer player = new SceneObject("Video").AddComponent<VideoPlayer>();
        // The player must not start on its own, so that isPlaying at the end shows the work of
        // LaunchVideo.
        player.playOnCreate = false;
        player.clip = isDamaged
            ? (VideoClip)AssetFormats.Load("Damaged.mp4", new byte[99], typeof(VideoClip))!
            : TestVideoClips.CreateClip(64, 32);
        if (isPreparedEarly)
        {
            // Here preparation ends before LaunchVideo exists, so the component cannot rely on
            // being told about it later.
            player.Prepare();
            RunFramesUntil(() => player.isPrepared);
        }

        LaunchVideo launch = player.sceneObject.AddComponent<LaunchVideo>();
        (launch.video, launch.backgroup) = (player, cover);
        RunFramesUntil(() => !cover.activeSelf);
        if (isDamaged)
            Assert.Contains("Damaged.mp4 cannot be shown", TakeProblem());
        else
            Assert.Equal((true, true), (player.isPlaying, player.isLooping));
    }
}
