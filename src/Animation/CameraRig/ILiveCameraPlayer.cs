namespace Engine.CameraRig;

/// <summary>
/// Implemented by components, such as timelines, that restart each time the game switches to the rig camera on the same object.
/// </summary>
public interface ILiveCameraPlayer
{
    /// <param name="useUnscaledTime">
    /// Whether to use unscaled time. This is the case if the <see cref="RigBrain"/> ignores the time scale.
    /// </param>
    void PlayFromStart(bool useUnscaledTime);
}
