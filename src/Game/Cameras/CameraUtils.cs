using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Provides methods that find cameras and rotate them around a point.</summary>
[ScriptApi]
public static class CameraUtils
{
    public static Camera? GetCameraByScene(string sceneName)
    {
        if (HotFix.Replaces(543, out Camera? result, sceneName))
            return result;
        return Array.Find(Camera.allCameras, camera => camera.sceneObject.scene?.name == sceneName);
    }

    public static Camera? GetCameraByTag(string tag)
    {
        if (HotFix.Replaces(544, out Camera? result, tag))
            return result;
        return Array.Find(Camera.allCameras, camera => camera.tag == tag);
    }

    public static Vector3 CalculateCamerRotateAroundPosition(Vector3 cameraPos, Vector3 center, Vector3 axis, float angle)
    {
        if (HotFix.Replaces(545, out Vector3 result, cameraPos, center, axis, angle))
            return result;
        return center + Quaternion.AngleAxis(angle, axis) * (cameraPos - center);
    }

    /// <summary>Returns the Euler angles of a camera after a rotation around an axis in world space.</summary>
    public static Vector3 CalculateCamerRotateAroundRotation(Quaternion cameraRot, Vector3 axis, float angle)
    {
        if (HotFix.Replaces(546, out Vector3 result, cameraRot, axis, angle))
            return result;
        return (Quaternion.AngleAxis(angle, axis) * cameraRot).eulerAngles;
    }
}
