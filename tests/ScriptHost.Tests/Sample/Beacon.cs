using Engine;

namespace Sample;

/// <summary>The base class for signals.</summary>
public abstract class Signal
{
    /// <summary>Starts the signal.</summary>
    public abstract void Start();

    /// <summary>Stops the signal after a number of <paramref name="seconds"/>.</summary>
    public void Stop(float seconds) { }
}

/// <summary>
/// A signal for a <see cref="Ship"/>, see <see cref="Start()"/>. The color is
/// <c>white</c> or <see langword="null"/>.
/// </summary>
[ScriptApi]
public sealed class Beacon : Signal
{
    /// <summary>Creates a dark beacon.</summary>
    public Beacon() { }

    public int silent;

    /// <summary>Gets the number of beacons.</summary>
    public static int Count => 0;

    /// <inheritdoc cref="Count"/>
    public int count => Count;

    /// <summary>Raised when the beacon starts.</summary>
    public event Action? Started;

    public override void Start() => Started?.Invoke();

    /// <summary>Starts the signal with a color.</summary>
    public void Start(List<string?[]> colors, out int? number) => number = colors.Count;

    /// <summary>Sets the number. Scripts cannot call internal methods.</summary>
    internal void Start(int number) => silent = number;
}

/// <summary>The color of a beacon.</summary>
[ScriptApi]
public enum BeaconColor
{
    White,

    /// <summary>Means danger.</summary>
    Red,
}

public static class BeaconExtensions
{
    /// <summary>Turns the beacon.</summary>
    public static void Turn(this Beacon beacon) => beacon.silent++;
}
