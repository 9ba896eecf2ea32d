namespace Engine.Tweens;

/// <summary>
/// Interpolates from a rotation to Euler angles. Each angle takes the shortest path. If both rotations are level, so are all in
/// between, as is desirable for cameras.
/// </summary>
public readonly struct LevelTurn
{
    readonly Vector3 end;
    readonly Vector3 way;

    public LevelTurn(Quaternion from, Vector3 to)
    {
        end = to;
        // Each rotation can be expressed by two sets of Euler angles. Use the one that is closer to the target.
        Vector3 angles = from.eulerAngles;
        way = ShortWay(angles, to);
        Vector3 other = ShortWay(new(180f - angles.x, angles.y + 180f, angles.z + 180f), to);
        if (other.sqrMagnitude < way.sqrMagnitude - 0.01f)
            way = other;
    }

    /// <summary>Returns the rotation at a fraction of the path. The value can be below 0 or above 1.</summary>
    public Quaternion At(float share) => Quaternion.Euler(end - way * (1f - share));

    static Vector3 ShortWay(Vector3 from, Vector3 to) =>
        new(Mathf.DeltaAngle(from.x, to.x), Mathf.DeltaAngle(from.y, to.y), Mathf.DeltaAngle(from.z, to.z));
}
