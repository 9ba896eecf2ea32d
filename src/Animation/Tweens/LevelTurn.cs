namespace Engine.Tweens;

/// <summary>
/// The way from one rotation to Euler angles, each angle the short way round. What is upright at both ends stays so between them,
/// as a camera should.
/// </summary>
public readonly struct LevelTurn
{
    readonly Vector3 end;
    readonly Vector3 way;

    public LevelTurn(Quaternion from, Vector3 to)
    {
        end = to;
        // Every rotation has two sets of angles: the one that is nearer is meant.
        Vector3 angles = from.eulerAngles;
        way = ShortWay(angles, to);
        Vector3 other = ShortWay(new(180f - angles.x, angles.y + 180f, angles.z + 180f), to);
        if (other.sqrMagnitude < way.sqrMagnitude - 0.01f)
            way = other;
    }

    /// <summary>The rotation after a share of the way, which can lie beyond either end.</summary>
    public Quaternion At(float share) => Quaternion.Euler(end - way * (1f - share));

    static Vector3 ShortWay(Vector3 from, Vector3 to) =>
        new(Mathf.DeltaAngle(from.x, to.x), Mathf.DeltaAngle(from.y, to.y), Mathf.DeltaAngle(from.z, to.z));
}
