namespace Engine;

/// <summary>Gives every object that gets such a component a transform of this kind, unless it has one.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class NeedsTransformAttribute(Type kind) : Attribute
{
    public Type Kind => kind;
}
