using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Clears the fog around its object as that moves: at most one place at each of its ticks, however far it gets.</summary>
[ScriptApi]
public sealed class SandboxFogComponent : Component
{
    /// <summary>Seconds from tick to tick.</summary>
    const double updateDelta = 0.05;

    readonly List<Vector3> updatePosList = [];
    readonly List<Vector3> lastUpdatePosList = [];
    Vector3 lastPosition;
    double curTick;
    double lastUpdateTick;

    /// <summary>How far it sees.</summary>
    public float radius;

    /// <summary>Places are gathered until the object moves farther than this in one tick, or until there are more than so many.</summary>
    public float distanceThreshold;
    public float cacheCountThreshold;

    /// <summary>The fog of the map that it is on.</summary>
    public FogTextureData? fogTextureData
    {
        get;
        set
        {
            // The places that wait are on the former map.
            if (field is not null && field != value)
            {
                updatePosList.Clear();
                lastUpdatePosList.Clear();
            }
            field = value;
        }
    }

    public override void Update()
    {
        if (HotFix.Replaces(262, this))
            return;
        curTick += Time.deltaTime;
        if (curTick - lastUpdateTick < updateDelta)
            return;
        lastUpdateTick = curTick;
        Vector3 position = transform.position;
        if (!position.Equals(lastPosition))
        {
            updatePosList.Add(position);
            if (Vector3.Distance(position, lastPosition) > distanceThreshold || updatePosList.Count > cacheCountThreshold)
                HandOver();
            lastPosition = position;
        }
        if (lastUpdatePosList.Count == 0)
            return;
        Vector3 seen = lastUpdatePosList[0];
        lastUpdatePosList.RemoveAt(0);
        fogTextureData?.UpdatePosition(seen.x, seen.z, radius);
    }

    /// <summary>Has what was gathered seen with the next ticks, or else the place where the object is.</summary>
    public void UpdateFogImmediate()
    {
        if (HotFix.Replaces(263, this))
            return;
        if (updatePosList.Count == 0)
            lastUpdatePosList.Add(transform.position);
        else
            HandOver();
    }

    void HandOver()
    {
        lastUpdatePosList.AddRange(updatePosList);
        updatePosList.Clear();
    }
}
