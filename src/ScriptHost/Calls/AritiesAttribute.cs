namespace ScriptHost;

/// <summary>
/// Generates overloads of a method with a different number of parameters. The method is written for one parameter, "A a". The
/// build adds the overloads without this parameter and with up to <paramref name="maxArity"/> parameters of this kind.
/// </summary>
[AttributeUsage(AttributeTargets.Method)]
sealed class AritiesAttribute(int maxArity) : Attribute
{
    public int MaxArity { get; } = maxArity;
}
