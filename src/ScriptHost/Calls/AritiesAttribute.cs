namespace ScriptHost;

/// <summary>
/// Generates overloads of a method with zero to <paramref name="maxArity"/> parameters of generic types. The source contains
/// only the method with one such parameter, "A a".
/// </summary>
[AttributeUsage(AttributeTargets.Method)]
sealed class AritiesAttribute(int maxArity) : Attribute
{
    public int MaxArity { get; } = maxArity;
}
