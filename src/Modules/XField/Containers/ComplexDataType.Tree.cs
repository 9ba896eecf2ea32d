using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

partial class ComplexDataType
{
    /// <summary>Whether the container was created only because a script has read its field.</summary>
    bool madeByReading;

    /// <summary>
    /// Gets whether the container was created by reading its field and is still empty. Serialized data does not contain such a
    /// container, as if it had not been created.
    /// </summary>
    internal bool IsUnused => madeByReading && IsBlank;

    /// <summary>Gets whether the container has no content that was set.</summary>
    internal abstract bool IsBlank { get; }

    internal void MarkAsRead() => madeByReading = true;

    /// <summary>
    /// Marks the container as set. Its content may still look empty, because all components of a vector can be 0.
    /// </summary>
    private protected void MarkAsSet() => madeByReading = false;

    /// <summary>
    /// Makes another container a child of this one. A container can have only one parent and key, because its changes are sent
    /// and saved under one name.
    /// </summary>
    /// <param name="at">The name or key of the child, or null in a list.</param>
    internal void Adopt(ComplexDataType child, BorrowedRef at, int modes)
    {
        for (ComplexDataType? above = this; above is not null; above = above.Parent)
            if (above == child)
                throw PyError.ValueError("a container cannot be a part of itself");
        bool isMoving = child.Parent == this && at.IsNull;
        if (child.Parent is { } owner && !isMoving)
            throw PyError.ValueError(
                $"the {child.ClassName} is already part of a {owner.ClassName} and must be removed from it first"
            );
        child.madeByReading = false;
        if (isMoving)
            child.places++;
        else
        {
            child.places = 1;
            PyObject.Replace(ref child.parent, new(this));
        }
        PyObject.Replace(ref child.key, at.IsNull ? null : new(at));
        child.ownModes = modes;
    }

    /// <summary>
    /// Notifies a value that it was removed from a position. In a list, the value may still be at another position.
    /// </summary>
    internal void Dismiss(BorrowedRef value)
    {
        if (Of(value) is { } child && child.Parent == this && --child.places == 0)
            child.Leave();
    }

    /// <summary>Removes the references to the parent.</summary>
    internal virtual void Leave()
    {
        PyObject.Replace(ref parent, null);
        PyObject.Replace(ref key, null);
        ownModes = FieldModes.All;
    }

    /// <summary>Returns the values as a new Python list.</summary>
    internal virtual NewRef ListValues() => PyError.Check(CPython.PyList_New(0));

    /// <summary>Visits the direct children. The content may change in the meantime.</summary>
    internal void ForEachChild(Action<ComplexDataType> visit)
    {
        using NewRef values = ListValues();
        for (nint i = 0; i < CPython.PyList_Size(values.Borrow()); i++)
            if (Of(CPython.PyList_GetItem(values.Borrow(), i)) is { } child)
                visit(child);
    }

    /// <summary>Calls the script hook of a container that has received its first data, then the hooks of its children.</summary>
    internal void TellInitialised()
    {
        using NewRef self = ToPython.Value(this);
        Values.CallHook(self.Borrow(), "AfterInitFieldData"u8);
        ForEachChild(static child =>
        {
            if (!child.IsUnused)
                child.TellInitialised();
        });
    }
}
