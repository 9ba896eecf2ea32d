namespace Engine.Tweens;

/// <summary>
/// Interpolates from a rotation to Euler angles. Each angle takes the shortest path. If a camera shows a level horizon with both
/// rotations, it also does with all rotations in between.
/// </summary>
public readonly struct LevelRotation
{
    readonly Vector3 end;
    readonly Vector3 difference;

    public LevelRotation(Quaternion from, Vector3 to)
    {
        end = to;
        // Each rotation can be expressed by two sets of Euler angles. Use the one that is closer to the target.
        Vector3 angles = from.eulerAngles;
        difference = GetShortestDifference(angles, to);
        Vector3 other = GetShortestDifference(new(180f - angles.x, angles.y + 180f, angles.z + 180f), to);
        if (other.sqrMagnitude < difference.sqrMagnitude - 0.01f)
            difference = other;
    }

    /// <summary>Returns the rotation at a fraction of the path. The value can be below 0 or above 1.</summary>
    public Quaternion Evaluate(float fraction) => Quaternion.Euler(end - difference * (1f - fraction));

    static Vector3 GetShortestDifference(Vector3 from, Vector3 to) =>
        new(Mathf.DeltaAngle(from.x, to.x), Mathf.DeltaAngle(from.y, to.y), Mathf.DeltaAngle(from.z, to.z));
}
