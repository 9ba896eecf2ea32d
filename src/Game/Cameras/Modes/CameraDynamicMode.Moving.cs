using Engine;
using ScriptHost;

namespace VoskEngine;

// The movement of the camera to its target position.
public sealed partial class CameraDynamicMode
{
    /// <summary>
    /// The maximum time step in seconds of the movement. Small steps make the path independent of the frame rate.
    /// </summary>
    const float LongestStep = 0.005f;

    /// <summary>The position at which the camera last started or changed direction, or null while it does not move.</summary>
    Vector3? m_LastTurn;
    float m_PathToLastTurn;
    Vector3 m_CameraTargetPos = startPos;
    Vector3 m_CameraStartPos;
    Vector3 m_StopPos;
    Vector3 m_MoveDirection;
    float m_SpeedUpTime;
    float m_SpeedDownTime;
    float m_SpeedUpDis;
    float m_SpeedDownDis;
    float m_MoveSpeed;
    float m_MoveTotalDistance;
    MoveState m_MoveState;

    /// <summary>Returns the distance that the camera has moved since its last change of direction.</summary>
    float LegDone(VirtualCamera camera) => Vector3.Distance(camera.position, m_LastTurn!.Value);

    float LegLength => Vector3.Distance(m_CameraTargetPos, m_LastTurn!.Value);

    void Follow(VirtualCamera virtualCamera, Vector3 targetPos)
    {
        if (HotFix.Replaces(123, this, virtualCamera, targetPos))
            return;
        CalDistanceAndTime(virtualCamera, targetPos);
        int steps = Math.Max((int)MathF.Ceiling(Time.deltaTime / LongestStep - 0.01f), 1);
        for (int i = 0; i < steps; i++)
        {
            if (Advance(virtualCamera, Time.deltaTime / steps))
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
        float way = 0f;
        switch (m_MoveState)
        {
            case MoveState.SPEED_UP:
                float gain = m_Speed / m_SpeedUpTime * seconds;
                way = (m_MoveSpeed + gain * 0.5f) * seconds;
                m_MoveSpeed += gain;
                break;
            case MoveState.SPEED_UNIFORM:
                m_MoveSpeed = m_Speed;
                way = m_Speed * seconds;
                break;
            case MoveState.SPEED_DOWN:
                float loss = m_Speed / m_SpeedDownTime * seconds;
                m_MoveSpeed -= loss;
                if (IsArrived(camera))
                    return false;
                way = (m_MoveSpeed - loss * 0.5f) * seconds;
                break;
        }
        Pose.position += m_MoveDirection * way;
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
        if (Vector3.Distance(targetPos, m_CameraTargetPos) <= m_LimitMove || !(m_Speed > 0f))
            return;
        m_CameraTargetPos = targetPos;
        m_PathToLastTurn += Vector3.Distance(m_LastTurn ?? m_CameraStartPos, virtualCamera.position);
        m_LastTurn = virtualCamera.position;
        m_MoveDirection = (targetPos - virtualCamera.position).normalized;
        m_MoveTotalDistance = m_PathToLastTurn + Vector3.Distance(virtualCamera.position, targetPos);
        m_SpeedUpDis = m_SpeedUpPct * m_MoveTotalDistance;
        m_SpeedDownDis = m_SpeedDownPct * m_MoveTotalDistance;
        m_SpeedUpTime = 2f * m_SpeedUpDis / m_Speed;
        m_SpeedDownTime = 2f * m_SpeedDownDis / m_Speed;
    }

    void UpdateMoveState(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(125, this, virtualCamera))
            return;
        if (m_LastTurn is null)
            return;
        if (m_SpeedUpDis > 0f && m_PathToLastTurn + LegDone(virtualCamera) <= m_SpeedUpDis)
            m_MoveState = MoveState.SPEED_UP;
        else
            m_MoveState = LegLength - LegDone(virtualCamera) <= m_SpeedDownDis ? MoveState.SPEED_DOWN : MoveState.SPEED_UNIFORM;
    }

    bool IsArrived(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(124, out bool result, this, virtualCamera))
            return result;
        if (m_MoveSpeed < 0f)
            return true;
        return m_LastTurn is not null
            && (LegDone(virtualCamera) >= LegLength || Vector3.Distance(m_CameraTargetPos, virtualCamera.position) <= 1e-6f);
    }

    void ResetData(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(126, this, virtualCamera))
            return;
        m_LastTurn = null;
        m_PathToLastTurn = 0f;
        m_MoveSpeed = 0f;
        m_MoveState = 0;
        m_MoveTotalDistance = 0f;
        m_CameraStartPos = virtualCamera.position;
    }

    enum MoveState
    {
        SPEED_UP = 1,
        SPEED_UNIFORM = 2,
        SPEED_DOWN = 3,
    }
}
