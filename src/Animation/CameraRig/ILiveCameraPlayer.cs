namespace Engine.CameraRig;

/// <summary>
/// Implemented by components on a rig camera's object that start whenever the camera becomes the live camera, such as timelines.
/// </summary>
public interface ILiveCameraPlayer
{
    /// <param name="useUnscaledTime">Whether to use unscaled time, as the camera does.</param>
    void PlayFromStart(bool useUnscaledTime);
}
