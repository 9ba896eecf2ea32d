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
    readonly Vector3 m_FieldMin = fieldMin;
    readonly Vector3 m_FieldMax = fieldMax;
    readonly Vector3 m_StartPos = startPos;
    readonly float m_FieldDistance = Vector3.Distance(fieldMin, fieldMax);
    readonly Vector3 m_MapDir = mapDir.normalized;
    readonly Vector3 m_MapVerticalDir = mapVerticalDir.normalized;
    readonly float m_Speed = args[0];
    readonly float m_HorizontalFactor = args[1];
    readonly float m_VerticalFactor = args[2];
    readonly float m_ScaleFactor = args[3];
    readonly float m_LimitMove = args[4];
    readonly float m_LimitScale = args[5] * Vector3.Distance(fieldMin, fieldMax);
    readonly float m_SpeedUpPct = args[6];
    readonly float m_SpeedDownPct = args[7];
    Vector3 m_CenterPos;
    Vector3 m_ScaleDir;

    /// <summary>Gets or sets the models to keep in view. Destroyed models are ignored.</summary>
    public SceneObject?[] modelList { get; set; } = modelList;

    public override void Enter(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(119, this, virtualCamera))
            return;
        base.Enter(virtualCamera);
        m_CenterPos = (m_FieldMin + m_FieldMax) * 0.5f;
        m_CenterPos.y = m_FieldMin.y;
        m_ScaleDir = (m_CenterPos - m_StartPos).normalized;
        // The mode may have been used before.
        ResetData(virtualCamera);
        m_CameraTargetPos = m_StartPos;
    }

    public override void Update(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(120, this, virtualCamera))
            return;
        base.Update(virtualCamera);
        if (modelList is { Length: > 0 })
            Follow(virtualCamera, CalTargetPos());
    }

    /// <summary>Continues from the current position of the camera, because another mode may have moved it.</summary>
    public override void Resume(VirtualCamera virtualCamera)
    {
        base.Resume(virtualCamera);
        if (virtualCamera.position == m_StopPos)
            return;
        ResetData(virtualCamera);
        m_CameraTargetPos = virtualCamera.position;
    }

    public override void Stop(VirtualCamera virtualCamera)
    {
        base.Stop(virtualCamera);
        m_StopPos = virtualCamera.position;
    }

    /// <summary>Returns the angle between two vectors around an axis, in degrees.</summary>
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
            Vector3 half = default;
            if (model.GetComponent<BoxCollider>() is { } box)
                half = Vector3.Scale(box.center + box.size * 0.5f, model.transform.lossyScale);
            // A mirrored model has negative scale factors.
            half = Vector3.Max(half, -half);
            min = Vector3.Min(min, model.transform.position - half);
            max = Vector3.Max(max, model.transform.position + half);
        }
        if (max.x < min.x)
            return m_CameraTargetPos;
        Vector3 offset = (min + max) * 0.5f - m_CenterPos;
        offset.y = 0f;
        float angle = AngleSigned(offset, m_MapDir, Vector3.up) * Mathf.Deg2Rad;
        float away = offset.magnitude;
        Vector3 size = max - min;
        size.y = 0f;
        float pull = MathF.Max(MathF.Min(m_FieldDistance - size.magnitude, m_LimitScale), 0f);
        return m_StartPos
            + m_MapDir * (away * MathF.Cos(angle) * m_HorizontalFactor)
            + m_MapVerticalDir * (away * MathF.Sin(angle) * m_VerticalFactor)
            + m_ScaleDir * (pull * m_ScaleFactor);
    }
}
