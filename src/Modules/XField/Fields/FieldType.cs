using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>What values a field takes, and how its container keeps them.</summary>
abstract class FieldType : IPyReferences
{
    /// <summary>For error texts.</summary>
    public abstract string Name { get; }

    /// <summary>Whether values are containers, which become part of the one that holds them.</summary>
    public abstract bool IsContainer { get; }

    /// <summary>The value of a field that was never set; null for None and for containers, which are made when first asked for.</summary>
    public virtual BorrowedRef Default => default;

    /// <summary>Whether a value is what the field has when nobody sets it.</summary>
    public virtual bool IsDefault(BorrowedRef value) => !Default.IsNull && Values.Equal(value, Default);

    public abstract bool Accepts(BorrowedRef value);

    public abstract void Visit(PyVisitor visitor);
}

/// <summary>Numbers, texts and truth values.</summary>
sealed class PlainType : FieldType
{
    readonly Func<BorrowedRef, bool> accepts;
    readonly PyObject? defaultValue;

    /// <param name="given">The default that the script gives, or null or None.</param>
    /// <param name="misfit">The error text for a default of another type.</param>
    /// <param name="otherwise">The default when none is given.</param>
    public PlainType(string name, Func<BorrowedRef, bool> accepts, BorrowedRef given, string misfit, double? otherwise = null)
    {
        (Name, this.accepts) = (name, accepts);
        if (given.OrNone != Known.None)
            defaultValue = accepts(given) ? new(given) : throw PyError.TypeError(misfit);
        else if (otherwise is { } number)
            defaultValue = PyObject.Take(ToPython.Value(number));
    }

    public override string Name { get; }

    public override bool IsContainer => false;

    public override BorrowedRef Default => defaultValue is null ? default : defaultValue.Ref;

    public override bool Accepts(BorrowedRef value) => accepts(value);

    public override void Visit(PyVisitor visitor) => visitor.Visit(defaultValue);
}
