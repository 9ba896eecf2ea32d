using Engine;
using Engine.UI;

namespace VoskPallad;

/// <summary>How scripts give images their pictures.</summary>
public static class ImageExtension
{
    public static void SetImageWithPath(this Image image, string path) =>
        ShownAssets.Load<Texture2D>(
            image,
            path,
            texture =>
            {
                if (texture is null)
                {
                    Debug.LogError($"{path} is no picture.", image);
                    return;
                }
                image.sprite = new(texture, new(0f, 0f, texture.width, texture.height), Vector2.zero);
                image.GetComponent<ImageAgent>()?.Release();
            }
        );

    /// <summary>Gives the image a material of its own with a shader.</summary>
    public static void SetImageShader(this Image image, string path) => SetShader(image, path);

    /// <summary>Shows a texture by way of the atlas, which has it under the path.</summary>
    public static void PackTexture(this Image image, Texture? texture, string path)
    {
        ShownAssets.Forget(image);
        image.GetOrAddComponent<ImageAgent>().PackTexture(path, texture);
    }

    internal static void SetShader(Graphic element, string path)
    {
        element.material = ShownAssets.LoadNow<Shader>(path) is { } shader ? new(shader) : new();
        element.SetMaterialDirty();
    }
}
