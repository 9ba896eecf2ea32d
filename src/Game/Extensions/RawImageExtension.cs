using Engine;
using Engine.UI;

namespace VoskPallad;

/// <summary>How scripts give raw images their pictures.</summary>
public static class RawImageExtension
{
    public static void SetImageWithPath(this RawImage image, string path) => ComingPicture.Load(image, path);

    /// <summary>Gives the image a material of its own with a shader.</summary>
    public static void SetImageShader(this RawImage image, string path) => ImageExtension.SetShader(image, path);

    /// <summary>Shows a picture by way of the atlas, if that is in use.</summary>
    public static void PackTexture(this RawImage image, string path) =>
        ComingPicture.Load(image, path, isPacked: TextureAtlasManager.IsUsingDynamicTexture());

    public static Texture2D? GetTexture2D(this RawImage image) => image.mainTexture as Texture2D;

    /// <param name="packedPath">The path by which the atlas has the picture; null to show it without the atlas.</param>
    internal static void Show(this RawImage image, Texture2D? texture, string? packedPath)
    {
        if (packedPath is not null)
        {
            image.GetOrAddComponent<RawImageAgent>().PackTexture(packedPath, texture);
            return;
        }
        // The atlas has shown a part of itself.
        if (image.GetComponent<RawImageAgent>() is { } agent)
        {
            agent.Release();
            image.uvRect = new(0f, 0f, 1f, 1f);
        }
        image.texture = texture;
    }
}
