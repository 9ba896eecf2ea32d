using Engine;

namespace VoskEngine;

// Calculation of the line's points.
public sealed partial class LineEffectComp
{
    bool isInitPath;
    Vector3[] originPoints = [];
    Vector3 originStartPosition;
    Vector3 originEndPosition;
    Vector3 originDirection;
    float originLength;

    /// <summary>The range of points that is drawn.</summary>
    int curPointsIndex;
    int curPointsCount;
    Vector3[] curPoints = [];

    /// <summary>Gets the fraction of the line that is extended, from 0 to 1.</summary>
    float Grown => isFadeIn && curTime < fadeInTime ? curTime / fadeInTime : 1f;

    /// <summary>Gets the fraction of the line that has retracted, from 0 to 1.</summary>
    float Shrunk =>
        !isFadeOut ? 0f
        : curTime < endfadeOutTime ? (curTime - startfadeOutTime) / (endfadeOutTime - startfadeOutTime)
        : 1f;

    void InitPath()
    {
        if (isInitPath)
            return;
        isInitPath = true;
        originPoints = pathContainer.Exists() ? pathContainer.GetCurve() : [];
        if (originPoints.Length > 1)
        {
            (originStartPosition, originEndPosition) = (originPoints[0], originPoints[^1]);
            Vector3 way = originEndPosition - originStartPosition;
            (originLength, originDirection) = (way.magnitude, way.normalized);
        }
        // A closed path has no direction that could be aligned with the line, so a straight line is used.
        if (originPoints.Length < 2 || originDirection.Equals(Vector3.zero))
            originPoints = [];
        curPointsIndex = 0;
        curPointsCount = originPoints.Length > 0 ? 0 : 2;
        curPoints = new Vector3[Math.Max(originPoints.Length, 2)];
    }

    /// <summary>Updates the points. Returns the callback for the end of the fade-out if the line has disappeared.</summary>
    Action? UpdatePoints()
    {
        float grown = Grown,
            shrunk = Shrunk;
        if (originPoints.Length > 0)
            BendPath(grown, shrunk);
        else
            Straighten(grown, shrunk);
        isFadeIn &= grown < 1f;
        return shrunk == 1f ? EndFadeOut() : null;
    }

    void Straighten(float grown, float shrunk)
    {
        Vector3 way = endPosition - startPosition;
        curPoints[0] = shrunk is > 0f and < 1f ? lastStartPosition = startPosition + way * shrunk : startPosition;
        curPoints[1] = grown < 1f ? lastEndPosition = startPosition + way * grown : endPosition;
        curPointsCount = shrunk == 1f ? 0 : 2;
    }

    void BendPath(float grown, float shrunk)
    {
        Vector3 way = endPosition - startPosition;
        float scale = way.magnitude / originLength;
        // Use look rotations, which keep the up direction. The shortest rotation between the two directions would tilt the curve.
        var toPath = Quaternion.Inverse(Quaternion.LookRotation(originDirection));
        var turn = Quaternion.LookRotation(way);
        for (int i = 0; i < curPoints.Length; i++)
        {
            Vector3 point = toPath * (originPoints[i] - originStartPosition);
            curPoints[i] = startPosition + turn * new Vector3(point.x * scale, point.y, point.z * scale);
        }
        int count = curPoints.Length;
        (curPointsIndex, curPointsCount) = (0, count);
        if (grown < 1f)
        {
            int tip = Math.Max((int)(grown * (count - 1)), 1);
            curPointsCount = tip + 1;
            lastEndPosition = curPoints[tip];
        }
        else if (shrunk == 1f)
            curPointsCount = 0;
        else if (isFadeOut)
        {
            curPointsIndex = Math.Max((int)(shrunk * (count - 2)), 0);
            curPointsCount = count - curPointsIndex;
            lastStartPosition = curPoints[curPointsIndex];
            Debug.Log($"fadeout: {shrunk}, {curPointsCount}");
        }
    }

    void Draw()
    {
        if (lineRender is null || !lineRender.Exists())
            return;
        lineRender.positionCount = curPointsCount;
        lineRender.SetPositions(curPoints[curPointsIndex..(curPointsIndex + curPointsCount)]);
    }
}
