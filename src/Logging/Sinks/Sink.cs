namespace Logging;

/// <summary>Where formatted records end. Each sink has a level and a pattern of its own, and serves any thread.</summary>
public abstract class Sink
{
    volatile Level level = Level.Trace;

    public Level Level
    {
        get => level;
        set => level = value;
    }

    public bool ShouldLog(Level at) => at >= level;

    /// <summary>Held while the formatter and what the sink writes to are in use.</summary>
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
