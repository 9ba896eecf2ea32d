using Engine;
using Engine.UI;
using Engine.Video;

/// <summary>
/// Manages the temporary textures of a video player. The texture of the last clip is kept until the object's image shows the next
/// one. All textures are released together with the player.
/// </summary>
sealed class VideoTexture : Component
{
    readonly List<RenderTexture> textures = [];

    /// <summary>
    /// Whether the player draws to a texture. The texture is assigned when the clip is prepared, because its size is not known
    /// before.
    /// </summary>
    public bool isTextureTarget;

    public void AssignTexture(VideoPlayer player)
    {
        if (!isTextureTarget || player.targetTexture.Exists() || !player.clip.Exists())
            return;
        ReleaseUnused();
        // An unreadable clip has no size.
        player.targetTexture = RenderTexture.GetTemporary(Math.Max(player.clip.width, 1), Math.Max(player.clip.height, 1));
        textures.Add(player.targetTexture);
    }

    public void ReleaseUnused()
    {
        Texture? visibleTexture = GetComponent<RawImage>()?.texture;
        Texture? targetTexture = GetComponent<VideoPlayer>()?.targetTexture;
        foreach (RenderTexture texture in textures.FindAll(texture => texture != visibleTexture && texture != targetTexture))
        {
            textures.Remove(texture);
            RenderTexture.ReleaseTemporary(texture);
        }
    }

    public override void OnDestroy() => textures.ForEach(RenderTexture.ReleaseTemporary);
}
