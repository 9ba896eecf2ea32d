using Engine;
using Engine.UI;

namespace VoskPallad;

/// <summary>Lets scripts change the texture and the shader of raw images.</summary>
public static class RawImageExtension
{
    public static void SetImageWithPath(this RawImage image, string path) => GraphicTextureLoader.Load(image, path);

    /// <summary>Gives the image a new material with the shader at the given path.</summary>
    public static void SetImageShader(this RawImage image, string path) => ImageExtension.SetShader(image, path);

    /// <summary>Loads a texture and shows it. If the texture atlas is in use, the texture is added to it.</summary>
    public static void PackTexture(this RawImage image, string path) =>
        GraphicTextureLoader.Load(image, path, isPacked: TextureAtlasManager.IsUsingDynamicTexture());

    public static Texture2D? GetTexture2D(this RawImage image) => image.mainTexture as Texture2D;

    /// <summary>Shows a loaded texture.</summary>
    /// <param name="packedPath">The path of the texture in the atlas, or null to show the texture without the atlas.</param>
    internal static void Show(this RawImage image, Texture2D? texture, string? packedPath)
    {
        if (packedPath is not null)
        {
            image.GetOrAddComponent<RawImageAgent>().PackTexture(packedPath, texture);
            return;
        }
        // Reset the texture coordinates, because the image showed a part of the atlas.
        if (image.GetComponent<RawImageAgent>() is { } agent)
        {
            agent.Release();
            image.uvRect = new(0f, 0f, 1f, 1f);
        }
        image.texture = texture;
    }
}
