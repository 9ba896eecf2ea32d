using Ambrix.AssetBundles;
using Engine;
using Engine.UI;

namespace VoskPallad;

/// <summary>How scripts give images their pictures.</summary>
public static class ImageExtension
{
    public static void SetImageWithPath(this Image image, string path) => ComingPicture.Load(image, path);

    /// <summary>Gives the image a material of its own with a shader.</summary>
    public static void SetImageShader(this Image image, string path) => SetShader(image, path);

    /// <summary>Shows a texture by way of the atlas, which has it under the path.</summary>
    public static void PackTexture(this Image image, Texture? texture, string path)
    {
        image.GetComponent<ComingPicture>()?.Forget();
        image.GetOrAddComponent<ImageAgent>().PackTexture(path, texture);
    }

    internal static void Show(this Image image, Texture2D? texture, string path)
    {
        if (texture is null)
        {
            Debug.LogError($"{path} is no picture.", image);
            return;
        }
        image.sprite = new(texture, new(0f, 0f, texture.width, texture.height), Vector2.zero);
        image.GetComponent<ImageAgent>()?.Release();
    }

    internal static void SetShader(Graphic element, string path)
    {
        AssetOperationHandle handle = AssetSystem.LoadAssetSync(path, typeof(Shader));
        element.material = handle.Keep() is Shader shader ? new(shader) : new();
        element.SetMaterialDirty();
        handle.Release();
    }
}
