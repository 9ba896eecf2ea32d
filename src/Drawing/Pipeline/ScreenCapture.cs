using Engine.Rendering;

namespace Engine;

/// <summary>Saves screenshots of the window.</summary>
[ScriptApi]
public static class ScreenCapture
{
    /// <summary>
    /// Saves the last presented frame as a PNG file. If this is called while a frame is being drawn, the file contains what has
    /// been drawn so far.
    /// </summary>
    public static void Save(string path) => File.WriteAllBytes(path, EncodePng(Device.Screen));

    internal static byte[] EncodePng(RenderTexture texture)
    {
        var texels = new byte[texture.width * texture.height * 4];
        TextureStorage.Read(texture.Use(), GraphicsFormat.R8G8B8A8_UNorm, 0, default, (texture.width, texture.height, 1), texels);
        // The window is opaque, so the file must be as well, regardless of the alpha channel.
        for (int i = 3; i < texels.Length; i += 4)
            texels[i] = 255;
        return ImageFile.EncodePng(texture.width, texture.height, texels);
    }
}
