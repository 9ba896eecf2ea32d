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

    /// <summary>The index of the first point that is drawn.</summary>
    int curPointsIndex;
    int curPointsCount;
    Vector3[] curPoints = [];

    /// <summary>Gets the fraction of the line that is extended, from 0 to 1.</summary>
    float ExtendedFraction => isFadeIn && curTime < fadeInTime ? curTime / fadeInTime : 1f;

    /// <summary>Gets the fraction of the line that has retracted, from 0 to 1.</summary>
    float RetractedFraction =>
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
            Vector3 offset = originEndPosition - originStartPosition;
            (originLength, originDirection) = (offset.magnitude, offset.normalized);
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
        float extendedFraction = ExtendedFraction,
            retractedFraction = RetractedFraction;
        if (originPoints.Length > 0)
            UpdateCurve(extendedFraction, retractedFraction);
        else
            UpdateStraightLine(extendedFraction, retractedFraction);
        isFadeIn &= extendedFraction < 1f;
        return retractedFraction == 1f ? EndFadeOut() : null;
    }

    void UpdateStraightLine(float extendedFraction, float retractedFraction)
    {
        Vector3 offset = endPosition - startPosition;
        curPoints[0] = retractedFraction is > 0f and < 1f
            ? lastStartPosition = startPosition + offset * retractedFraction
            : startPosition;
        curPoints[1] = extendedFraction < 1f ? lastEndPosition = startPosition + offset * extendedFraction : endPosition;
        curPointsCount = retractedFraction == 1f ? 0 : 2;
    }

    void UpdateCurve(float extendedFraction, float retractedFraction)
    {
        Vector3 offset = endPosition - startPosition;
        float scale = offset.magnitude / originLength;
        // Use look rotations, which keep the up direction. The shortest rotation between the two directions would tilt the curve.
        var inversePathRotation = Quaternion.Inverse(Quaternion.LookRotation(originDirection));
        var lineRotation = Quaternion.LookRotation(offset);
        for (int i = 0; i < curPoints.Length; i++)
        {
            Vector3 point = inversePathRotation * (originPoints[i] - originStartPosition);
            curPoints[i] = startPosition + lineRotation * new Vector3(point.x * scale, point.y, point.z * scale);
        }
        int count = curPoints.Length;
        (curPointsIndex, curPointsCount) = (0, count);
        if (extendedFraction < 1f)
        {
            int lastIndex = Math.Max((int)(extendedFraction * (count - 1)), 1);
            curPointsCount = lastIndex + 1;
            lastEndPosition = curPoints[lastIndex];
        }
        else if (retractedFraction == 1f)
            curPointsCount = 0;
        else if (isFadeOut)
        {
            curPointsIndex = Math.Max((int)(retractedFraction * (count - 2)), 0);
            curPointsCount = count - curPointsIndex;
            lastStartPosition = curPoints[curPointsIndex];
            Debug.Log($"fadeout: {retractedFraction}, {curPointsCount}");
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
