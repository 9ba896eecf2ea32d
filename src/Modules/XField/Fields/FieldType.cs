using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>The type of a field. It determines which values the field accepts and how they are stored.</summary>
abstract class FieldType : IPyReferences
{
    /// <summary>Gets the name for error messages.</summary>
    public abstract string Name { get; }

    /// <summary>Gets whether the values are containers, which become children of the container that stores them.</summary>
    public abstract bool IsContainer { get; }

    /// <summary>
    /// Gets the value of a field that was never set. Null means None, or a container that is created when it is first read.
    /// </summary>
    public virtual BorrowedRef Default => default;

    /// <summary>Returns whether a value equals the default value of the field.</summary>
    public virtual bool IsDefault(BorrowedRef value) => !Default.IsNull && PythonValues.AreEqual(value, Default);

    public abstract bool Accepts(BorrowedRef value);

    public abstract void Visit(PyVisitor visitor);
}

/// <summary>The type of fields that contain numbers, texts or Booleans.</summary>
sealed class PlainType : FieldType
{
    readonly Func<BorrowedRef, bool> isAccepted;
    readonly PyObject? defaultValue;

    /// <param name="scriptDefault">The default value that the script has specified, or null or None.</param>
    /// <param name="errorMessage">The error message for a default value of another type.</param>
    /// <param name="fallback">The default value if the script has specified none.</param>
    public PlainType(
        string name,
        Func<BorrowedRef, bool> isAccepted,
        BorrowedRef scriptDefault,
        string errorMessage,
        double? fallback = null
    )
    {
        (Name, this.isAccepted) = (name, isAccepted);
        if (scriptDefault.OrNone != Builtins.None)
            defaultValue = isAccepted(scriptDefault) ? new(scriptDefault) : throw PyError.TypeError(errorMessage);
        else if (fallback is { } number)
            defaultValue = PyObject.FromOwned(ToPython.Value(number));
    }

    public override string Name { get; }

    public override bool IsContainer => false;

    public override BorrowedRef Default => defaultValue is null ? default : defaultValue.Ref;

    public override bool Accepts(BorrowedRef value) => isAccepted(value);

    public override void Visit(PyVisitor visitor) => visitor.Visit(defaultValue);
}
