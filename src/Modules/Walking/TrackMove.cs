using Engine;

namespace Modules.Walking;

/// <summary>Specifies what happens at the end of a track. Scripts pass the numbers.</summary>
enum TrackStopType
{
    Once = 0,
    BackAndForth = 1,
    Loop = 2,
}

/// <summary>
/// The movement of a unit along a track. It can start with a walk to a given position and then continue at any point of the
/// track.
/// </summary>
sealed class TrackMove
{
    const int NoStartIndex = -1;

    long startIndex = NoStartIndex;
    Vector3 startPosition;
    bool startsInReverse;
    Vector3[] points = [];

    /// <summary>Gets the name of the track, or an empty text if the unit has none.</summary>
    public string Name { get; private set; } = "";
    public int CurrentIndex { get; private set; }
    public long StopType { get; private set; }
    public bool IsReverse { get; private set; }

    /// <summary>
    /// Gets whether the unit has reached the end of the track. The value stays true until the next track starts.
    /// </summary>
    public bool IsFinished { get; private set; }

    public bool IsApproachingStart => startIndex >= 0;

    /// <summary>Gets the position to which the unit must move next, or null if there is none.</summary>
    public Vector3? Target =>
        IsApproachingStart ? startPosition
        : CurrentIndex < points.Length ? points[CurrentIndex]
        : null;

    /// <param name="startIndex">
    /// The index of the point at which the unit continues after it has walked to the start position. If the index is negative,
    /// the unit moves directly to the first point.
    /// </param>
    public void Prepare(string name, long stopType, Vector3 startPosition, long startIndex, bool reverse)
    {
        (Name, StopType) = (name, stopType);
        (this.startPosition, this.startIndex, startsInReverse) = (startPosition, Math.Max(startIndex, NoStartIndex), reverse);
    }

    public void Start(Vector3[] points)
    {
        this.points = points;
        IsFinished = false;
        IsReverse = startIndex >= 0 && startsInReverse;
        CurrentIndex = (int)Math.Clamp(startIndex, 0, points.Length);
    }

    public void Reset()
    {
        (Name, StopType, CurrentIndex) = ("", 0, 0);
        (startPosition, startIndex, startsInReverse) = (default, NoStartIndex, false);
        points = [];
    }

    /// <summary>Continues with the next target position.</summary>
    public void Advance()
    {
        int lastIndex = points.Length - 1;
        if (IsApproachingStart)
            startIndex = NoStartIndex;
        else if (StopType == (long)TrackStopType.Loop)
            CurrentIndex = CurrentIndex == lastIndex ? 0 : CurrentIndex + 1;
        else if (StopType == (long)TrackStopType.Once && CurrentIndex == lastIndex)
            IsFinished = true;
        else if (StopType == (long)TrackStopType.Once)
            CurrentIndex++;
        else if (StopType == (long)TrackStopType.BackAndForth)
        {
            IsReverse = CurrentIndex == lastIndex || (CurrentIndex > 0 && IsReverse);
            CurrentIndex = Math.Clamp(CurrentIndex + (IsReverse ? -1 : 1), 0, lastIndex);
        }
    }
}
