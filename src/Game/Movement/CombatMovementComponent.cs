using Ambrix;
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Moves a unit in a battle along points that the scripts' simulation sends, one for each simulation step. A rotation takes
/// longer than a step.
/// </summary>
[ScriptApi]
public sealed class CombatMovementComponent : Component
{
    /// <summary>The number of values per point: type, sub-type, x, y and z.</summary>
    const int PointSize = 5;

    /// <summary>The time between two points in milliseconds.</summary>
    public int dataDeltaTime = 33;

    // Whether the unit faces the direction of its movement, depending on the movement type.
    public bool isMoveByTypeForward;
    public bool isWalkForward;

    /// <summary>The duration of a rotation in milliseconds.</summary>
    public int turnAroundTime = 200;

    readonly Queue<Point> movementInfoQueue = new();
    MoveType curMoveType;
    Vector3 nextPosition;
    Vector3 lastPosition;

    /// <summary>The time in milliseconds since the unit has left the last point.</summary>
    double timeSinceLastPoint;

    bool isTurnAround;
    Quaternion lastRotation;
    Quaternion nextRotation;
    double curTurnAroundTime;

    public enum MoveType
    {
        MOVE_TYPE_NONE = 0,
        MOVE_TYPE_WALK = 1,
        MOVE_TYPE_STOP = 2,
        MOVE_TYPE_BY_TYPE = 3,
    }

    public enum MoveSubType
    {
        MOVE_SUB_TYPE_NONE = 0,
        MOVE_SUB_TYPE_BEGIN = 1,
        MOVE_SUB_TYPE_UPDATE = 2,
        MOVE_SUB_TYPE_BREAK = 3,
        MOVE_SUB_TYPE_BLOCK = 4,
        MOVE_SUB_TYPE_END = 5,
        MOVE_SUB_TYPE_BEFORE_END = 6,
        MOVE_SUB_TYPE_TELEPORT_END = 7,
    }

    public override void OnDisable()
    {
        if (HotFix.Replaces(270, this))
            return;
        Reset();
        // Complete the rotation, so that it does not continue when the unit is used again.
        if (isTurnAround)
            transform.rotation = nextRotation;
        isTurnAround = false;
    }

    /// <summary>Lets the unit face a direction, either immediately or with a rotation.</summary>
    public void SetDirection(Vector3 direction, bool isImmediate)
    {
        if (HotFix.Replaces(271, this, direction, isImmediate))
            return;
        if (direction.Equals(Vector3.zero))
            return;
        nextRotation = Quaternion.LookRotation(direction);
        if (isImmediate)
            transform.rotation = lastRotation = nextRotation;
        else
            (isTurnAround, curTurnAroundTime, lastRotation) = (true, 0, transform.rotation);
    }

    /// <summary>
    /// Adds points to the path. Each point has five values: type, sub-type, x, y and z. A point that ends the movement is
    /// applied immediately. Does nothing while the unit is inactive.
    /// </summary>
    public void AddMovementInfo(float[] movementInfoList)
    {
        if (HotFix.Replaces(272, this, movementInfoList))
            return;
        if (!sceneObject.activeInHierarchy)
            return;
        foreach (Point point in ReadPoints(movementInfoList))
        {
            if (!point.IsLast)
            {
                movementInfoQueue.Enqueue(point);
                continue;
            }
            curMoveType = point.Type;
            SetPosition(point.Position);
            Reset();
        }
        if (curMoveType == MoveType.MOVE_TYPE_NONE && TryTakeNextPoint())
            lastPosition = transform.position;
    }

    public override void Start()
    {
        if (HotFix.Replaces(273, this))
            return;
        // Points and rotations may have been added before the start.
        if (!isTurnAround)
            lastRotation = nextRotation = transform.rotation;
        if (curMoveType == MoveType.MOVE_TYPE_NONE)
            lastPosition = nextPosition = transform.position;
    }

    /// <summary>Removes all points. The unit stays where it is.</summary>
    public void Reset()
    {
        if (HotFix.Replaces(274, this))
            return;
        movementInfoQueue.Clear();
        lastPosition = transform.position;
        timeSinceLastPoint = 0;
        curMoveType = MoveType.MOVE_TYPE_NONE;
    }

