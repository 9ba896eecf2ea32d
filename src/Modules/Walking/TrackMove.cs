using Engine;

namespace Modules.Walking;

/// <summary>What happens at the end of a track. Scripts give the numbers.</summary>
enum TrackStop
{
    Once = 0,
    BackAndForth = 1,
    Loop = 2,
}

/// <summary>A unit's way along a track, which may begin with a walk to some place at any of its points.</summary>
sealed class TrackMove
{
    const int NoStart = -1;

    long startIndex = NoStart;
    Vector3 startPosition;
    bool startReverse;
    Vector3[] points = [];

    /// <summary>Empty when the unit has no track.</summary>
    public string Name { get; private set; } = "";
    public int CurrentIndex { get; private set; }
    public long StopType { get; private set; }
    public bool IsReverse { get; private set; }

    /// <summary>Stays true after the end of the track, until the next one begins.</summary>
    public bool IsFinished { get; private set; }

    public bool IsApproachingStart => startIndex >= 0;

    /// <summary>Where the unit has to go next; null when there is no such point.</summary>
    public Vector3? Aim =>
        IsApproachingStart ? startPosition
        : CurrentIndex < points.Length ? points[CurrentIndex]
        : null;

    /// <param name="startIndex">The point to begin with, after a walk to the start position; negative to begin with the first at once.</param>
    public void Order(string name, long stopType, Vector3 startPosition, long startIndex, bool reverse)
    {
        (Name, StopType) = (name, stopType);
        (this.startPosition, this.startIndex, startReverse) = (startPosition, Math.Max(startIndex, NoStart), reverse);
    }

    public void Start(Vector3[] points)
    {
        this.points = points;
        IsFinished = false;
        IsReverse = startIndex >= 0 && startReverse;
        CurrentIndex = (int)Math.Clamp(startIndex, 0, points.Length);
    }

    public void Reset()
    {
        (Name, StopType, CurrentIndex) = ("", 0, 0);
        (startPosition, startIndex, startReverse) = (default, NoStart, false);
        points = [];
    }

    /// <summary>Goes on to the next aim.</summary>
    public void Pass()
    {
        int last = points.Length - 1;
        if (IsApproachingStart)
            startIndex = NoStart;
        else if (StopType == (long)TrackStop.Loop)
            CurrentIndex = CurrentIndex == last ? 0 : CurrentIndex + 1;
        else if (StopType == (long)TrackStop.Once && CurrentIndex == last)
            IsFinished = true;
        else if (StopType == (long)TrackStop.Once)
            CurrentIndex++;
        else if (StopType == (long)TrackStop.BackAndForth)
        {
            IsReverse = CurrentIndex == last || (CurrentIndex > 0 && IsReverse);
            CurrentIndex = Math.Clamp(CurrentIndex + (IsReverse ? -1 : 1), 0, last);
        }
    }
}
