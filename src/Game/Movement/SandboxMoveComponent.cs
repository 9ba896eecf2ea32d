using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

/// <summary>Lets a unit walk over the sandbox map: to a place, or as the player steers it. The scripts hear of each step.</summary>
[ScriptApi]
public sealed class SandboxMoveComponent : Component
{
    const int AllAreas = -1;

    /// <summary>All kinds of ground but the fourth.</summary>
    const int UsualAreas = ~(1 << 3);

    /// <summary>Scripts may put units where there is no ground in every frame, which is no reason to fill the log.</summary>
    const int MostReports = 20;

    static int reports;

    /// <summary>The map is seen from a corner: up on the stick leads away from the viewer.</summary>
    static readonly Quaternion view = Quaternion.Euler(45f, 135f, 0f);

    MoveType moveType;
    PyObject? moveUpdateCallback;
    PyObject? moveStopCallback;
    Vector3 originDestination;
    Vector3 direction;
    float originStopDistance;
    bool canArrived;

    /// <summary>Who sets the unit up before it is switched on finds it, too.</summary>
    NavigationAgent agent => field ??= FindAgent();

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

    NavigationAgent FindAgent()
    {
        NavigationAgent found = GetOrAddComponent<NavigationAgent>();
        (found.acceleration, found.angularSpeed, found.areaMask) = (100f, 1000f, UsualAreas);
        return found;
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

    /// <summary>Goes as near to a place as there is a way.</summary>
    public bool MoveToPositionTest(Vector3 destination, float stopDistance)
    {
        if (HotFix.Replaces(283, out bool answer, this, destination, stopDistance))
            return answer;
        (originDestination, originStopDistance, moveType) = (destination, stopDistance, MoveType.MoveToPosition);
        var way = IsDying ? null : agent.CalculatePath(destination);
        canArrived = way is { IsComplete: true };
        agent.stoppingDistance = canArrived ? stopDistance : 0f;
        agent.SetPath(way?.Corners);
        return true;
    }

    /// <summary>Whether there is a way to a place.</summary>
    public bool IsCanArrive(Vector3 destination)
    {
        if (HotFix.Replaces(284, out bool answer, this, destination))
            return answer;
        return agent.CalculatePath(destination) is { IsComplete: true };
    }

    /// <summary>
    /// Goes to a place, and stops at a distance from it. When the place is away from all ground the answer is False, and the unit goes
    /// straight towards it until the ground ends. The dead stay where they are.
    /// </summary>
    public bool MoveToPosition(Vector3 destination, float stopDistance)
    {
        if (HotFix.Replaces(285, out bool answer, this, destination, stopDistance))
            return answer;
        (originDestination, originStopDistance, moveType) = (destination, stopDistance, MoveType.MoveToPosition);
        if (IsDying)
        {
            agent.ResetPath();
            return canArrived = false;
        }
        GroundPoint? ground = NavigationMesh.Find(destination, AllAreas);
        if (
            ground is { } point
            && agent.CalculatePath(point.Place, AllAreas) is var (corners, isComplete)
            && agent.SetPath(corners)
        )
        {
            originDestination = point.Place;
            canArrived = isComplete;
            // A way that only leads near the place is gone to its end.
            agent.stoppingDistance = isComplete ? stopDistance : 0f;
            return true;
        }
        canArrived = false;
        agent.stoppingDistance = 0f;
        if (agent.Raycast(destination) is { } edge)
            agent.SetPath(agent.CalculatePath(edge)?.Corners);
        return ground is not null;
    }

    /// <summary>Goes on in a direction, as a stick gives it, until there is another order.</summary>
    public bool MoveToByDir(Vector3 direction)
    {
        if (HotFix.Replaces(286, out bool answer, this, direction))
            return answer;
        if (IsDying)
            return false;
        agent.ResetPath();
        agent.stoppingDistance = 0f;
        moveType = MoveType.MoveToByDir;
        this.direction = view * direction;
        return true;
    }

    /// <param name="moveStartCallback">Not called: whoever gives an order knows when it begins.</param>
    /// <param name="moveUpdateCallback">Gets the place and the direction of each step.</param>
    /// <param name="moveStopCallback">Gets them too at the end, and whether the unit has arrived.</param>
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

    /// <summary>Sets the kinds of ground that the unit walks on, a bit each.</summary>
    public void SetAreaMask(int areaMask)
    {
        if (HotFix.Replaces(289, this, areaMask))
            return;
        agent.areaMask = areaMask;
    }

    /// <summary>Puts the unit somewhere else.</summary>
    public void SetPosition(Vector3 position)
    {
        if (HotFix.Replaces(290, this, position))
            return;
        if (!agent.Warp(position) && reports++ < MostReports)
            Debug.LogWarning($"{name} cannot walk from {position}: there is no ground near it");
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

    /// <summary>The same, unless it stands already.</summary>
    internal void BreakOff()
    {
        if (moveType != MoveType.None)
            StopMove();
    }

    /// <summary>The corners of the way to a place; none when there is no way.</summary>
    public Vector3[] GetPath(Vector3 destination)
    {
        if (HotFix.Replaces(292, out Vector3[]? answer, this, destination))
            return answer ?? [];
        return agent.CalculatePath(destination)?.Corners ?? [];
    }
}
