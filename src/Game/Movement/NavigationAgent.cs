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
    Vector3? walkedTo;
    GroundPoint? ground;
    int triangle;
    float pace;

    public float speed = 3.5f;

    /// <summary>The acceleration in units per second squared.</summary>
    public float acceleration = 8f;

    /// <summary>The maximum rotation speed in degrees per second.</summary>
    public float angularSpeed = 120f;

    /// <summary>The distance from the end of the path at which the agent stops.</summary>
    public float stoppingDistance;

    /// <summary>The area types that the agent can walk on, as a bit mask.</summary>
    public int areaMask = -1;

    public bool hasPath => path.Count > 0;

    /// <summary>
    /// Gets whether the agent cannot reach the end of its last path, because the navigation mesh was unloaded or the agent was
    /// pushed to a position without a connection.
    /// </summary>
    public bool isLost { get; private set; }

    /// <summary>Gets or sets the velocity. Without a path, the agent continues to move and slows down.</summary>
    public Vector3 velocity { get; set; }

    /// <summary>
    /// Returns the corners of the path to a position, and whether the path reaches it or only ends near it. Returns null if there
    /// is no navigation mesh at one of the two positions.
    /// </summary>
    public (Vector3[] Corners, bool IsComplete)? CalculatePath(Vector3 target) => CalculatePath(target, areaMask);

    /// <inheritdoc cref="CalculatePath(Vector3)"/>
    public (Vector3[] Corners, bool IsComplete)? CalculatePath(Vector3 target, int areas)
    {
        if (StandOnGround() is not { } from || NavigationMesh.Find(target, areas) is not { } to || to.Surface != from.Surface)
            return null;
        var corners = new List<Vector3>();
        QueryFilter filter = NavigationMesh.FilterOf(areas);
        from.Surface.FindCorridor(from.Polygon, to.Polygon, from.Place, to.Place, filter, corridor);
        Surface.Straighten(from.Place, to.Place, corridor, corners);
        return ([.. corners], corridor[^1] == to.Polygon);
    }

    /// <summary>Lets the agent follow a path. Returns false if it is not on a navigation mesh.</summary>
    public bool SetPath(ReadOnlySpan<Vector3> corners)
    {
        ResetPath();
        if (corners.IsEmpty || StandOnGround() is null)
            return false;
        path.AddRange(corners);
        return true;
    }

    public void ResetPath()
    {
        EndPath();
        isLost = false;
    }

    /// <summary>Moves the agent to the nearest point on the navigation mesh. Returns false if there is none nearby.</summary>
    public bool Warp(Vector3 place)
    {
        ResetPath();
        (velocity, pace) = (default, 0f);
        ground = NavigationMesh.Find(place, areaMask);
        transform.position = ground?.Place ?? place;
        return ground is not null;
    }

    /// <summary>
    /// Returns the point at which the navigation mesh ends on the straight line to a position, or null if it does not end before
    /// the position.
    /// </summary>
    public Vector3? Raycast(Vector3 target) =>
        StandOnGround() is { } from
        && Surface.Raycast(from.Polygon, from.Place, target, NavigationMesh.FilterOf(areaMask)) is (true, var edge)
            ? edge
            : null;

    public override void Update()
    {
        if (path.Count == 0 && velocity == Vector3.zero || Time.deltaTime <= 0f)
            return;
        Surface? before = ground?.Surface;
        if (StandOnGround() is not { } from)
        {
            EndPath();
            isLost = true;
            return;
        }
        // If the agent was pushed or moved to another scene, there may be a wall before the next corner. Calculate a new path.
        if (walkedTo is { } place && (from.Surface != before || Level(from.Place - place).magnitude > 0.1f))
        {
            var way = CalculatePath(path[^1], AllAreas);
            bool leadsThere = !isLost && way is { IsComplete: true };
            SetPath(way?.Corners);
            isLost = !leadsThere;
        }
        if (path.Count > 0)
            FollowPath(from);
        else
            GoOn(from);
    }

    void FollowPath(GroundPoint from)
    {
        pace = Math.Min(pace + acceleration * Time.deltaTime, speed);
        float left = pace * Time.deltaTime;
        bool arrives = stoppingDistance > 0f && LengthOfPath(from.Place) - stoppingDistance < left;
        if (arrives)
            left = Math.Max(LengthOfPath(from.Place) - stoppingDistance, 0f);
        Vector3 start = from.Place;
        bool isBlocked = false;
        // Move to one corner at a time, because there may be a wall on the direct line to a later corner.
        while (nextCorner < path.Count)
        {
            Vector3 way = Level(path[nextCorner] - from.Place);
            float length = way.magnitude;
            if (length > left)
                way *= left / length;
            // The path was already calculated with the allowed area types, so allow all of them here.
            GroundPoint next = Go(from, from.Place + way, AllAreas);
            isBlocked = IsNothing(next.Place - from.Place, way) && IsAtEdge(next, path[nextCorner]);
            if (isBlocked || length > left)
                break;
            from = next;
            left -= length;
            nextCorner++;
        }
        velocity = Level(transform.position - start) / Time.deltaTime;
        // The navigation mesh ends here, and the path continues behind the gap.
        if (isBlocked)
            transform.position = path[nextCorner++];
        walkedTo = transform.position;
        if (!arrives && nextCorner < path.Count)
            return;
        EndPath();
        (velocity, pace) = (default, 0f);
    }

    void EndPath()
    {
        path.Clear();
        nextCorner = 0;
        walkedTo = null;
    }

    /// <summary>
    /// Returns whether the navigation mesh ends in the direction of a corner. The length of the last step is not sufficient,
    /// because steps are very short in slow motion.
    /// </summary>
    static bool IsAtEdge(GroundPoint at, Vector3 corner)
    {
        var way = Vector3.MoveTowards(Vector3.zero, Level(corner - at.Place), 0.1f);
        var (_, place) = at.Surface.MoveAlong(at.Polygon, at.Place, at.Place + way, NavigationMesh.FilterOf(AllAreas));
        return IsNothing(place - at.Place, way);
    }

    static bool IsNothing(Vector3 gone, Vector3 way) => Level(gone).sqrMagnitude < 1e-4f * way.sqrMagnitude;

    void GoOn(GroundPoint from)
    {
        Go(from, from.Place + Level(velocity) * Time.deltaTime, areaMask);
        velocity = Vector3.MoveTowards(velocity, Vector3.zero, acceleration * Time.deltaTime);
        pace = velocity.magnitude;
    }

    /// <summary>
    /// Moves the agent as far as the navigation mesh allows, and rotates it in this direction. Returns the new position.
    /// </summary>
    GroundPoint Go(GroundPoint from, Vector3 to, int areas)
    {
        var (polygon, place) = Flat.Contains(from.Polygon.Corners, to)
            ? (from.Polygon, to)
            : from.Surface.MoveAlong(from.Polygon, from.Place, to, NavigationMesh.FilterOf(areas));
        place.y = polygon.GetHeight(place, ref triangle);
        var reached = new GroundPoint(from.Surface, polygon, place);
        ground = reached;
        Vector3 way = Level(to - from.Place);
        Quaternion turn = transform.rotation;
        float length = way.magnitude;
        // Usually, the agent already faces this direction.
        if (length > 1e-5f && Vector3.Dot(turn * Vector3.forward, way) < length * 0.99999f)
            turn = Quaternion.RotateTowards(turn, Quaternion.LookRotation(way), angularSpeed * Time.deltaTime);
        transform.SetPositionAndRotation(place, turn);
        return reached;
    }

    float LengthOfPath(Vector3 from)
    {
        float length = 0f;
        for (int i = nextCorner; i < path.Count; i++)
        {
            length += Level(path[i] - from).magnitude;
            from = path[i];
        }
        return length;
    }

    /// <summary>
    /// Returns the agent's position on the navigation mesh, or null. Other code may have moved the agent since the last frame,
    /// also to another scene.
    /// </summary>
    GroundPoint? StandOnGround()
    {
        Vector3 place = transform.position;
        if (ground is { } known && known.Place.Equals(place) && NavigationMesh.IsOpen(known.Surface))
            return ground;
        return ground = NavigationMesh.Find(place, areaMask);
    }

    static Vector3 Level(Vector3 way) => new(way.x, 0f, way.z);
}
