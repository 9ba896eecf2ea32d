using Engine.Rendering;

namespace Engine.Video;

/// <summary>
/// Uploads decoded frames and draws them to a texture. A shader converts the brightness and the two color differences to RGB.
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
    readonly Material material = new(Shader.Find("Video") ?? throw new InvalidOperationException("Shader \"Video\" is missing."));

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

    /// <summary>Gets the properties of the clip.</summary>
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

    /// <summary>
    /// Draws the frame. Returns false if the graphics driver is not ready; the caller must then try again in the next frame.
    /// </summary>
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

    /// <summary>
    /// Returns the weights of red and blue in the brightness. Small clips that do not specify a color matrix use the older
    /// standard.
    /// </summary>
    static Vector4 Weights(ClipInfo info) =>
        info.Matrix switch
        {
            "bt709" => new(0.2126f, 0.0722f, 0f, 0f),
            "bt2020nc" or "bt2020c" => new(0.2627f, 0.0593f, 0f, 0f),
            // For RGB videos, the decoder uses the older standard.
            "smpte170m" or "bt470bg" or "smpte240m" or "gbr" => new(0.299f, 0.114f, 0f, 0f),
            _ => info.Height >= 720 ? new(0.2126f, 0.0722f, 0f, 0f) : new(0.299f, 0.114f, 0f, 0f),
        };
}
