using Engine;
using Engine.Video;

/// <summary>
/// Shows a video in front of the main camera's view. The target camera is updated in each frame, because the main camera can
/// change while scenes are loaded.
/// </summary>
sealed class MainCameraVideo : Component
{
    public override void LateUpdate()
    {
        if (GetComponent<VideoPlayer>() is { isPlaying: true } player && player.targetCamera != Camera.main)
            player.targetCamera = Camera.main;
    }
}
