using Engine;
using Engine.UI;
using Engine.Video;

/// <summary>
/// The textures from the pool that a player draws into. The last clip's stays until the object's image shows the next one; all go back
/// with the player.
/// </summary>
sealed class VideoTexture : Component
{
    readonly List<RenderTexture> taken = [];

    /// <summary>A texture of the size of the player's clip.</summary>
    public static RenderTexture Take(VideoPlayer player)
    {
        var holder = player.GetOrAddComponent<VideoTexture>();
        holder.ReleaseUnused();
        // One that cannot be read has no size.
        var texture = RenderTexture.GetTemporary(Math.Max(player.clip!.width, 1), Math.Max(player.clip.height, 1));
        holder.taken.Add(texture);
        return texture;
    }

    public void ReleaseUnused()
    {
        Texture? shown = GetComponent<RawImage>()?.texture;
        Texture? drawn = GetComponent<VideoPlayer>()?.targetTexture;
        foreach (RenderTexture texture in taken.FindAll(texture => texture != shown && texture != drawn))
        {
            taken.Remove(texture);
            RenderTexture.ReleaseTemporary(texture);
        }
    }

    public override void OnDestroy() => taken.ForEach(RenderTexture.ReleaseTemporary);
}
