using Engine;

namespace Sample;

/// <summary>An engine object, which ends when it is destroyed and not when nobody holds it.</summary>
[ScriptApi]
public sealed class Lighthouse : Engine.Object
{
    public static List<Lighthouse> All { get; set; } = [];

    public event Action? Lit;

    public void Light() => Lit?.Invoke();
}
