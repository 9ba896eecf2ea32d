using Engine.Rendering;

namespace Engine;

/// <summary>Pictures of what the window shows.</summary>
[ScriptApi]
public static class ScreenCapture
{
    /// <summary>
    /// Writes the picture that was presented last to a PNG file. Called while a frame is drawn, it takes what has been
    /// drawn of it.
    /// </summary>
    public static void Save(string path) => File.WriteAllBytes(path, Picture(Device.Screen));

    internal static byte[] Picture(RenderTexture texture)
    {
        var texels = new byte[texture.width * texture.height * 4];
        TextureStorage.Read(texture.Use(), GraphicsFormat.R8G8B8A8_UNorm, 0, default, (texture.width, texture.height, 1), texels);
        // What is opaque on the display is opaque in the file, whatever the pipeline left in the alpha channel.
        for (int i = 3; i < texels.Length; i += 4)
            texels[i] = 255;
        return PictureFile.EncodePng(texture.width, texture.height, texels);
    }
}
