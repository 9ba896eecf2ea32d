using Engine;
using Modules.NavMesh.Surfaces;

namespace VoskEngine;

/// <summary>
/// Moves an object over the navigation mesh of a scene, either along a path or with a velocity. The agent never leaves the mesh
/// and does not avoid other agents.
/// </summary>
public sealed class NavigationAgent : Component
{
    const int AllAreas = -1;

    static readonly List<Polygon> corridor = [];

    readonly List<Vector3> path = [];
    int nextCorner;

    /// <summary>The position after the last step along the path, or null before the first step.</summary>
    Vector3? lastPathPosition;
    NavigationPoint? currentPoint;
    int lastTriangle;
    float currentSpeed;

    public float speed = 3.5f;

    /// <summary>The acceleration in units per second squared.</summary>
    public float acceleration = 8f;

    /// <summary>The maximum rotation speed in degrees per second.</summary>
    public float angularSpeed = 120f;

    /// <summary>The distance from the end of the path at which the agent stops.</summary>
    public float stoppingDistance;

    /// <summary>
    /// The area types that the agent can walk on, as a bit mask. An agent that follows a path can cross all area types.
    /// </summary>
    public int areaMask = -1;

    public bool hasPath => path.Count > 0;

    /// <summary>
    /// Gets whether the agent cannot reach the end of its last path, because the navigation mesh was unloaded or the agent was
    /// pushed to a position without a connection.
    /// </summary>
    public bool isLost { get; private set; }

    /// <summary>
    /// Gets or sets the velocity in units per second. Without a path, the agent moves with this velocity and gradually slows
    /// down.
    /// </summary>
    public Vector3 velocity { get; set; }

    /// <summary>
    /// Returns the corners of the path to a position, and whether the path reaches it or only ends near it. Returns null if the
    /// two positions are not on the same navigation mesh.
    /// </summary>
    public (Vector3[] Corners, bool IsComplete)? CalculatePath(Vector3 target) => CalculatePath(target, areaMask);

    /// <inheritdoc cref="CalculatePath(Vector3)"/>
    public (Vector3[] Corners, bool IsComplete)? CalculatePath(Vector3 target, int areas)
    {
        if (
            FindCurrentPoint() is not { } from
            || NavigationMeshes.Find(target, areas) is not { } to
            || to.Surface != from.Surface
        )
            return null;
        var corners = new List<Vector3>();
        QueryFilter filter = NavigationMeshes.CreateFilter(areas);
        from.Surface.FindCorridor(from.Polygon, to.Polygon, from.Position, to.Position, filter, corridor);
        Surface.Straighten(from.Position, to.Position, corridor, corners);
        return ([.. corners], corridor[^1] == to.Polygon);
    }

    /// <summary>
    /// Lets the agent follow a path. Returns false if the path is empty or the agent is not on a navigation mesh.
    /// </summary>
    public bool SetPath(ReadOnlySpan<Vector3> corners)
    {
        ResetPath();
        if (corners.IsEmpty || FindCurrentPoint() is null)
            return false;
        path.AddRange(corners);
        return true;
    }

    public void ResetPath()
    {
        EndPath();
        isLost = false;
    }

    /// <summary>
    /// Moves the agent to the point on the navigation mesh that is nearest to a position. If there is none nearby, the agent
    /// moves to the position itself, and the method returns false.
    /// </summary>
    public bool Warp(Vector3 position)
    {
        ResetPath();
        (velocity, currentSpeed) = (default, 0f);
        currentPoint = NavigationMeshes.Find(position, areaMask);
        transform.position = currentPoint?.Position ?? position;
        return currentPoint is not null;
    }

    /// <summary>
    /// Returns the point at which the navigation mesh ends on the straight line to a position. Returns null if the mesh does
    /// not end before the position, or if the agent is not on a mesh.
    /// </summary>
    public Vector3? Raycast(Vector3 target) =>
        FindCurrentPoint() is { } from
        && Surface.Raycast(from.Polygon, from.Position, target, NavigationMeshes.CreateFilter(areaMask)) is (true, var edge)
            ? edge
            : null;

    public override void Update()
    {
        if (path.Count == 0 && velocity == Vector3.zero || Time.deltaTime <= 0f)
            return;
        Surface? previousSurface = currentPoint?.Surface;
        if (FindCurrentPoint() is not { } from)
        {
            EndPath();
            isLost = true;
            return;
        }
        // If the agent was pushed or moved to another scene, there may be a wall before the next corner. Calculate a new path.
        if (
            lastPathPosition is { } lastPosition
            && (from.Surface != previousSurface || GetHorizontal(from.Position - lastPosition).magnitude > 0.1f)
        )
        {
            var newPath = CalculatePath(path[^1], AllAreas);
            bool isReachable = !isLost && newPath is { IsComplete: true };
            SetPath(newPath?.Corners);
            isLost = !isReachable;
        }
        if (path.Count > 0)
            FollowPath(from);
        else
            MoveByVelocity(from);
    }

