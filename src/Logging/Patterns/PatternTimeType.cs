namespace Logging;

/// <summary>Whether a pattern's date and time are local or universal.</summary>
public enum PatternTimeType
{
    Local,
    Utc,
}
