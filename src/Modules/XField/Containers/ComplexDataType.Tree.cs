using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

partial class ComplexDataType
{
    /// <summary>Somebody has only looked at it, so that it had to be made.</summary>
    bool madeByReading;

    /// <summary>
    /// Whether nobody has given the container a place or put anything into it. Full forms leave it out, as they did before it was
    /// looked at.
    /// </summary>
    internal bool IsUnused => madeByReading && IsBlank;

    /// <summary>Whether there is nothing in it that somebody has put there.</summary>
    internal abstract bool IsBlank { get; }

    internal void MarkAsRead() => madeByReading = true;

    /// <summary>Somebody has given it values, which may look like none: a vector's can all be zero.</summary>
    private protected void MarkAsSet() => madeByReading = false;

    /// <summary>
    /// Makes another container a part of this one. It can only have one place, since its changes are sent and saved under one
    /// name.
    /// </summary>
    /// <param name="at">The name or key; null in a list.</param>
    internal void Adopt(ComplexDataType child, BorrowedRef at, int modes)
    {
        for (ComplexDataType? above = this; above is not null; above = above.Parent)
            if (above == child)
                throw PyError.ValueError("a container cannot be a part of itself");
        bool isMoving = child.Parent == this && at.IsNull;
        if (child.Parent is { } owner && !isMoving)
            throw PyError.ValueError(
                $"the {child.ClassName} is a part of a {owner.ClassName} already and has to be taken out first"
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

    /// <summary>Tells a value that it is no longer in a place; in a list it may still be in another.</summary>
    internal void Dismiss(BorrowedRef value)
    {
        if (Of(value) is { } child && child.Parent == this && --child.places == 0)
            child.Leave();
    }

    /// <summary>Ends the ties to the parent.</summary>
    internal virtual void Leave()
    {
        PyObject.Replace(ref parent, null);
        PyObject.Replace(ref key, null);
        ownModes = FieldModes.All;
    }

    /// <summary>A new Python list of the values.</summary>
    internal virtual NewRef ListValues() => PyError.Check(CPython.PyList_New(0));

    /// <summary>Visits the containers in this one, which may change meanwhile.</summary>
    internal void ForEachChild(Action<ComplexDataType> visit)
    {
        using NewRef values = ListValues();
        for (nint i = 0; i < CPython.PyList_Size(values.Borrow()); i++)
            if (Of(CPython.PyList_GetItem(values.Borrow(), i)) is { } child)
                visit(child);
    }

    /// <summary>Runs the hook of a container that has its first data, then those of the containers in it.</summary>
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
