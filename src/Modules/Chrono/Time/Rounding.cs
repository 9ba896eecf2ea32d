namespace Modules.Chrono;

/// <summary>Specifies how a count that is not whole is rounded.</summary>
public enum Rounding
{
    /// <summary>No rounding: a count that is not whole causes an exception.</summary>
    Exact,

    /// <summary>Rounds down, also for negative counts.</summary>
    Floor,
    Ceil,

    /// <summary>Rounds to the nearest whole count, or to the even one if two are equally near.</summary>
    Round,
}
