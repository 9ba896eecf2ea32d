using Engine;
using ScriptHost;

namespace VoskEngine;

// The movement of the camera to its target position.
public sealed partial class CameraDynamicMode
{
    /// <summary>
    /// The maximum time step in seconds of the movement. Small steps make the path independent of the frame rate.
    /// </summary>
    const float MaxTimeStep = 0.005f;

    /// <summary>The position at which the camera last started or changed direction, or null while it does not move.</summary>
    Vector3? legStart;
    float distanceToLegStart;
    Vector3 targetPosition = startPos;
    Vector3 pathStart;
    Vector3 stopPosition;
    Vector3 moveDirection;
    float accelerationTime;
    float decelerationTime;
    float accelerationDistance;
    float decelerationDistance;
    float currentSpeed;
    float totalDistance;
    MoveState moveState;

    /// <summary>Returns the distance that the camera has moved since its last change of direction.</summary>
    float GetLegDistance(VirtualCamera camera) => Vector3.Distance(camera.position, legStart!.Value);

    float LegLength => Vector3.Distance(targetPosition, legStart!.Value);

    void MoveTowards(VirtualCamera virtualCamera, Vector3 targetPos)
    {
        if (HotFix.Replaces(123, this, virtualCamera, targetPos))
            return;
        CalDistanceAndTime(virtualCamera, targetPos);
        int stepCount = Math.Max((int)MathF.Ceiling(Time.deltaTime / MaxTimeStep - 0.01f), 1);
        for (int i = 0; i < stepCount; i++)
        {
            if (Advance(virtualCamera, Time.deltaTime / stepCount))
                continue;
            ResetData(virtualCamera);
            if (i == 0)
                return;
            break;
        }
        VAzavizEnv.PyCall("game_manager", "DistachGlobalEvent", "DynamicMove");
    }

    /// <summary>Moves the camera for a time in seconds. Returns false when the target position is reached.</summary>
    bool Advance(VirtualCamera camera, float seconds)
    {
        if (IsArrived(camera))
            return false;
        UpdateMoveState(camera);
        float distance = 0f;
        switch (moveState)
        {
            case MoveState.SPEED_UP:
                float speedGain = speed / accelerationTime * seconds;
                distance = (currentSpeed + speedGain * 0.5f) * seconds;
                currentSpeed += speedGain;
                break;
            case MoveState.SPEED_UNIFORM:
                currentSpeed = speed;
                distance = speed * seconds;
                break;
            case MoveState.SPEED_DOWN:
                float speedLoss = speed / decelerationTime * seconds;
                currentSpeed -= speedLoss;
                if (IsArrived(camera))
                    return false;
                distance = (currentSpeed - speedLoss * 0.5f) * seconds;
                break;
        }
        Pose.position += moveDirection * distance;
        camera.position = Pose.position;
        return true;
    }

    /// <summary>
    /// Starts a movement or changes its direction if the new target position is far enough from the previous one.
    /// </summary>
    void CalDistanceAndTime(VirtualCamera virtualCamera, Vector3 targetPos)
    {
        if (HotFix.Replaces(122, this, virtualCamera, targetPos))
            return;
        // Without a positive speed, the camera does not move.
        if (Vector3.Distance(targetPos, targetPosition) <= minTargetChange || !(speed > 0f))
            return;
        targetPosition = targetPos;
        distanceToLegStart += Vector3.Distance(legStart ?? pathStart, virtualCamera.position);
        legStart = virtualCamera.position;
        moveDirection = (targetPos - virtualCamera.position).normalized;
        totalDistance = distanceToLegStart + Vector3.Distance(virtualCamera.position, targetPos);
        accelerationDistance = accelerationFraction * totalDistance;
        decelerationDistance = decelerationFraction * totalDistance;
        accelerationTime = 2f * accelerationDistance / speed;
        decelerationTime = 2f * decelerationDistance / speed;
    }

    void UpdateMoveState(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(125, this, virtualCamera))
            return;
        if (legStart is null)
            return;
        if (accelerationDistance > 0f && distanceToLegStart + GetLegDistance(virtualCamera) <= accelerationDistance)
            moveState = MoveState.SPEED_UP;
        else
            moveState =
                LegLength - GetLegDistance(virtualCamera) <= decelerationDistance
                    ? MoveState.SPEED_DOWN
                    : MoveState.SPEED_UNIFORM;
    }

    bool IsArrived(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(124, out bool result, this, virtualCamera))
            return result;
        if (currentSpeed < 0f)
            return true;
        return legStart is not null
            && (GetLegDistance(virtualCamera) >= LegLength || Vector3.Distance(targetPosition, virtualCamera.position) <= 1e-6f);
    }

    void ResetData(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(126, this, virtualCamera))
            return;
        legStart = null;
        distanceToLegStart = 0f;
        currentSpeed = 0f;
        moveState = 0;
        totalDistance = 0f;
        pathStart = virtualCamera.position;
    }

    enum MoveState
    {
        SPEED_UP = 1,
        SPEED_UNIFORM = 2,
        SPEED_DOWN = 3,
    }
}
