/*
 * Turns the player's drags into limited camera movement through two nested objects: a parent that
 * carries the yaw and a pivot that carries the pitch, with the camera pose below the pivot. Enter
 * builds both and has to run before Update, since the pivot is null until then. UpdateMove,
 * UpdateRotate and UpdateZoom only store a drag, which the next Update applies once and clears.
 * Without a drag, Rebound eases the pivot position and the zoom distance towards the narrower
 * limits, while the rotation stays where the player left it.
 */
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Lets the player move, rotate and zoom the camera within limits by dragging. When the player releases the camera, it returns to
/// narrower limits. The camera is attached to a pivot for the pitch, whose parent rotates around the vertical axis.
/// </summary>
/// <param name="cameraSpeed">The speeds of moving, horizontal rotation, vertical rotation and zooming.</param>
/// <param name="cameraRange">The limits, in the order of the fields from <see cref="horizontalMoveRange"/> on.</param>
[ScriptApi]
public sealed class CameraManualMode(
    Vector3 startCameraPos,
    Vector3 startCameraRot,
    Vector3 centerPos,
    float[] cameraSpeed,
    float[] cameraRange,
    float smoothTime
) : BaseCameraMode
{
    public Vector3 cameraStartPos = startCameraPos;
    public Vector3 cameraStartRot = startCameraRot;
    /// <summary>
    /// The values are copied here, so later changes to the arrays have no effect. Fewer than four
    /// speeds or eight limits make the constructor throw.
    /// </summary>
    public float cameraMoveSpeed = cameraSpeed[0];
    public float cameraRotateHorizontalSpeed = cameraSpeed[1];
    public float cameraRotateVerticalSpeed = cameraSpeed[2];
    public float cameraZoomSpeed = cameraSpeed[3];
    public float horizontalMoveRange = cameraRange[0];
    public float verticalMoveRange = cameraRange[1];
    public float horizontalRotateRange = cameraRange[2];
    public float verticalRotateRange = cameraRange[3];
    public float zoomRange = cameraRange[4];
    public float horizontalMoveReboundRange = cameraRange[5];
    public float verticalMoveReboundRange = cameraRange[6];
    public float zoomReboundRange = cameraRange[7];

    SceneObject? manualParent;
    SceneObject? manualVerticalRot;
    /// <summary>
    /// The distance from the start position to the pivot. Dragging zooms out no farther than this,
    /// and the zoom rebound is centered on it.
    /// </summary>
    float defaultZoomDis;
    bool isDragging;
    bool isRebounding;
    Vector3 moveVelocity;
    Vector3 zoomVelocity;
    Vector3 manualMove;
    Vector3 manualRotate;
    Vector3 manualZoom;

    Transform Pivot => manualVerticalRot!.transform;

    float ZoomDistance => Vector3.Distance(Pose.position, Pivot.position);

    /// <summary>Gets the normalized direction from the camera to the pivot.</summary>
    Vector3 ZoomDirection => (Pivot.position - Pose.position).normalized;

    /// <summary>Moves the camera in the next update according to the player's drag.</summary>
    public void UpdateMove(Vector3 move)
    {
        if (HotFix.Replaces(130, this, move))
            return;
        // A second call before the next update replaces the stored drag instead of adding to it.
        manualMove = move;
    }

    /// <summary>Rotates the camera in the next update according to the player's drag.</summary>
    public void UpdateRotate(Vector3 rotate)
    {
        if (HotFix.Replaces(131, this, rotate))
            return;
        manualRotate = rotate;
    }

    /// <summary>Zooms the camera in the next update according to the player's drag.</summary>
    public void UpdateZoom(Vector3 zoom)
    {
        if (HotFix.Replaces(132, this, zoom))
            return;
        manualZoom = zoom;
    }

    public override void Enter(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(129, this, virtualCamera))
            return;
        base.Enter(virtualCamera);
        manualParent = CreateObject("CameraManualParent");
        manualParent.transform.SetPositionAndRotation(centerPos, Quaternion.Euler(0f, cameraStartRot.y, 0f));
        manualVerticalRot = new SceneObject("CameraVerticalRot");
        Pivot.SetParent(manualParent.transform, worldPositionStays: false);
        float distance = Vector3.Distance(cameraStartPos, virtualCamera.position);
        // The start yaw splits the distance between the two axes. With a yaw of 90 degrees, a
        // distance of 4 and a vertical range of 3, x is about 0 and z is clamped to 3.
        var (sin, cos) = MathF.SinCos(cameraStartRot.y * Mathf.Deg2Rad);
        Pivot.localPosition = new(
            ClampToRange(distance * cos, horizontalMoveRange),
            0f,
            ClampToRange(distance * sin, verticalMoveRange)
        );
        Pose.SetParent(Pivot);
        // Setting the world pose after attaching to the pivot keeps the current view, so the
        // camera does not jump when the mode starts.
        Pose.SetPositionAndRotation(virtualCamera.position, virtualCamera.rotation);
        defaultZoomDis = Vector3.Distance(cameraStartPos, Pivot.position);
    }

    public override void Update(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(133, this, virtualCamera))
            return;
        base.Update(virtualCamera);
        // The operator | evaluates all three operands. With ||, a move would leave a rotation or
        // zoom of the same frame waiting for a later update.
        isDragging =
            ApplyDrag(ref manualMove, MoveCamera)
            | ApplyDrag(ref manualRotate, RotateCamera)
            | ApplyDrag(ref manualZoom, ZoomCamera);
        isRebounding = !isDragging;
        Rebound();
    }

    public override void Release()
    {
        if (HotFix.Replaces(137, this))
            return;
        base.Release();
    }

    static bool ApplyDrag(ref Vector3 drag, Action<Vector3> apply)
    {
        if (drag.magnitude == 0f)
            return false;
        apply(drag);
        drag = default;
        return true;
    }

    void MoveCamera(Vector3 dragMove)
    {
        if (HotFix.Replaces(134, this, dragMove))
            return;
        float moveScale = Time.deltaTime * cameraMoveSpeed;
        float x = Pivot.localPosition.x;
        float sideways = dragMove.x * moveScale;
        // Only an outward step is shortened, so a pivot beyond the limit can still be dragged
        // back. With a range of 5 and x at 4, a step of 2 becomes 1; with x at 7, a step of -1
        // stays as it is.
        if (MathF.Abs(x + sideways) >= horizontalMoveRange && sideways * (x + sideways) > 0f)
            sideways = MathF.CopySign(horizontalMoveRange, sideways) - x;
        Pivot.Translate(new(sideways, 0f, 0f));

        float z = Pivot.localPosition.z;
        float forward = dragMove.y * moveScale;
        if (z + forward <= -verticalMoveRange && forward < 0f)
            forward = -verticalMoveRange - z;
        else if (z + forward >= verticalMoveRange && forward > 0f)
            forward = 0f;
        Pivot.Translate(new(0f, 0f, forward));
    }

    void RotateCamera(Vector3 dragRot)
    {
        if (HotFix.Replaces(135, this, dragRot))
            return;
        Transform parent = manualParent!.transform;
        float yaw = -dragRot.x * Time.deltaTime * cameraRotateHorizontalSpeed;
        // DeltaAngle takes the shortest way around the circle: from a start yaw of 350, a new yaw
        // of 10 counts as 20. A step that would reach the limit is skipped, not shortened.
        if (MathF.Abs(Mathf.DeltaAngle(cameraStartRot.y, parent.localEulerAngles.y + yaw)) < horizontalRotateRange)
            parent.Rotate(new(0f, yaw, 0f));
        float pitch = dragRot.y * Time.deltaTime * cameraRotateVerticalSpeed;
        if (MathF.Abs(Mathf.DeltaAngle(0f, Pivot.localEulerAngles.x + pitch)) < verticalRotateRange)
            Pivot.Rotate(new(pitch, 0f, 0f));
    }

    void ZoomCamera(Vector3 dragMove)
    {
        if (HotFix.Replaces(136, this, dragMove))
            return;
        // Only the sign of the drag's y counts, not its length. With a default distance of 20 and
        // a zoom range of 8, a step in must end above 12 and a step out below 20.
        Vector3 step = ZoomDirection * (Time.deltaTime * cameraZoomSpeed);
        if (dragMove.y < 0f && ZoomDistance + step.magnitude < defaultZoomDis)
            Pose.position -= step;
        else if (dragMove.y > 0f && ZoomDistance - step.magnitude > defaultZoomDis - zoomRange)
            Pose.position += step;
    }

    void Rebound()
    {
        if (HotFix.Replaces(138, this))
            return;
        // Clearing the velocities lets the next return start from rest instead of resuming the
        // speed of an interrupted one.
        if (isDragging)
        {
            (moveVelocity, zoomVelocity) = (default, default);
            return;
        }
        Vector3 pivotPosition = Pivot.localPosition;
        Vector3 target = new(
            ClampToRange(pivotPosition.x, horizontalMoveReboundRange),
            pivotPosition.y,
            ClampToRange(pivotPosition.z, verticalMoveReboundRange)
        );
        Pivot.localPosition = SpringTo(pivotPosition, target, ref moveVelocity);

        float distance = ZoomDistance;
        // With a default distance of 20 and a rebound range of 3, a distance of 14 gives the
        // target 17. The offset below is then -3 towards the pivot, which moves the camera away
        // from it.
        float targetDistance = ClampToRange(distance - defaultZoomDis, zoomReboundRange) + defaultZoomDis;
        Vector3 position = Pose.position;
        Pose.position = SpringTo(position, position + ZoomDirection * (distance - targetDistance), ref zoomVelocity);
        CheckRebound();
    }

    /// <summary>Returns whether the camera is still returning to its limits.</summary>
    bool CheckRebound()
    {
        if (HotFix.Replaces(139, out bool result, this))
            return result;
        var speed = Vector3.Max(moveVelocity, -moveVelocity);
        return isRebounding = isRebounding && MathF.Max(speed.x, MathF.Max(speed.y, speed.z)) > 0.00001f;
    }

    /// <summary>
    /// Unscaled time lets the return continue at its normal pace when the game is slowed or paused.
    /// </summary>
    Vector3 SpringTo(Vector3 from, Vector3 to, ref Vector3 velocity) =>
        Vector3.SmoothDamp(from, to, ref velocity, smoothTime, deltaTime: Time.unscaledDeltaTime);

    static float ClampToRange(float value, float range) => MathF.Max(MathF.Min(value, range), -range);
}
