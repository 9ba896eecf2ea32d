using Engine.Rendering;

namespace Engine.Video;

/// <summary>
/// Brings decoded pictures into a texture. Their brightness and their two colour differences go to the device as they are; the shader
/// makes colours of them.
/// </summary>
sealed class VideoPicture : IDisposable
{
    static readonly int blueness = Shader.PropertyToID("_Blueness");
    static readonly int redness = Shader.PropertyToID("_Redness");
    static readonly int weights = Shader.PropertyToID("_Weights");

    readonly CommandBuffer commands = new() { name = "Video" };
    readonly Texture2D light;
    readonly Texture2D blue;
    readonly Texture2D red;
    readonly Material material = new(
        Shader.Find("Video") ?? throw new InvalidOperationException("the shader \"Video\" is missing")
    );

    public VideoPicture(ClipInfo info)
    {
        Info = info;
        light = Plane(info.Width, info.Height);
        blue = Plane((info.Width + 1) / 2, (info.Height + 1) / 2);
        red = Plane((info.Width + 1) / 2, (info.Height + 1) / 2);
        material.SetTexture(blueness, blue);
        material.SetTexture(redness, red);
        material.SetVector(weights, Weights(info));
    }

    /// <summary>The clip that the pictures are from.</summary>
    public ClipInfo Info { get; }

    public void Set(ReadOnlySpan<byte> picture)
    {
        foreach (Texture2D plane in (ReadOnlySpan<Texture2D>)[light, blue, red])
        {
            plane.LoadRawTextureData(picture[..(plane.width * plane.height)]);
            plane.Apply(updateMipmaps: false);
            picture = picture[(plane.width * plane.height)..];
        }
    }

    /// <summary>False when it comes later, as the graphics driver is not ready for it: the next frame has to try again.</summary>
    public bool Draw(RenderTexture target)
    {
        commands.Clear();
        commands.Blit(light, target, material);
        return CameraRendering.DrawBeside(commands);
    }

    public void Dispose()
    {
        foreach (Object used in (ReadOnlySpan<Object>)[light, blue, red, material])
            Object.Destroy(used);
    }

    static Texture2D Plane(int width, int height) =>
        new(width, height, GraphicsFormat.R8_UNorm) { name = "Video", wrapMode = TextureWrapMode.Clamp };

    /// <summary>How much red and blue had a share in the brightness. Small clips that don't say follow the older norm.</summary>
    static Vector4 Weights(ClipInfo info) =>
        info.Matrix switch
        {
            "bt709" => new(0.2126f, 0.0722f, 0f, 0f),
            "bt2020nc" or "bt2020c" => new(0.2627f, 0.0593f, 0f, 0f),
            // The decoder takes the older norm where it has colours.
            "smpte170m" or "bt470bg" or "smpte240m" or "gbr" => new(0.299f, 0.114f, 0f, 0f),
            _ => info.Height >= 720 ? new(0.2126f, 0.0722f, 0f, 0f) : new(0.299f, 0.114f, 0f, 0f),
        };
}
