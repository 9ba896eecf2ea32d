using Engine;
using ScriptHost;

namespace VoskEngine;

// The push towards something that is opened: only the close-up point and the clip planes move.
public sealed partial class CameraComp
{
    /// <summary>The rig follows again, or shows a talk, while the point and the planes are still on their way back.</summary>
    bool isPackReturning;

    public void EnterOpenPackMode(float duration, float fov, float scale, Vector3 start, Vector3 end, float near, float far)
    {
        if (HotFix.Replaces(363, this, duration, fov, scale, start, end, near, far))
            return;
        isOpenPackMode = true;
        isPackReturning = false;
        Begin(duration);
        if (start != Vector3.zero)
            this.start!.localPosition = start;
        if (end != Vector3.zero)
            this.end!.localPosition = end;
        ref CameraInfo to = ref cameraLerpInfo.cameraEnd;
        (to.position, to.Far, to.fov, to.Near) = (this.end!.localPosition, far, fov, near);
        SetCameraInfo(false);
    }

    public void ExitOpenPackMode(float duration)
    {
        if (HotFix.Replaces(364, this, duration))
            return;
        isOpenPackMode = true;
        cameraLerpInfo.backToAimMode = true;
        ref CameraInfo from = ref cameraLerpInfo.cameraStart;
        (from.Near, from.Far) = (NormalNear, NormalFar);
        if (!isFirstCameraInfoValid)
            return;
        cameraLerpInfo.timeStart = Time.time;
        cameraLerpInfo.duration = duration;
        cameraLerpInfo.cameraEnd = cameraInfoStartFirst;
        (from.position, from.fov) = (start!.localPosition, cameraInfoInit.fov);
    }

    void UpdateCameraLerpDuringOpenPack()
    {
        if (HotFix.Replaces(362, this))
            return;
        if (!targetTransform.Exists())
            return;
        ref CameraInfo to = ref cameraLerpInfo.cameraEnd;
        if (!cameraLerpInfo.backToAimMode)
        {
            Approach(to.position, to.Near, to.Far);
            return;
        }
        Approach(start!.localPosition, cameraLerpInfo.cameraStart.Near, cameraLerpInfo.cameraStart.Far);
        // From half-way on the rig follows again.
        if (cameraLerpInfo.Eased >= 0.5f)
            (isOpenPackMode, isPackReturning) = (false, true);
    }

    void FinishPackReturn()
    {
        if (!isPackReturning)
            return;
        Approach(start!.localPosition, NormalNear, NormalFar);
        isPackReturning = cameraLerpInfo.Eased < 1f;
    }

    void Approach(Vector3 place, float near, float far)
    {
        float share = cameraLerpInfo.MadeUp;
        trans!.localPosition = Vector3.Lerp(trans.localPosition, place, share);
        _camera!.nearClipPlane = Mathf.Lerp(_camera.nearClipPlane, near, share);
        _camera.farClipPlane = Mathf.Lerp(_camera.farClipPlane, far, share);
    }
}
