namespace Logging;

/// <summary>Specifies whether a pattern formats local time or UTC.</summary>
public enum PatternTimeType
{
    Local,
    Utc,
}
