using Engine;
using ScriptHost;

namespace VoskEngine;

// Views of the target and of characters in a dialogue.
public sealed partial class CameraComp
{
    /// <summary>
    /// Changes from following the target to a view of the whole target, or back if <paramref name="revert"/> is true.
    /// </summary>
    public void MakeCameraTransition(float duration, float fov, float scale, float pitch, bool revert)
    {
        if (HotFix.Replaces(357, this, duration, fov, scale, pitch, revert))
            return;
        if (!targetTransform.Exists())
        {
            // There is no view to return from, but the next target must be followed.
            cameraLerpInfo.stayEnd &= !revert;
            return;
        }
        Vector3 center = targetTransform.position;
        center.y = (center.y + GetBounds(targetTransform.sceneObject).max.y) / 2f;
        StartTransition(duration);
        ref CameraInfo from = ref cameraLerpInfo.cameraStart;
        ref CameraInfo to = ref cameraLerpInfo.cameraEnd;
        CalcCameraInfo(center, ref to, fov, scale, pitch, null);
        (from.rot, from.position, from.fov) = (cameraInfoInit.rot, transform.position, cameraInfoInit.fov);
        from.updateFunc = (ref Vector3 position) => position = targetTransform.Exists() ? FollowPosition : position;
        to.updateFunc = (ref Vector3 position) =>
        {
            var view = new CameraInfo();
            CalcCameraInfo(center, ref view, fov, scale, pitch, null);
            position = view.position;
        };
        if (revert)
            (from, to) = (to, from);
        cameraLerpInfo.stayEnd = !revert;
        cameraLerpInfo.isPlaying = true;
    }

    /// <summary>
    /// Shows the face of a character in a dialogue. The view is centered on a bone, or on the character's collider if the bone
    /// does not exist.
    /// </summary>
    public void EnterDialogueMode(SceneObject actor, float duration, float fov, float scale, string boneName)
    {
        if (HotFix.Replaces(358, this, actor, duration, fov, scale, boneName))
            return;
        if (!actor.Exists())
            return;
        isDiaglogueMode = true;
        Vector3 center =
            VoskPallad.GameObjectExtend.GetBoneTransform(actor, boneName)?.position
            ?? actor.transform.position + Vector3.up * ((actor.GetComponent<BoxCollider>()?.size.y ?? 0f) * 0.5f);
        StartTransition(duration);
        CalcCameraInfo(center, ref cameraLerpInfo.cameraEnd, fov, scale, -1f, actor);
        SetCameraInfo(true);
    }

    /// <summary>
    /// Shows several characters in a dialogue. The view is centered between the two characters that are farthest apart.
    /// </summary>
    /// <param name="face">
    /// Whether the camera is placed in front of the first character. Otherwise, it keeps its heading.
    /// </param>
    public void EnterDialogueMode(SceneObject[] actors, float duration, float fov, float scale, float pitch, bool face)
    {
        if (HotFix.Replaces(358, this, actors, duration, fov, scale, pitch, face))
            return;
        SceneObject[] existingActors = Array.FindAll(actors, static actor => actor.Exists());
        if (existingActors.Length == 0)
            return;
        isDiaglogueMode = true;
        Vector3 center = GetCenter(Array.ConvertAll(existingActors, GetBounds));
        StartTransition(duration);
        CalcCameraInfo(center, ref cameraLerpInfo.cameraEnd, fov, scale, pitch, face ? existingActors[0] : null);
        SetCameraInfo(true);
        if (duration > 0f)
            return;
        transform.position = cameraLerpInfo.cameraEnd.position;
        rotationPivot!.rotation = cameraLerpInfo.cameraEnd.rot;
        cameraLerpInfo.isPlaying = false;
    }

    /// <summary>Returns to the view from before the dialogue.</summary>
    public void ExitDialogueMode(float duration)
    {
        if (HotFix.Replaces(359, this, duration))
            return;
        isDiaglogueMode = false;
        if (!isFirstCameraInfoValid)
            return;
        StartTransition(duration);
        cameraLerpInfo.isPlaying = true;
        cameraLerpInfo.backToAimMode = targetTransform.Exists();
        cameraLerpInfo.cameraEnd = cameraInfoStartFirst;
        ref CameraInfo from = ref cameraLerpInfo.cameraStart;
        (from.rot, from.position, from.fov) = (rotationPivot!.rotation, transform.position, _camera!.fieldOfView);
        from.updateFunc = null;
    }

