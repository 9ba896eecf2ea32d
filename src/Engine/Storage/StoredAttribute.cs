namespace Engine;

/// <summary>
/// Stores a field that is not stored by default, such as a private field or the field of an auto-implemented property. Public
/// fields do not need the attribute. On a class or struct, the attribute allows fields of that type to be stored.
/// </summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property | AttributeTargets.Class | AttributeTargets.Struct)]
public sealed class StoredAttribute(string? name = null) : Attribute
{
    /// <summary>Gets the name in files, or null to use the name of the field.</summary>
    public string? Name => name;
}

/// <summary>Excludes a public field from files and copies. After loading, the field has its default value.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class NotStoredAttribute : Attribute;
