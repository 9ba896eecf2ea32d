using Engine;
using Engine.Video;

/// <summary>Plays a video in a loop. An image covers the screen until the video is ready.</summary>
public sealed class LaunchVideo : Component
{
    public SceneObject? backgroup;
    public VideoPlayer? video;

    public override void Start() => PlayLaunchVideo();

    public void PlayLaunchVideo()
    {
        if (!video.Exists())
            return;
        video.isLooping = true;
        if (video.isPrepared)
        {
            VideoPrepareFinish(video);
            return;
        }
        video.prepareCompleted += VideoPrepareFinish;
        video.Prepare();
    }

    public void VideoPrepareFinish(VideoPlayer play)
    {
        play.Play();
        if (backgroup.Exists())
            backgroup.SetActive(false);
    }
}
