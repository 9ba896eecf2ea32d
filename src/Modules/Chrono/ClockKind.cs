namespace Modules.Chrono;

/// <summary>What a time point counts from.</summary>
public enum ClockKind : byte
{
    /// <summary>The civil time of the system, or the game's own notion of it: UTC since 1970.</summary>
    System,

    /// <summary>The civil time of some place, which a time zone connects with the system's.</summary>
    Local,
    Steady,
    RelativeSteady,
    ManualSteady,
}
