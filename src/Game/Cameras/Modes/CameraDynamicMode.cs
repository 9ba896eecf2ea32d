using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Keeps the models on a battlefield in view. The camera starts to move when the models have moved far enough, and changes
/// direction if they continue to move. It accelerates on the first part of its path and slows down on the last part.
/// </summary>
/// <param name="args">
/// Eight values: the speed; how strongly the camera follows the models horizontally, vertically and in distance; the minimum
/// change of the target position that starts a movement; the maximum approach as a fraction of the field's diagonal; the
/// fractions of the path for acceleration and for slowing down.
/// </param>
[ScriptApi]
public sealed partial class CameraDynamicMode(
    SceneObject?[] modelList,
    Vector3 startPos,
    Vector3 fieldMin,
    Vector3 fieldMax,
    Vector3 mapDir,
    Vector3 mapVerticalDir,
    float[] args
) : BaseCameraMode
{
    readonly Vector3 fieldMin = fieldMin;
    readonly Vector3 fieldMax = fieldMax;
    readonly Vector3 initialPosition = startPos;
    readonly float fieldDiagonal = Vector3.Distance(fieldMin, fieldMax);
    readonly Vector3 mapDirection = mapDir.normalized;
    readonly Vector3 mapVerticalDirection = mapVerticalDir.normalized;
    readonly float speed = args[0];
    readonly float horizontalFactor = args[1];
    readonly float verticalFactor = args[2];
    readonly float approachFactor = args[3];
    readonly float minTargetChange = args[4];
    readonly float maxApproach = args[5] * Vector3.Distance(fieldMin, fieldMax);
    readonly float accelerationFraction = args[6];
    readonly float decelerationFraction = args[7];
    Vector3 fieldCenter;
    Vector3 approachDirection;

    /// <summary>Gets or sets the models to keep in view. Destroyed models are ignored.</summary>
    public SceneObject?[] modelList { get; set; } = modelList;

    public override void Enter(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(119, this, virtualCamera))
            return;
        base.Enter(virtualCamera);
        fieldCenter = (fieldMin + fieldMax) * 0.5f;
        fieldCenter.y = fieldMin.y;
        approachDirection = (fieldCenter - initialPosition).normalized;
        // The mode may have been used before.
        ResetData(virtualCamera);
        targetPosition = initialPosition;
    }

    public override void Update(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(120, this, virtualCamera))
            return;
        base.Update(virtualCamera);
        if (modelList is { Length: > 0 })
            MoveTowards(virtualCamera, CalTargetPos());
    }

    /// <summary>Continues from the current position of the camera, because another mode may have moved it.</summary>
    public override void Resume(VirtualCamera virtualCamera)
    {
        base.Resume(virtualCamera);
        if (virtualCamera.position == stopPosition)
            return;
        ResetData(virtualCamera);
        targetPosition = virtualCamera.position;
    }

    public override void Stop(VirtualCamera virtualCamera)
    {
        base.Stop(virtualCamera);
        stopPosition = virtualCamera.position;
    }

    /// <summary>Returns the signed angle in degrees from the first vector to the second one around an axis.</summary>
    public static float AngleSigned(Vector3 v1, Vector3 v2, Vector3 n)
    {
        if (HotFix.Replaces(127, out float result, v1, v2, n))
            return result;
        return MathF.Atan2(Vector3.Dot(n, Vector3.Cross(v1, v2)), Vector3.Dot(v1, v2)) * Mathf.Rad2Deg;
    }

    /// <summary>Returns the camera position for the current positions of the models.</summary>
    Vector3 CalTargetPos()
    {
        if (HotFix.Replaces(121, out Vector3 result, this))
            return result;
        var (min, max) = (Vector3.one * float.MaxValue, Vector3.one * float.MinValue);
        foreach (SceneObject? model in modelList)
        {
            if (!model.Exists())
                continue;
            Vector3 extents = default;
            if (model.GetComponent<BoxCollider>() is { } box)
                extents = Vector3.Scale(box.center + box.size * 0.5f, model.transform.lossyScale);
            // A mirrored model has negative scale factors.
            extents = Vector3.Max(extents, -extents);
            min = Vector3.Min(min, model.transform.position - extents);
            max = Vector3.Max(max, model.transform.position + extents);
        }
        if (max.x < min.x)
            return targetPosition;
        Vector3 offset = (min + max) * 0.5f - fieldCenter;
        offset.y = 0f;
        float angle = AngleSigned(offset, mapDirection, Vector3.up) * Mathf.Deg2Rad;
        float distance = offset.magnitude;
        Vector3 size = max - min;
        size.y = 0f;
        float approach = MathF.Max(MathF.Min(fieldDiagonal - size.magnitude, maxApproach), 0f);
        return initialPosition
            + mapDirection * (distance * MathF.Cos(angle) * horizontalFactor)
            + mapVerticalDirection * (distance * MathF.Sin(angle) * verticalFactor)
            + approachDirection * (approach * approachFactor);
    }
}
