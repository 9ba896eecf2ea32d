using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Clears the fog around its object when the object moves. At most one position is processed per update interval.
/// </summary>
[ScriptApi]
public sealed class SandboxFogComponent : Component
{
    /// <summary>The update interval in seconds.</summary>
    const double updateDelta = 0.05;

    readonly List<Vector3> updatePosList = [];
    readonly List<Vector3> lastUpdatePosList = [];
    Vector3 lastPosition;
    double curTick;
    double lastUpdateTick;

    public float radius;

    /// <summary>
    /// The movement in one interval above which the collected positions are processed. They are also processed when their
    /// number exceeds <see cref="cacheCountThreshold"/>.
    /// </summary>
    public float distanceThreshold;
    public float cacheCountThreshold;

    /// <summary>Gets or sets the fog of the current map.</summary>
    public FogTextureData? fogTextureData
    {
        get;
        set
        {
            // The collected positions belong to the previous map.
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
                QueuePositions();
            lastPosition = position;
        }
        if (lastUpdatePosList.Count == 0)
            return;
        Vector3 nextPosition = lastUpdatePosList[0];
        lastUpdatePosList.RemoveAt(0);
        fogTextureData?.UpdatePosition(nextPosition.x, nextPosition.z, radius);
    }

    /// <summary>Starts to process the collected positions, or the current position if there are none.</summary>
    public void UpdateFogImmediate()
    {
        if (HotFix.Replaces(263, this))
            return;
        if (updatePosList.Count == 0)
            lastUpdatePosList.Add(transform.position);
        else
            QueuePositions();
    }

    void QueuePositions()
    {
        lastUpdatePosList.AddRange(updatePosList);
        updatePosList.Clear();
    }
}