    /// <summary>Returns the distance between the outermost characters along an axis.</summary>
    public float GetProjectLengthOfActors(SceneObject[] actors, Vector3 axis)
    {
        if (HotFix.Replaces(355, out float result, this, actors, axis))
            return result;
        var (low, high) = (1000000f, -1000000f);
        foreach (SceneObject actor in actors)
        {
            float projection = Vector3.Dot(actor.transform.position, axis);
            (low, high) = (MathF.Min(low, projection), MathF.Max(high, projection));
        }
        return high - low;
    }

    /// <summary>
    /// Returns the bounds of a character. Renderers that are completely below its feet, such as a shadow, are ignored.
    /// </summary>
    public Bounds GetBounds(SceneObject actor)
    {
        if (HotFix.Replaces(356, out Bounds result, this, actor))
            return result;
        Vector3 feet = actor.transform.position;
        var bounds = new Bounds(feet, default);
        foreach (Renderer renderer in actor.GetComponentsInChildren<Renderer>())
            if (renderer.bounds.max.y >= feet.y)
                bounds.Encapsulate(renderer.bounds);
        return bounds;
    }

    /// <summary>
    /// Returns the horizontal center between the two boxes that are farthest apart, at about half the height of the tallest
    /// box.
    /// </summary>
    static Vector3 GetCenter(Bounds[] bounds)
    {
        var (low, high) = (bounds[0].min, bounds[0].max);
        float top = float.NegativeInfinity,
            maxDistance = float.NegativeInfinity;
        for (int i = 0; i < bounds.Length; i++)
        {
            top = MathF.Max(top, bounds[i].max.y);
            for (int j = i + 1; j < bounds.Length; j++)
            {
                float first = GetHorizontalDistance(bounds[i].max, bounds[j].min);
                float second = GetHorizontalDistance(bounds[j].max, bounds[i].min);
                if (MathF.Max(first, second) <= maxDistance)
                    continue;
                maxDistance = MathF.Max(first, second);
                (low, high) = first > second ? (bounds[j].min, bounds[i].max) : (bounds[i].min, bounds[j].max);
            }
        }
        return new((low.x + high.x) / 2f, (MathF.Min(low.y, high.y) + top) / 2f, (low.z + high.z) / 2f);

        static float GetHorizontalDistance(Vector3 a, Vector3 b) => new Vector2(a.x - b.x, a.z - b.z).magnitude;
    }

    /// <summary>
    /// Calculates the view in which an object with the height <paramref name="scale"/> fills the screen vertically. If a
    /// character is given, the camera is placed in front of it and <paramref name="pitch"/> is ignored.
    /// </summary>
    public void CalcCameraInfo(
        Vector3 center,
        ref CameraInfo cameraInfo,
        float fov,
        float scale,
        float pitch,
        SceneObject? faceActor
    )
    {
        Vector3 viewAngles = rotationPivot!.eulerAngles;
        Vector3 direction = faceActor is null
            ? Quaternion.Euler(pitch, viewAngles.y, viewAngles.z) * Vector3.forward
            : -faceActor.transform.forward;
        float viewPitch = faceActor is null ? pitch : CameraFraming.GetPitch(direction);
        cameraInfo.position = center - direction * CameraFraming.GetDistance(scale, viewPitch, fov);
        cameraInfo.rot = Quaternion.LookRotation(direction);
        cameraInfo.fov = fov;
    }

    void StartTransition(float duration)
    {
        cameraLerpInfo.timeStart = Time.time;
        cameraLerpInfo.duration = duration;
        cameraLerpInfo.backToAimMode = false;
    }

    /// <summary>
    /// Stores the current view as the start of a transition. The first stored view is the one to which the rig returns.
    /// </summary>
    void SetCameraInfo(bool isPlay)
    {
        if (HotFix.Replaces(360, this, isPlay))
            return;
        var currentView = new CameraInfo
        {
            rot = rotationPivot!.rotation,
            position = closeUpPoint!.position,
            fov = _camera!.fieldOfView,
            Near = NormalNear,
            Far = NormalFar,
        };
        if (!isFirstCameraInfoValid)
        {
            // The rig returns to the view from before the transition to the whole target.
            bool isFramed = cameraLerpInfo.isPlaying || cameraLerpInfo.stayEnd;
            cameraInfoStartFirst = isFramed ? cameraInfoInit : currentView;
            isFirstCameraInfoValid = true;
        }
        // If the rig is returning to its target, this transition is completed first.
        if (!isPlay && cameraLerpInfo is { isPlaying: true, stayEnd: false } && !isDiaglogueMode)
            return;
        cameraLerpInfo.cameraStart = currentView;
        cameraLerpInfo.cameraEnd.updateFunc = null;
        cameraLerpInfo.stayEnd = false;
        cameraLerpInfo.isPlaying = isPlay;
    }
}
