namespace Modules.Chrono;

/// <summary>Which whole count stands for one that is not whole.</summary>
public enum Rounding
{
    /// <summary>None: a count that is not whole is an error.</summary>
    Exact,

    /// <summary>The next one below, also for negative counts.</summary>
    Floor,
    Ceil,

    /// <summary>The nearest; the even one of two that are equally near.</summary>
    Round,
}
