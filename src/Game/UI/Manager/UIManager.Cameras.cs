using Engine;
using VoskEngine;

namespace VoskPallad;

// The camera of fights.
public static partial class UIManager
{
    /// <summary>The camera mode that shows what the camera rig films.</summary>
    const string RigMode = "Cinemachine";

    /// <summary>Places the camera that is seen between the shots of a fight. Angles are in degrees.</summary>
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

    /// <summary>Lets the camera rig of the fight film, or gives the camera back to who had it before.</summary>
    public static void SetCombatCameraEnable(bool enable)
    {
        Camera camera = MainCamera;
        CameraManager manager = camera.GetOrAddComponent<CameraManager>();
        bool isRunning = manager.IsRunningMode(RigMode);
        if (enable && !isRunning)
            manager.AddMode(new CameraCinemachineMode(camera));
        else if (!enable && isRunning)
            manager.PopMode(true);
    }

    /// <summary>Gives up what a fight has needed of the camera.</summary>
    public static void ClearResourceOnExitCombat()
    {
        if (MainCamera.GetComponent<CombatCameraHelper>() is not { } helper)
            return;
        Engine.Object.Destroy(helper.GetDefaultCameraObject());
        helper.Reset();
        Engine.Object.Destroy(helper);
    }
}
