using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

partial class ComplexDataType
{
    /// <summary>Whether the container was created only because a script has read its field.</summary>
    bool wasCreatedByReading;

    /// <summary>
    /// Gets whether the container was created by reading its field and is still empty. Serialized data does not contain such a
    /// container, as if it had not been created.
    /// </summary>
    internal bool IsUnused => wasCreatedByReading && IsBlank;

    /// <summary>Gets whether the container has no content that was set.</summary>
    internal abstract bool IsBlank { get; }

    internal void MarkAsRead() => wasCreatedByReading = true;

    /// <summary>
    /// Marks the container as set. Its content may still look empty, because all components of a vector can be 0.
    /// </summary>
    private protected void MarkAsSet() => wasCreatedByReading = false;

    /// <summary>
    /// Makes another container a child of this container. A container can have only one parent and key, because its changes are
    /// sent and saved under one name.
    /// </summary>
    /// <param name="itemKey">The name or key of the child, or null in a list.</param>
    internal void AddChild(ComplexDataType child, BorrowedRef itemKey, int modes)
    {
        for (ComplexDataType? ancestor = this; ancestor is not null; ancestor = ancestor.Parent)
            if (ancestor == child)
                throw PyError.ValueError("a container cannot be a part of itself");
        bool isMoving = child.Parent == this && itemKey.IsNull;
        if (child.Parent is { } owner && !isMoving)
            throw PyError.ValueError(
                $"the {child.ClassName} is already part of a {owner.ClassName} and must be removed from it first"
            );
        child.wasCreatedByReading = false;
        if (isMoving)
            child.positionCount++;
        else
        {
            child.positionCount = 1;
            PyObject.Replace(ref child.parent, new(this));
        }
        PyObject.Replace(ref child.key, itemKey.IsNull ? null : new(itemKey));
        child.definitionModes = modes;
    }

    /// <summary>
    /// Detaches a container that was removed from a position. In a list, a container that is still at another position remains
    /// attached. Plain values are ignored.
    /// </summary>
    internal void ReleaseChild(BorrowedRef value)
    {
        if (FromValue(value) is { } child && child.Parent == this && --child.positionCount == 0)
            child.DetachFromParent();
    }

    /// <summary>Removes the references to the parent.</summary>
    internal virtual void DetachFromParent()
    {
        PyObject.Replace(ref parent, null);
        PyObject.Replace(ref key, null);
        definitionModes = FieldModes.All;
    }

    /// <summary>Returns the values as a new Python list.</summary>
    internal virtual NewRef ListValues() => PyError.Check(CPython.PyList_New(0));

    /// <summary>Visits the direct children. The content may change in the meantime.</summary>
    internal void ForEachChild(Action<ComplexDataType> visit)
    {
        using NewRef values = ListValues();
        for (nint i = 0; i < CPython.PyList_Size(values.Borrow()); i++)
            if (FromValue(CPython.PyList_GetItem(values.Borrow(), i)) is { } child)
                visit(child);
    }

    /// <summary>Calls the script hook of a container that has received its first data, then the hooks of its children.</summary>
    internal void CallInitHooks()
    {
        using NewRef self = ToPython.Value(this);
        PythonValues.CallHook(self.Borrow(), "AfterInitFieldData"u8);
        ForEachChild(static child =>
        {
            if (!child.IsUnused)
                child.CallInitHooks();
        });
    }
}
