using Engine;

namespace Sample;

/// <summary>An engine object, which exists until it is destroyed, even without references.</summary>
[ScriptApi]
public sealed class Lighthouse : Engine.Object
{
    public static List<Lighthouse> All { get; set; } = [];

    public event Action? Lit;

    public void Light() => Lit?.Invoke();
}
