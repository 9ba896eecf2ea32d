namespace Logging;

/// <summary>The base class for outputs of a logger. Each sink has its own level and pattern. Sinks are thread-safe.</summary>
public abstract class Sink
{
    volatile Level level = Level.Trace;

    public Level Level
    {
        get => level;
        set => level = value;
    }

    public bool ShouldLog(Level recordLevel) => recordLevel >= level;

    /// <summary>Gets the lock that protects the formatter and the output.</summary>
    protected Lock Gate { get; } = new();

    protected PatternFormatter Formatter { get; private set; } = new();

    public void SetPattern(string pattern, PatternTimeType timeType = PatternTimeType.Local)
    {
        var formatter = new PatternFormatter(pattern, timeType);
        lock (Gate)
            Formatter = formatter;
    }

    public abstract void Write(in LogRecord record);

    public virtual void Flush() { }
}
