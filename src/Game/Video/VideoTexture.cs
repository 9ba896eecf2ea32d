using Engine;
using Engine.Video;

/// <summary>The texture from the pool that a player draws into. It goes back there with the player at the latest.</summary>
sealed class VideoTexture : Component
{
    RenderTexture? taken;

    /// <summary>A texture of the size of the player's clip.</summary>
    public static RenderTexture Take(VideoPlayer player)
    {
        var holder = player.GetOrAddComponent<VideoTexture>();
        holder.Release();
        // One that cannot be read has no size.
        return holder.taken = RenderTexture.GetTemporary(Math.Max(player.clip!.width, 1), Math.Max(player.clip.height, 1));
    }

    public void Release()
    {
        RenderTexture.ReleaseTemporary(taken);
        taken = null;
    }

    public override void OnDestroy() => Release();
}