    void SetPosition(Vector3 position)
    {
        if (HotFix.Replaces(275, this, position))
            return;
        Vector3 offset = position - transform.position;
        // If the parent object is rotated, the position is not exact due to rounding.
        if (offset.sqrMagnitude < 1e-8f)
            offset = default;
        if (isMoveByTypeForward && curMoveType == MoveType.MOVE_TYPE_BY_TYPE && !offset.Equals(Vector3.zero))
            transform.rotation = Quaternion.LookRotation(offset);
        if (isWalkForward && curMoveType == MoveType.MOVE_TYPE_WALK)
            SetDirection(offset, false);
        transform.position = position;
    }

    public override void Update()
    {
        if (HotFix.Replaces(276, this))
            return;
        // Use unscaled time while the game time is stopped, for example during an ultimate spell, because some units continue to
        // move.
        float deltaTime = Math.Abs(Time.timeScale) < 0.00001f ? Time.unscaledDeltaTime : Time.deltaTime;
        UpdatePosition(deltaTime);
        UpdateDirection(deltaTime);
    }

    void UpdatePosition(float deltaTime)
    {
        if (HotFix.Replaces(277, this, deltaTime))
            return;
        if (curMoveType == MoveType.MOVE_TYPE_NONE)
            return;
        int interval = Math.Max(dataDeltaTime, 1);
        timeSinceLastPoint += deltaTime * 1000.0 * LogicConfig.combat_speed;
        bool hasArrived = false;
        while (timeSinceLastPoint >= interval && !hasArrived)
        {
            SetPosition(nextPosition);
            lastPosition = nextPosition;
            hasArrived = !TryTakeNextPoint();
            timeSinceLastPoint -= interval;
        }
        if (hasArrived || movementInfoQueue.Count == 0 && transform.position.Equals(nextPosition))
            Reset();
        else
            SetPosition(Vector3.Lerp(lastPosition, nextPosition, (float)(timeSinceLastPoint / interval)));
    }

    void UpdateDirection(float deltaTime)
    {
        if (HotFix.Replaces(278, this, deltaTime))
            return;
        if (!isTurnAround)
            return;
        curTurnAroundTime += deltaTime * 1000.0;
        float progress = (float)Math.Min(curTurnAroundTime / Math.Max(turnAroundTime, 1), 1.0);
        transform.rotation = Quaternion.Lerp(lastRotation, nextRotation, progress);
        isTurnAround = progress < 1f;
    }

    bool TryTakeNextPoint()
    {
        if (!movementInfoQueue.TryDequeue(out Point point))
            return false;
        (curMoveType, nextPosition) = (point.Type, point.Position);
        return true;
    }

    /// <summary>Reads all points. Throws an exception if a value is invalid, so that no point is applied.</summary>
    static Point[] ReadPoints(float[] values)
    {
        if (values.Length % PointSize != 0)
            throw new ArgumentException(
                $"Invalid movement data: expected {PointSize} values per point, but got {values.Length} values."
            );
        var points = new Point[values.Length / PointSize];
        for (int i = 0; i < points.Length; i++)
        {
            ReadOnlySpan<float> pointValues = values.AsSpan(i * PointSize, PointSize);
            points[i] = new(
                (MoveType)ToInteger(pointValues[0]),
                (MoveSubType)ToInteger(pointValues[1]),
                new(pointValues[2], pointValues[3], pointValues[4])
            );
        }
        return points;
    }

    static int ToInteger(float value) =>
        float.IsInteger(value) ? (int)value : throw new FormatException($"Invalid movement type: {value} is not an integer.");

    readonly record struct Point(MoveType Type, MoveSubType SubType, Vector3 Position)
    {
        public bool IsLast =>
            Type == MoveType.MOVE_TYPE_STOP
            || SubType
                is MoveSubType.MOVE_SUB_TYPE_BREAK
                    or MoveSubType.MOVE_SUB_TYPE_BLOCK
                    or MoveSubType.MOVE_SUB_TYPE_END
                    or MoveSubType.MOVE_SUB_TYPE_TELEPORT_END;
    }
}
