namespace Engine;

/// <summary>
/// Specifies the type of transform that a component requires. When the component is added to an object with another type of
/// transform, that transform is replaced.
/// </summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class NeedsTransformAttribute(Type type) : Attribute
{
    public Type Type => type;
}
