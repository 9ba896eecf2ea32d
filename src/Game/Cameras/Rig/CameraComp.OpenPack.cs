using Engine;
using ScriptHost;

namespace VoskEngine;

// The close-up of a pack that is opened. It moves only the close-up point and the clip planes, not the rig.
public sealed partial class CameraComp
{
    /// <summary>The transition to the close-up or back. Other transitions can run at the same time.</summary>
    CameraLerpInfo packTransition;

    /// <summary>
    /// Whether the close-up point and the clip planes are still returning although the rig already follows its target or shows a
    /// dialogue.
    /// </summary>
    bool isPackReturning;

    public void EnterOpenPackMode(float duration, float fov, float scale, Vector3 start, Vector3 end, float near, float far)
    {
        if (HotFix.Replaces(363, this, duration, fov, scale, start, end, near, far))
            return;
        if (this.startPoint is null || this.endPoint is null)
            throw new InvalidOperationException(
                "The camera rig needs the child objects \"StartPoint\" and \"EndPoint\" for a close-up."
            );
        isOpenPackMode = true;
        isPackReturning = false;
        if (start != Vector3.zero)
            this.startPoint.localPosition = start;
        if (end != Vector3.zero)
            this.endPoint.localPosition = end;
        packTransition = new() { timeStart = Time.time, duration = duration };
        ref CameraInfo to = ref packTransition.cameraEnd;
        (to.position, to.Far, to.fov, to.Near) = (this.endPoint.localPosition, far, fov, near);
        SetCameraInfo(false);
    }

    public void ExitOpenPackMode(float duration)
    {
        if (HotFix.Replaces(364, this, duration))
            return;
        if (startPoint is null) // There was no close-up yet.
            return;
        isOpenPackMode = true;
        packTransition.backToAimMode = true;
        if (isFirstCameraInfoValid)
            (packTransition.timeStart, packTransition.duration) = (Time.time, duration);
    }

    void UpdateCameraLerpDuringOpenPack()
    {
        if (HotFix.Replaces(362, this))
            return;
        if (!targetTransform.Exists())
            return;
        if (!packTransition.backToAimMode)
        {
            MoveCloseUpPoint(packTransition.cameraEnd.position, packTransition.cameraEnd.Near, packTransition.cameraEnd.Far);
            return;
        }
        MoveCloseUpPoint(startPoint!.localPosition, NormalNear, NormalFar);
        // The rig follows its target again during the second half of the transition.
        if (packTransition.EasedProgress >= 0.5f)
            (isOpenPackMode, isPackReturning) = (false, true);
    }

    void FinishPackReturn()
    {
        if (!isPackReturning)
            return;
        MoveCloseUpPoint(startPoint!.localPosition, NormalNear, NormalFar);
        isPackReturning = packTransition.EasedProgress < 1f;
    }

    void MoveCloseUpPoint(Vector3 position, float near, float far)
    {
        float fraction = packTransition.FrameFraction;
        closeUpPoint!.localPosition = Vector3.Lerp(closeUpPoint.localPosition, position, fraction);
        _camera!.nearClipPlane = Mathf.Lerp(_camera.nearClipPlane, near, fraction);
        _camera.farClipPlane = Mathf.Lerp(_camera.farClipPlane, far, fraction);
    }
}
