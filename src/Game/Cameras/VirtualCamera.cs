/*
 * Copies a camera's pose and lens values into plain properties, which keep those values until
 * UpdateData runs again or a property is set. The constructor fills them through the Camera
 * overload; the other overload copies from another snapshot. Nothing is written back to the
 * camera.
 */
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>A snapshot of the state of a camera.</summary>
[ScriptApi]
public sealed class VirtualCamera
{
    public VirtualCamera(Camera mainCamera) => UpdateData(mainCamera);

    public Quaternion rotation { get; set; }
    public Vector3 position { get; set; }
    public float fieldOfView { get; set; }
    public float nearClipPlane { get; set; }
    public float farClipPlane { get; set; }
    public float orthographicSize { get; set; }
    /// <summary>
    /// Stored separately from rotation, so setting rotation alone leaves this vector unchanged,
    /// while Heading follows at once.
    /// </summary>
    public Vector3 forward { get; set; }

    /// <summary>Gets the rotation around the vertical axis. Audio listeners use only this part of a camera's rotation.</summary>
    internal Quaternion Heading => Quaternion.Euler(0f, rotation.eulerAngles.y, 0f);

    public void UpdateData(Camera mainCamera)
    {
        if (HotFix.Replaces(188, this, mainCamera))
            return;
        rotation = mainCamera.transform.rotation;
        position = mainCamera.transform.position;
        fieldOfView = mainCamera.fieldOfView;
        nearClipPlane = mainCamera.nearClipPlane;
        farClipPlane = mainCamera.farClipPlane;
        orthographicSize = mainCamera.orthographicSize;
        forward = mainCamera.transform.forward;
    }

    public void UpdateData(VirtualCamera virtualCamera)
    {
        // Both overloads pass the number 188, so a script replacement must accept either a Camera
        // or a VirtualCamera as its second argument.
        if (HotFix.Replaces(188, this, virtualCamera))
            return;
        rotation = virtualCamera.rotation;
        position = virtualCamera.position;
        fieldOfView = virtualCamera.fieldOfView;
        nearClipPlane = virtualCamera.nearClipPlane;
        farClipPlane = virtualCamera.farClipPlane;
        orthographicSize = virtualCamera.orthographicSize;
        forward = virtualCamera.forward;
    }
}
