namespace NimbraRenderer;

/// <summary>Everything about one camera's frame that passes read. A camera keeps the object from frame to frame.</summary>
public class NBRPRenderingData
{
    public int frameCount;
    public CameraData cameraData = new();
    public AddtionlaCameraData addtionalCameraData = new();
}
