using Engine;
using Modules.NavMesh.Surfaces;

namespace VoskEngine;

/// <summary>
/// Walks over the ground of a scene: along a path, or as its velocity says. It never leaves the ground, and does not evade others.
/// </summary>
public sealed class NavigationAgent : Component
{
    const int AllAreas = -1;

    static readonly List<Polygon> corridor = [];

    readonly List<Vector3> path = [];
    int nextCorner;

    /// <summary>Where its last step on the path has led; null before the first.</summary>
    Vector3? walkedTo;
    GroundPoint? ground;
    int triangle;
    float pace;

    public float speed = 3.5f;

    /// <summary>How fast it gets faster.</summary>
    public float acceleration = 8f;

    /// <summary>Degrees a second.</summary>
    public float angularSpeed = 120f;

    /// <summary>It stops this far before the end of its path.</summary>
    public float stoppingDistance;

    /// <summary>The kinds of ground that it walks on, a bit each.</summary>
    public int areaMask = -1;

    public bool hasPath => path.Count > 0;

    /// <summary>It does not come to the end of its last path any more: the ground has gone, or it was pushed where no way leads on.</summary>
    public bool isLost { get; private set; }

    /// <summary>How it moves. Without a path it goes on like that until it has slowed down.</summary>
    public Vector3 velocity { get; set; }

    /// <summary>The way to a place, as its corners, and whether it leads there and not only near it. Null without ground.</summary>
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

    /// <summary>Sends it along a way. False when it stands on no ground.</summary>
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

    /// <summary>Puts it on the ground near a place. False when there is none.</summary>
    public bool Warp(Vector3 place)
    {
        ResetPath();
        (velocity, pace) = (default, 0f);
        ground = NavigationMesh.Find(place, areaMask);
        transform.position = ground?.Place ?? place;
        return ground is not null;
    }

    /// <summary>Looks straight towards a place: where the ground ends before it, or null when it does not.</summary>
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
        // Who has been pushed aside, or has come to another scene, may have a wall before the next corner.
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
        // One corner after the other: straight on past several of them there may be a wall.
        while (nextCorner < path.Count)
        {
            Vector3 way = Level(path[nextCorner] - from.Place);
            float length = way.magnitude;
            if (length > left)
                way *= left / length;
            // The way was found, so all kinds of ground on it will do.
            GroundPoint next = Go(from, from.Place + way, AllAreas);
            isBlocked = IsNothing(next.Place - from.Place, way) && IsAtEdge(next, path[nextCorner]);
            if (isBlocked || length > left)
                break;
            from = next;
            left -= length;
            nextCorner++;
        }
        velocity = Level(transform.position - start) / Time.deltaTime;
        // There is no ground ahead: the way goes on with a jump.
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

    /// <summary>Whether there is no ground ahead. The last step says little: in slow motion it can be too short to count.</summary>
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

    /// <summary>Takes a step, as far as the ground allows, and turns that way. Answers where it stands then.</summary>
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
        // Most of the time it looks there already.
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

    /// <summary>Where it stands. Others may have moved it since the last frame, or left the scene for another one.</summary>
    GroundPoint? StandOnGround()
    {
        Vector3 place = transform.position;
        if (ground is { } known && known.Place.Equals(place) && NavigationMesh.IsOpen(known.Surface))
            return ground;
        return ground = NavigationMesh.Find(place, areaMask);
    }

    static Vector3 Level(Vector3 way) => new(way.x, 0f, way.z);
}
