using Ambrix.AssetBundles;
using Engine;
using Engine.UI;

namespace VoskPallad;

/// <summary>Lets scripts change the texture and the shader of images.</summary>
public static class ImageExtension
{
    public static void SetImageWithPath(this Image image, string path) => GraphicTextureLoader.Load(image, path);

    /// <summary>Gives the image a new material with the shader at the given path.</summary>
    public static void SetImageShader(this Image image, string path) => SetShader(image, path);

    /// <summary>Adds a texture to the texture atlas under the given path and shows it.</summary>
    public static void PackTexture(this Image image, Texture? texture, string path)
    {
        image.GetComponent<GraphicTextureLoader>()?.Cancel();
        image.GetOrAddComponent<ImageAgent>().PackTexture(path, texture);
    }

    internal static void Show(this Image image, Texture2D? texture, string path)
    {
        if (texture is null)
        {
            Debug.LogError($"Cannot show {path}: it is not a texture.", image);
            return;
        }
        image.sprite = new(texture, new(0f, 0f, texture.width, texture.height), Vector2.zero);
        image.GetComponent<ImageAgent>()?.Release();
    }

    internal static void SetShader(Graphic element, string path)
    {
        AssetOperationHandle handle = AssetSystem.LoadAssetSync(path, typeof(Shader));
        element.material = handle.KeepAsset() is Shader shader ? new(shader) : new();
        element.SetMaterialDirty();
        handle.Release();
    }
}
