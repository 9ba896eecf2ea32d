using Engine;
using Engine.Video;

/// <summary>Keeps a film over what the main camera shows, also when another one becomes that: films play while scenes are loaded.</summary>
sealed class VideoOverScenes : Component
{
    public override void LateUpdate()
    {
        if (GetComponent<VideoPlayer>() is { isPlaying: true } player && player.targetCamera != Camera.main)
            player.targetCamera = Camera.main;
    }
}
