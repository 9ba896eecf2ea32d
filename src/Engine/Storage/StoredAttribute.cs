namespace Engine;

/// <summary>
/// Stores a field that would not be stored by itself: a private field, or a property that keeps its value in one. Public
/// fields are stored without it. On a class or struct it says that fields which hold one store its fields in turn.
/// </summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property | AttributeTargets.Class | AttributeTargets.Struct)]
public sealed class StoredAttribute(string? name = null) : Attribute
{
    /// <summary>The name in files, where it is not the field's own.</summary>
    public string? Name => name;
}

/// <summary>Keeps a public field out of files and copies: it has its default after loading.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class NotStoredAttribute : Attribute;
