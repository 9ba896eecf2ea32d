using Engine;
using ScriptHost;

namespace VoskEngine;

// The close-up of a pack that is opened. It moves only the close-up point and the clip planes, not the rig.
public sealed partial class CameraComp
{
    /// <summary>The transition to the close-up or back. Other transitions can run at the same time.</summary>
    CameraLerpInfo pack;

    /// <summary>
    /// Whether the close-up point and the clip planes are still returning although the rig already follows its target or shows a
    /// dialogue.
    /// </summary>
    bool isPackReturning;

    public void EnterOpenPackMode(float duration, float fov, float scale, Vector3 start, Vector3 end, float near, float far)
    {
        if (HotFix.Replaces(363, this, duration, fov, scale, start, end, near, far))
            return;
        if (this.start is null || this.end is null)
            throw new InvalidOperationException(
                "The camera rig needs the child objects \"StartPoint\" and \"EndPoint\" for a close-up."
            );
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
        if (start is null) // There was no close-up yet.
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
        // The rig follows its target again during the second half of the transition.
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
