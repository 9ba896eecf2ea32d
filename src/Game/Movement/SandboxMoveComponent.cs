using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Lets a unit walk on the sandbox map, either to a position or in a direction that the player controls. Scripts are notified of
/// each step.
/// </summary>
[ScriptApi]
public sealed class SandboxMoveComponent : Component
{
    const int AllAreas = -1;

    /// <summary>All area types except for the one with bit 3.</summary>
    const int DefaultAreas = ~(1 << 3);

    /// <summary>The maximum number of warnings. Scripts may place units outside the navigation mesh in every frame.</summary>
    const int MaxWarnings = 20;

    static int warningCount;

    /// <summary>The rotation of the map view. It converts a joystick direction to a direction in the world.</summary>
    static readonly Quaternion viewRotation = Quaternion.Euler(45f, 135f, 0f);

    MoveType moveType;
    PyObject? moveUpdateCallback;
    PyObject? moveStopCallback;
    Vector3 originDestination;
    Vector3 direction;
    float originStopDistance;
    bool canArrived;

    /// <summary>Gets the agent. It is created on first use, because scripts may set up the unit before it is activated.</summary>
    NavigationAgent agent => field ??= CreateAgent();

    bool IsDying => GetComponent<MixAnimationMecanim>() is { IsDying: true };

    enum MoveType
    {
        None,
        MoveToPosition,
        MoveToByDir,
    }

    public override void OnCreate()
    {
        if (HotFix.Replaces(279, this))
            return;
        _ = agent;
    }

    public override void OnDestroy() => (moveUpdateCallback, moveStopCallback) = (null, null);

    public override void Update()
    {
        if (HotFix.Replaces(280, this))
            return;
        switch (moveType)
        {
            case MoveType.MoveToPosition:
                UpdateMoveToPosition();
                break;
            case MoveType.MoveToByDir:
                UpdateMoveToByDir();
                break;
        }
    }

    NavigationAgent CreateAgent()
    {
        NavigationAgent newAgent = GetOrAddComponent<NavigationAgent>();
        (newAgent.acceleration, newAgent.angularSpeed, newAgent.areaMask) = (100f, 1000f, DefaultAreas);
        return newAgent;
    }

    void UpdateMoveToPosition()
    {
        if (HotFix.Replaces(281, this))
            return;
        if (!agent.hasPath)
        {
            moveType = MoveType.None;
            moveStopCallback?.PyObjectCall(transform.position, transform.forward, canArrived && !agent.isLost);
            return;
        }
        moveUpdateCallback?.PyObjectCall(transform.position, transform.forward);
        if (!this.Exists() || originStopDistance <= 0f)
            return;
        if ((transform.position - originDestination).magnitude >= originStopDistance)
            return;
        canArrived = true;
        agent.ResetPath();
    }

    void UpdateMoveToByDir()
    {
        if (HotFix.Replaces(282, this))
            return;
        agent.velocity = direction * agent.speed;
        moveUpdateCallback?.PyObjectCall(transform.position, transform.forward);
    }

    /// <summary>Walks to a position, or to the nearest point that can be reached. Always returns true.</summary>
    public bool MoveToPositionTest(Vector3 destination, float stopDistance)
    {
        if (HotFix.Replaces(283, out bool result, this, destination, stopDistance))
            return result;
        (originDestination, originStopDistance, moveType) = (destination, stopDistance, MoveType.MoveToPosition);
        var path = IsDying ? null : agent.CalculatePath(destination);
        canArrived = path is { IsComplete: true };
        agent.stoppingDistance = canArrived ? stopDistance : 0f;
        agent.SetPath(path?.Corners);
        return true;
    }

    /// <summary>Returns whether there is a complete path to a position over the allowed area types.</summary>
    public bool IsCanArrive(Vector3 destination)
    {
        if (HotFix.Replaces(284, out bool result, this, destination))
            return result;
        return agent.CalculatePath(destination) is { IsComplete: true };
    }

