namespace Engine.CameraRig;

/// <summary>What stands on the object of a rig camera and plays along whenever that is made live, such as a timeline.</summary>
public interface ILiveCameraPlayer
{
    /// <param name="unscaled">Goes by the clock, as the camera does, whatever the game's time does.</param>
    void PlayFromStart(bool unscaled);
}
