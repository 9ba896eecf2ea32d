using Microsoft.CodeAnalysis;

namespace Bindings.Model;

/// <summary>
/// A property or field of an instance. If <see cref="IsConstant"/> is set, it is a value of the type or module itself.
/// </summary>
sealed class ScriptProperty
{
    public ScriptProperty(string name, ISymbol member, Conversion conversion, bool canWrite, bool isConstant) =>
        (Name, Member, Conversion, CanWrite, IsConstant) = (name, member, conversion, canWrite, isConstant);

    public string Name { get; }

    public ISymbol Member { get; }

    public Conversion Conversion { get; }

    public bool CanWrite { get; }

    public bool IsConstant { get; }

    /// <summary>Gets whether the member stores a handle, so that the setter must dispose the previous value.</summary>
    public bool StoresHandle =>
        Member switch
        {
            IFieldSymbol variable => HandleFields.IsHandle(variable.Type),
            IPropertySymbol property => HandleFields.IsHandle(property.Type)
                && property
                    .ContainingType.GetMembers()
                    .OfType<IFieldSymbol>()
                    .Any(variable => SymbolEqualityComparer.Default.Equals(variable.AssociatedSymbol, property)),
            _ => false,
        };

    public string? Doc { get; set; }

    public string? MismatchMessage { get; set; }
}
