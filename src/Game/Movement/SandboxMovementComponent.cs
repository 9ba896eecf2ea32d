using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Moves a unit on the sandbox map along points that the server sends, and notifies the scripts of its position. Each point also
/// contains the direction that the unit faces.
/// </summary>
[ScriptApi]
public sealed class SandboxMovementComponent : Component
{
    /// <summary>The number of values per point: type, sub-type, position and direction.</summary>
    const int PointSize = 8;
    const int DefaultDeltaTime = 33;

    /// <summary>The time between two points in milliseconds.</summary>
    public int dataDeltaTime = DefaultDeltaTime;

    /// <summary>The ID by which scripts identify the unit.</summary>
    [NotStored]
    public long entity_id;

    /// <summary>A function that receives the ID, the position and the direction each time the unit moves.</summary>
    [NotStored]
    public PyObject? update_callback;

    /// <summary>A function that receives the ID, the type and the sub-type of each point that the unit reaches.</summary>
    [NotStored]
    public PyObject? movement_callback;

    /// <summary>Whether to log when points are added and reached.</summary>
    public bool is_debug;

    readonly Queue<MoveInfo> move_info_queue = new();

    /// <summary>The point to which the unit is moving. A type of 0 means that there is none.</summary>
    MoveInfo next_move_info;
    Vector3 last_position;
    Vector3 last_direction;
    double cur_time;
    double last_time;
    EventTimer addedPoints;
    EventTimer reachedPoints;

    public enum MoveType
    {
        MOVE_TYPE_NONE = 0,
        MOVE_TYPE_WALK = 1,
        MOVE_TYPE_STOP = 2,
        MOVE_TYPE_TELEPORT = 3,
        MOVE_TYPE_ARRIVE_POINT = 4,
        MOVE_TYPE_ARRIVE = 5,
    }

    public enum MoveSubType
    {
        MOVE_SUB_TYPE_NONE = 0,
    }

    public override void OnDisable()
    {
        if (HotFix.Replaces(293, this))
            return;
        ResetMovement();
    }

    public override void OnDestroy() => (update_callback, movement_callback) = (null, null);

    /// <summary>
    /// Gets the real time in seconds, including pauses. The server continues to send points while the game is paused, and the
    /// unit catches up afterwards.
    /// </summary>
    static double Now => Time.unscaledTime + Time.pausedTime;

    void NextMoveInfo()
    {
        if (HotFix.Replaces(294, this))
            return;
        if (is_debug)
        {
            reachedPoints.Record();
            Debug.Log($"SandboxMovement Next {reachedPoints.Occurrences} {Now} {reachedPoints.Duration}");
        }
        (last_position, last_direction) = (transform.position, transform.forward);
        MoveInfo reachedPoint = next_move_info;
        if (reachedPoint.move_type != 0)
            movement_callback?.PyObjectCall(entity_id, reachedPoint.move_type, reachedPoint.move_sub_type);
        // The callback may have changed the movement.
        if (next_move_info == reachedPoint && !move_info_queue.TryDequeue(out next_move_info))
            next_move_info = default;
    }

    void SetPosition(Vector3 position, Vector3 dir)
    {
        if (HotFix.Replaces(295, this, position, dir))
            return;
        if (!dir.Equals(Vector3.zero))
            transform.forward = dir;
        transform.position = position;
        update_callback?.PyObjectCall(entity_id, position, dir);
    }

    public void SetCallback(long entity_id, PyObject? update_callback, PyObject? movement_callback)
    {
        if (HotFix.Replaces(296, this, entity_id, update_callback, movement_callback))
            return;
        (this.entity_id, this.update_callback, this.movement_callback) = (entity_id, update_callback, movement_callback);
    }

    /// <summary>Adds points to the path. Each point has eight values: type, sub-type, position and direction.</summary>
    public void AddMovementInfo(float[] movementInfoList)
    {
        if (HotFix.Replaces(297, this, movementInfoList))
            return;
        if (movementInfoList.Length % PointSize != 0)
            throw new ArgumentException(
                $"Invalid movement data: expected {PointSize} values per point, but got {movementInfoList.Length} values."
            );
        for (int i = 0; i < movementInfoList.Length; i += PointSize)
        {
            ReadOnlySpan<float> values = movementInfoList.AsSpan(i, PointSize);
            move_info_queue.Enqueue(
                new((int)values[0], (int)values[1], new(values[2], values[3], values[4]), new(values[5], values[6], values[7]))
            );
            if (!is_debug)
                continue;
            addedPoints.Record();
            Debug.Log($"SandboxMovement Add {move_info_queue.Count} {addedPoints.Occurrences} {Now} {addedPoints.Duration}");
        }
        if (move_info_queue.Count == 0 || next_move_info.move_type != 0)
            return;
        NextMoveInfo();
        last_time = Now;
    }

    [ScriptApi]
    public override void Update()
    {
        if (HotFix.Replaces(298, this))
            return;
        if (next_move_info.move_type == 0)
            return;
        double interval = Math.Max(dataDeltaTime, 1) / 1000.0;
        cur_time = Now;
        // The callbacks may end the movement or destroy the unit.
        while (cur_time - last_time > interval && next_move_info.move_type != 0 && this.Exists())
        {
            last_time += interval;
            ReachNextPoint();
        }
        if (next_move_info.move_type == 0 || !this.Exists())
            return;
        MoveInfo next = next_move_info;
        if (next.move_type == (int)MoveType.MOVE_TYPE_TELEPORT)
        {
            ReachNextPoint();
            return;
        }
        if (transform.position.Equals(next.position) && transform.forward.Equals(next.direction))
        {
            NextMoveInfo();
            return;
        }
        float progress = (float)Math.Clamp((cur_time - last_time) / interval, 0, 1);
        SetPosition(
            last_position + (next.position - last_position) * progress,
            last_direction + (next.direction - last_direction) * progress
        );
    }

    /// <summary>Resets the component, so that it can be used for another unit.</summary>
    public void Clear()
    {
        if (HotFix.Replaces(889, this))
            return;
        ResetMovement();
        (dataDeltaTime, entity_id, is_debug) = (DefaultDeltaTime, 0, false);
        (update_callback, movement_callback) = (null, null);
    }

    void ReachNextPoint()
    {
        SetPosition(next_move_info.position, next_move_info.direction);
        if (this.Exists() && next_move_info.move_type != 0)
            NextMoveInfo();
    }

    void ResetMovement()
    {
        cur_time = last_time = 0;
        move_info_queue.Clear();
        next_move_info = default;
        (last_position, last_direction) = (transform.position, transform.forward);
    }

    readonly record struct MoveInfo(int move_type, int move_sub_type, Vector3 position, Vector3 direction);

    /// <summary>Counts an event, and measures the seconds between the first and the last occurrence.</summary>
    struct EventTimer
    {
        double lastTime;

        public int Occurrences { get; private set; }
        public double Duration { get; private set; }

        public void Record()
        {
            if (Occurrences++ > 0)
                Duration += Now - lastTime;
            lastTime = Now;
        }
    }
}
