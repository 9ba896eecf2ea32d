namespace Logging;

/// <summary>
/// A log level that is passed as a type argument, so that an interpolated message can check the level before it evaluates its
/// values.
/// </summary>
public interface ILogLevel
{
    static abstract Level Level { get; }
}

public readonly struct AtTrace : ILogLevel
{
    public static Level Level => Level.Trace;
}

public readonly struct AtDebug : ILogLevel
{
    public static Level Level => Level.Debug;
}

public readonly struct AtInfo : ILogLevel
{
    public static Level Level => Level.Info;
}

public readonly struct AtWarn : ILogLevel
{
    public static Level Level => Level.Warn;
}

public readonly struct AtErr : ILogLevel
{
    public static Level Level => Level.Err;
}

public readonly struct AtCritical : ILogLevel
{
    public static Level Level => Level.Critical;
}
