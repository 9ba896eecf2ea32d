using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

partial class ComplexDataType
{
    /// <summary>Makes another container a part of this one.</summary>
    /// <param name="at">The name or key; null in a list.</param>
    internal void Adopt(ComplexDataType child, BorrowedRef at, int modes)
    {
        for (ComplexDataType? above = this; above is not null; above = above.Parent)
            if (above == child)
                throw PyError.ValueError("a container cannot be a part of itself");
        if (child.Parent == this)
            child.places++;
        else
        {
            child.places = 1;
            PyObject.Replace(ref child.parent, new(this));
        }
        PyObject.Replace(ref child.key, at.IsNull ? null : new(at));
        child.ownModes = modes;
    }

    /// <summary>Tells a value that it is no longer in a place; it may still be in another.</summary>
    internal void Dismiss(BorrowedRef value, BorrowedRef at)
    {
        if (Of(value) is not { } child || child.Parent != this)
            return;
        if (--child.places == 0)
            child.Leave();
        else if (child.key is not null && Values.Equal(child.key.Ref, at))
            PyObject.Replace(ref child.key, FindKey(child));
    }

    /// <summary>Ends the ties to the parent.</summary>
    internal virtual void Leave()
    {
        PyObject.Replace(ref parent, null);
        PyObject.Replace(ref key, null);
        ownModes = FieldModes.All;
    }

    /// <summary>Another key of a value that was in several places.</summary>
    internal virtual PyObject? FindKey(ComplexDataType child) => null;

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
        ForEachChild(static child => child.TellInitialised());
    }
}