    void FollowPath(NavigationPoint from)
    {
        currentSpeed = Math.Min(currentSpeed + acceleration * Time.deltaTime, speed);
        float remaining = currentSpeed * Time.deltaTime;
        bool isArriving = stoppingDistance > 0f && GetPathLength(from.Position) - stoppingDistance < remaining;
        if (isArriving)
            remaining = Math.Max(GetPathLength(from.Position) - stoppingDistance, 0f);
        Vector3 start = from.Position;
        bool isBlocked = false;
        // Move to one corner at a time, because there may be a wall on the direct line to a later corner.
        while (nextCorner < path.Count)
        {
            Vector3 offset = GetHorizontal(path[nextCorner] - from.Position);
            float distance = offset.magnitude;
            if (distance > remaining)
                offset *= remaining / distance;
            // The path was already calculated with the allowed area types, so allow all of them here.
            NavigationPoint next = MoveOnMesh(from, from.Position + offset, AllAreas);
            isBlocked = IsNegligible(next.Position - from.Position, offset) && IsAtEdge(next, path[nextCorner]);
            if (isBlocked || distance > remaining)
                break;
            from = next;
            remaining -= distance;
            nextCorner++;
        }
        velocity = GetHorizontal(transform.position - start) / Time.deltaTime;
        // The navigation mesh ends here, and the path continues behind the gap.
        if (isBlocked)
            transform.position = path[nextCorner++];
        lastPathPosition = transform.position;
        if (!isArriving && nextCorner < path.Count)
            return;
        EndPath();
        (velocity, currentSpeed) = (default, 0f);
    }

    void EndPath()
    {
        path.Clear();
        nextCorner = 0;
        lastPathPosition = null;
    }

    /// <summary>
    /// Returns whether the navigation mesh ends in the direction of a corner. The length of the last step is not sufficient,
    /// because steps are very short in slow motion.
    /// </summary>
    static bool IsAtEdge(NavigationPoint point, Vector3 corner)
    {
        var step = Vector3.MoveTowards(Vector3.zero, GetHorizontal(corner - point.Position), 0.1f);
        var (_, position) = point.Surface.MoveAlong(
            point.Polygon,
            point.Position,
            point.Position + step,
            NavigationMeshes.CreateFilter(AllAreas)
        );
        return IsNegligible(position - point.Position, step);
    }

    static bool IsNegligible(Vector3 movement, Vector3 requestedMovement) =>
        GetHorizontal(movement).sqrMagnitude < 1e-4f * requestedMovement.sqrMagnitude;

    void MoveByVelocity(NavigationPoint from)
    {
        MoveOnMesh(from, from.Position + GetHorizontal(velocity) * Time.deltaTime, areaMask);
        velocity = Vector3.MoveTowards(velocity, Vector3.zero, acceleration * Time.deltaTime);
        currentSpeed = velocity.magnitude;
    }

    /// <summary>
    /// Moves the agent as far as the navigation mesh allows, and rotates it in this direction. Returns the new position.
    /// </summary>
    NavigationPoint MoveOnMesh(NavigationPoint from, Vector3 to, int areas)
    {
        var (polygon, position) = PlanarGeometry.Contains(from.Polygon.Vertices, to)
            ? (from.Polygon, to)
            : from.Surface.MoveAlong(from.Polygon, from.Position, to, NavigationMeshes.CreateFilter(areas));
        position.y = polygon.GetHeight(position, ref lastTriangle);
        var newPoint = new NavigationPoint(from.Surface, polygon, position);
        currentPoint = newPoint;
        Vector3 direction = GetHorizontal(to - from.Position);
        Quaternion rotation = transform.rotation;
        float length = direction.magnitude;
        // Usually, the agent already faces this direction.
        if (length > 1e-5f && Vector3.Dot(rotation * Vector3.forward, direction) < length * 0.99999f)
            rotation = Quaternion.RotateTowards(rotation, Quaternion.LookRotation(direction), angularSpeed * Time.deltaTime);
        transform.SetPositionAndRotation(position, rotation);
        return newPoint;
    }

    float GetPathLength(Vector3 from)
    {
        float length = 0f;
        for (int i = nextCorner; i < path.Count; i++)
        {
            length += GetHorizontal(path[i] - from).magnitude;
            from = path[i];
        }
        return length;
    }

    /// <summary>
    /// Returns the agent's position on the navigation mesh, or null. Other code may have moved the agent since the last frame,
    /// also to another scene.
    /// </summary>
    NavigationPoint? FindCurrentPoint()
    {
        Vector3 position = transform.position;
        if (currentPoint is { } last && last.Position.Equals(position) && NavigationMeshes.IsOpen(last.Surface))
            return currentPoint;
        return currentPoint = NavigationMeshes.Find(position, areaMask);
    }

    static Vector3 GetHorizontal(Vector3 vector) => new(vector.x, 0f, vector.z);
}
