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

    /// <summary>The player is to draw into a texture, which it gets when it is prepared: only then the size of its clip is known.</summary>
    public bool isWanted;

    public void GiveTo(VideoPlayer player)
    {
        if (!isWanted || player.targetTexture.Exists() || !player.clip.Exists())
            return;
        ReleaseUnused();
        // One that cannot be read has no size.
        player.targetTexture = RenderTexture.GetTemporary(Math.Max(player.clip.width, 1), Math.Max(player.clip.height, 1));
        taken.Add(player.targetTexture);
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
