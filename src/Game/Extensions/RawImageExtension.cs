using Engine;
using Engine.UI;

namespace VoskPallad;

/// <summary>How scripts give raw images their pictures.</summary>
public static class RawImageExtension
{
    public static void SetImageWithPath(this RawImage image, string path) =>
        ShownAssets.Load<Texture2D>(
            image,
            path,
            texture =>
            {
                // The atlas has shown a part of itself.
                if (image.GetComponent<RawImageAgent>() is { } agent)
                {
                    agent.Release();
                    image.uvRect = new(0f, 0f, 1f, 1f);
                }
                image.texture = texture;
            }
        );

    /// <summary>Gives the image a material of its own with a shader.</summary>
    public static void SetImageShader(this RawImage image, string path) => ImageExtension.SetShader(image, path);

    /// <summary>Shows a picture by way of the atlas, if that is in use.</summary>
    public static void PackTexture(this RawImage image, string path)
    {
        if (!TextureAtlasManager.IsUsingDynamicTexture())
            image.SetImageWithPath(path);
        else
            ShownAssets.Load<Texture2D>(
                image,
                path,
                texture => image.GetOrAddComponent<RawImageAgent>().PackTexture(path, texture)
            );
    }

    public static Texture2D? GetTexture2D(this RawImage image) => image.mainTexture as Texture2D;
}
