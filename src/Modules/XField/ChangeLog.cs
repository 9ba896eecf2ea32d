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
sealed class ChangeLog : OwnedDict
{
    public void Add(BorrowedRef key, Change change)
    {
        BorrowedRef previous = Find(key);
        if (change == Change.Changed && !previous.IsNull && ReadChange(previous) == Change.Replaced)
            return; // The entire container will be sent anyway.
        using NewRef entry = ToPython.Value((int)change);
        Set(key, entry.Borrow());
    }

    /// <summary>Returns the change that an entry represents.</summary>
    public static Change ReadChange(BorrowedRef entry) => (Change)FromPython.Int32(entry);
}
