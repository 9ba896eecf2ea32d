namespace Engine;

/// <summary>
/// Specifies the <see cref="ValueFormat{T}"/> that stores the values of a type. The format must be generic if derived types use
/// it, too.
/// </summary>
[AttributeUsage(AttributeTargets.Class | AttributeTargets.Struct)]
public sealed class StoredAsAttribute(Type format) : Attribute
{
    public Type Format => format;
}
