using Engine;

namespace NimbraRenderer;

/// <summary>The camera as it is in this frame.</summary>
public class CameraData
{
    public Camera camera = null!;

    /// <summary>What colour textures of the camera's size are described by.</summary>
    public TextureDesc targetDesc;

    /// <summary>The size to render at has changed with this frame.</summary>
    public bool pixelSizeReset = true;
}