    /// <summary>
    /// Walks to a position and stops at the given distance from it. If there is no path, the unit walks straight towards the
    /// position until the navigation mesh ends. Returns False if there is no navigation mesh near the position, or if the unit
    /// is dying and does not move.
    /// </summary>
    public bool MoveToPosition(Vector3 destination, float stopDistance)
    {
        if (HotFix.Replaces(285, out bool result, this, destination, stopDistance))
            return result;
        (originDestination, originStopDistance, moveType) = (destination, stopDistance, MoveType.MoveToPosition);
        if (IsDying)
        {
            agent.ResetPath();
            return canArrived = false;
        }
        NavigationPoint? nearest = NavigationMeshes.Find(destination, AllAreas);
        if (
            nearest is { } point
            && agent.CalculatePath(point.Position, AllAreas) is var (corners, isComplete)
            && agent.SetPath(corners)
        )
        {
            originDestination = point.Position;
            canArrived = isComplete;
            // If the path only ends near the position, the unit walks to the end of the path.
            agent.stoppingDistance = isComplete ? stopDistance : 0f;
            return true;
        }
        canArrived = false;
        agent.stoppingDistance = 0f;
        if (agent.Raycast(destination) is { } edge)
            agent.SetPath(agent.CalculatePath(edge)?.Corners);
        return nearest is not null;
    }

    /// <summary>
    /// Walks in a joystick direction until another movement is requested. Returns False if the unit is dying and does not move.
    /// </summary>
    public bool MoveToByDir(Vector3 direction)
    {
        if (HotFix.Replaces(286, out bool result, this, direction))
            return result;
        if (IsDying)
            return false;
        agent.ResetPath();
        agent.stoppingDistance = 0f;
        moveType = MoveType.MoveToByDir;
        this.direction = viewRotation * direction;
        return true;
    }

    /// <summary>Sets the functions that are called during the movement.</summary>
    /// <param name="moveStartCallback">Not called.</param>
    /// <param name="moveUpdateCallback">Receives the position and the direction after each step.</param>
    /// <param name="moveStopCallback">
    /// Receives the position, the direction, and whether the unit has reached its destination.
    /// </param>
    public void SetMoveCallback(PyObject? moveStartCallback, PyObject? moveUpdateCallback, PyObject? moveStopCallback)
    {
        if (HotFix.Replaces(287, this, moveStartCallback, moveUpdateCallback, moveStopCallback))
            return;
        (this.moveUpdateCallback, this.moveStopCallback) = (moveUpdateCallback, moveStopCallback);
    }

    public void SetSpeed(float speed)
    {
        if (HotFix.Replaces(288, this, speed))
            return;
        agent.speed = speed;
    }

    /// <summary>
    /// Sets the area types that the unit can walk on, as a bit mask. <see cref="MoveToPosition"/> also uses other area types.
    /// </summary>
    public void SetAreaMask(int areaMask)
    {
        if (HotFix.Replaces(289, this, areaMask))
            return;
        agent.areaMask = areaMask;
    }

    /// <summary>Moves the unit to a position without walking.</summary>
    public void SetPosition(Vector3 position)
    {
        if (HotFix.Replaces(290, this, position))
            return;
        if (!agent.Warp(position) && warningCount++ < MaxWarnings)
            Debug.LogWarning($"{name} cannot walk from {position}: there is no navigation mesh nearby.");
    }

    public void StopMove()
    {
        if (HotFix.Replaces(291, this))
            return;
        moveType = MoveType.None;
        agent.ResetPath();
        agent.velocity = Vector3.zero;
        moveStopCallback?.PyObjectCall(transform.position, transform.forward, false);
    }

    internal void StopIfMoving()
    {
        if (moveType != MoveType.None)
            StopMove();
    }

    /// <summary>Returns the corners of the path to a position, or an empty array if there is no path.</summary>
    public Vector3[] GetPath(Vector3 destination)
    {
        if (HotFix.Replaces(292, out Vector3[]? result, this, destination))
            return result ?? [];
        return agent.CalculatePath(destination)?.Corners ?? [];
    }
}
