namespace ScriptHost;

/// <summary>
/// Marks a method that is written for one argument, "A a". The build writes its other forms: without one, and with up to
/// <paramref name="most"/>.
/// </summary>
[AttributeUsage(AttributeTargets.Method)]
sealed class AritiesAttribute(int most) : Attribute
{
    public int Most { get; } = most;
}
