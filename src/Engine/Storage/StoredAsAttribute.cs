namespace Engine;

/// <summary>
/// Names the <see cref="ValueFormat{T}"/> that stores the values of a type, and of those that derive from it: for them it is
/// generic.
/// </summary>
[AttributeUsage(AttributeTargets.Class | AttributeTargets.Struct)]
public sealed class StoredAsAttribute(Type format) : Attribute
{
    public Type Format => format;
}
