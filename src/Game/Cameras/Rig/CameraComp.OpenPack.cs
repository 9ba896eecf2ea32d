using Engine;
using ScriptHost;

namespace VoskEngine;

// The push towards something that is opened: only the close-up point and the clip planes move.
public sealed partial class CameraComp
{
    /// <summary>The way there, or back. Other transitions may come in between.</summary>
    CameraLerpInfo pack;

    /// <summary>The rig follows again, or shows a talk, while the point and the planes are still on their way back.</summary>
    bool isPackReturning;

    public void EnterOpenPackMode(float duration, float fov, float scale, Vector3 start, Vector3 end, float near, float far)
    {
        if (HotFix.Replaces(363, this, duration, fov, scale, start, end, near, far))
            return;
        if (this.start is null || this.end is null)
            throw new InvalidOperationException("A camera rig needs a \"StartPoint\" and an \"EndPoint\" to show a pack.");
        isOpenPackMode = true;
        isPackReturning = false;
        if (start != Vector3.zero)
            this.start.localPosition = start;
        if (end != Vector3.zero)
            this.end.localPosition = end;
        pack = new() { timeStart = Time.time, duration = duration };
        ref CameraInfo to = ref pack.cameraEnd;
        (to.position, to.Far, to.fov, to.Near) = (this.end.localPosition, far, fov, near);
        SetCameraInfo(false);
    }

    public void ExitOpenPackMode(float duration)
    {
        if (HotFix.Replaces(364, this, duration))
            return;
        if (start is null) // it has never shown one
            return;
        isOpenPackMode = true;
        pack.backToAimMode = true;
        if (isFirstCameraInfoValid)
            (pack.timeStart, pack.duration) = (Time.time, duration);
    }

    void UpdateCameraLerpDuringOpenPack()
    {
        if (HotFix.Replaces(362, this))
            return;
        if (!targetTransform.Exists())
            return;
        if (!pack.backToAimMode)
        {
            Approach(pack.cameraEnd.position, pack.cameraEnd.Near, pack.cameraEnd.Far);
            return;
        }
        Approach(start!.localPosition, NormalNear, NormalFar);
        // From half-way on the rig follows again.
        if (pack.Eased >= 0.5f)
            (isOpenPackMode, isPackReturning) = (false, true);
    }

    void FinishPackReturn()
    {
        if (!isPackReturning)
            return;
        Approach(start!.localPosition, NormalNear, NormalFar);
        isPackReturning = pack.Eased < 1f;
    }

    void Approach(Vector3 place, float near, float far)
    {
        float share = pack.MadeUp;
        trans!.localPosition = Vector3.Lerp(trans.localPosition, place, share);
        _camera!.nearClipPlane = Mathf.Lerp(_camera.nearClipPlane, near, share);
        _camera.farClipPlane = Mathf.Lerp(_camera.farClipPlane, far, share);
    }
}
