namespace Modules.Chrono;

/// <summary>Specifies how fractions of a unit are rounded.</summary>
public enum Rounding
{
    /// <summary>No rounding: a fraction causes an exception.</summary>
    Exact,

    /// <summary>Rounds down, also for negative numbers.</summary>
    Floor,
    Ceil,

    /// <summary>Rounds to the nearest whole number, or to the even one if two are equally near.</summary>
    Round,
}
