using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>The types of changes to a value since the last flush.</summary>
enum Change
{
    /// <summary>A plain value was changed, or the content of a container.</summary>
    Changed,

    /// <summary>The container was replaced with another one.</summary>
    Replaced,
    Deleted,
}

/// <summary>The changes of a container by key, either those for other clients or those for the database.</summary>
sealed class ChangeLog : Table
{
    public void Add(BorrowedRef key, Change change)
    {
        BorrowedRef before = Find(key);
        if (change == Change.Changed && !before.IsNull && Read(before) == Change.Replaced)
            return; // The entire container will be sent anyway.
        using NewRef mark = ToPython.Value((int)change);
        Set(key, mark.Borrow());
    }

    /// <summary>Returns the change that an entry represents.</summary>
    public static Change Read(BorrowedRef mark) => (Change)FromPython.Int32(mark);
}
