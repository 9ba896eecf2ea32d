using Engine;
using VoskEngine;

namespace VoskPallad;

// The camera of fights.
public static partial class UIManager
{
    /// <summary>The name of the camera mode that displays the view of the camera rig.</summary>
    const string RigModeName = "Cinemachine";

    /// <summary>
    /// Sets the camera that is used between the shots of a fight, and the center and rotation of the battlefield
    /// (<paramref name="groupX"/> to <paramref name="groupZ"/> and <paramref name="groupYaw"/>). Angles are in degrees.
    /// </summary>
    public static void SetDefaultCamera(
        float x,
        float y,
        float z,
        float pitch,
        float yaw,
        float roll,
        float groupYaw,
        float groupX,
        float groupY,
        float groupZ
    ) =>
        MainCamera
            .GetOrAddComponent<CombatCameraHelper>()
            .CreateDefaultCamera(new(x, y, z), Quaternion.Euler(pitch, yaw, roll), groupYaw, new(groupX, groupY, groupZ));

    /// <summary>
    /// Gives control of the main camera to the camera rig of the fight, or returns it to the previous camera mode.
    /// </summary>
    public static void SetCombatCameraEnable(bool enable)
    {
        Camera camera = MainCamera;
        CameraManager manager = camera.GetOrAddComponent<CameraManager>();
        bool isRunning = manager.IsRunningMode(RigModeName);
        if (enable && !isRunning)
            manager.AddMode(new CameraCinemachineMode(camera));
        else if (!enable && isRunning)
            manager.PopMode(true);
    }

    /// <summary>Destroys the camera objects that a fight has created.</summary>
    public static void ClearResourceOnExitCombat()
    {
        if (MainCamera.GetComponent<CombatCameraHelper>() is not { } helper)
            return;
        Engine.Object.Destroy(helper.GetDefaultCameraObject());
        helper.Reset();
        Engine.Object.Destroy(helper);
    }
}
