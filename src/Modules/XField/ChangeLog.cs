using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>What has happened under a key since the last flush.</summary>
enum Change
{
    /// <summary>A plain value is another one, or something inside a container has changed.</summary>
    Changed,

    /// <summary>There is another container.</summary>
    Replaced,
    Deleted,
}

/// <summary>The changes of one kind that a container remembers, by key.</summary>
sealed class ChangeLog : Table
{
    public void Add(BorrowedRef key, Change change)
    {
        BorrowedRef before = Find(key);
        if (change == Change.Changed && !before.IsNull && Read(before) == Change.Replaced)
            return; // the whole container goes out anyway
        using NewRef mark = ToPython.Value((int)change);
        Set(key, mark.Borrow());
    }

    /// <summary>The change that an entry stands for.</summary>
    public static Change Read(BorrowedRef mark) => (Change)FromPython.Int32(mark);
}
