using Engine.Rendering;

namespace Engine.Video;

/// <summary>
/// Uploads decoded frames and draws them to a texture. A shader converts the brightness and the two color differences to RGB.
/// </summary>
sealed class FrameRenderer : IDisposable
{
    static readonly int blueChroma = Shader.PropertyToID("_Blueness");
    static readonly int redChroma = Shader.PropertyToID("_Redness");
    static readonly int colorWeights = Shader.PropertyToID("_Weights");

    readonly CommandBuffer commands = new() { name = "Video" };
    readonly Texture2D lumaPlane;
    readonly Texture2D blueChromaPlane;
    readonly Texture2D redChromaPlane;
    readonly Material material = new(Shader.Find("Video") ?? throw new InvalidOperationException("Shader \"Video\" is missing."));

    public FrameRenderer(ClipInfo info)
    {
        Info = info;
        lumaPlane = CreatePlane(info.Width, info.Height);
        blueChromaPlane = CreatePlane((info.Width + 1) / 2, (info.Height + 1) / 2);
        redChromaPlane = CreatePlane((info.Width + 1) / 2, (info.Height + 1) / 2);
        material.SetTexture(blueChroma, blueChromaPlane);
        material.SetTexture(redChroma, redChromaPlane);
        material.SetVector(colorWeights, GetColorWeights(info));
    }

    public ClipInfo Info { get; }

    public void SetFrame(ReadOnlySpan<byte> frame)
    {
        foreach (Texture2D plane in (ReadOnlySpan<Texture2D>)[lumaPlane, blueChromaPlane, redChromaPlane])
        {
            plane.LoadRawTextureData(frame[..(plane.width * plane.height)]);
            plane.Apply(updateMipmaps: false);
            frame = frame[(plane.width * plane.height)..];
        }
    }

    /// <summary>
    /// Draws the frame. Returns false if the graphics driver is not ready; the caller must then try again in the next frame.
    /// </summary>
    public bool Draw(RenderTexture target)
    {
        commands.Clear();
        commands.Blit(lumaPlane, target, material);
        return CameraRendering.DrawWithoutCamera(commands);
    }

    public void Dispose()
    {
        foreach (Object ownedObject in (ReadOnlySpan<Object>)[lumaPlane, blueChromaPlane, redChromaPlane, material])
            Object.Destroy(ownedObject);
    }

    static Texture2D CreatePlane(int width, int height) =>
        new(width, height, GraphicsFormat.R8_UNorm) { name = "Video", wrapMode = TextureWrapMode.Clamp };

    /// <summary>
    /// Returns the weights of red and blue in the brightness. Small clips that do not specify a color matrix use the older
    /// standard.
    /// </summary>
    static Vector4 GetColorWeights(ClipInfo info) =>
        info.Matrix switch
        {
            "bt709" => new(0.2126f, 0.0722f, 0f, 0f),
            "bt2020nc" or "bt2020c" => new(0.2627f, 0.0593f, 0f, 0f),
            // For RGB videos, the decoder uses the older standard.
            "smpte170m" or "bt470bg" or "smpte240m" or "gbr" => new(0.299f, 0.114f, 0f, 0f),
            _ => info.Height >= 720 ? new(0.2126f, 0.0722f, 0f, 0f) : new(0.299f, 0.114f, 0f, 0f),
        };
}
