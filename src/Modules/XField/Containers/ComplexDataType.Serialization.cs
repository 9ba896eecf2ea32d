using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

// Conversion to and from plain data: dicts, lists, numbers and texts that can be sent or stored.
partial class ComplexDataType
{
    [Py(Doc = "Returns all fields that have one of these modes as plain data.")]
    public abstract NewRef Serialize(long mask, bool toDb, bool ignoreDefault);

    /// <summary>
    /// Loads complete data or a set of changes. Loaded values do not count as changes that must be flushed. The callbacks are
    /// called after everything is loaded, but not for the first data of a container. If the data is invalid, nothing changes.
    /// </summary>
    [Py(Doc = "Loads data that Serialize or _SerializeSyncChangeFields has returned.")]
    public void UnSerialize(BorrowedRef data, bool isInit, bool fromDb)
    {
        using var load = new DataLoad(isInit, fromDb);
        try
        {
            Load(data, load);
        }
        catch
        {
            load.RollBack();
            throw;
        }
        load.Complete();
        if (isInit)
            CallInitHooks();
        else
            for (ComplexDataType child = this; child.Parent is { } ancestor; child = ancestor)
                ancestor.Events?.Fire(DynamicDictEvent.AnyChange, child.KeyOrNone);
    }

    internal abstract void Load(BorrowedRef data, DataLoad load);

    /// <summary>Detaches a replaced value from this container, when the value no longer has to be restored.</summary>
    internal abstract void ReleaseReplacedValue(BorrowedRef key, BorrowedRef oldValue);

    /// <summary>Restores the previous value after a load has failed.</summary>
    internal abstract void Restore(BorrowedRef key, BorrowedRef oldValue);

    internal abstract void ClearContent();

    /// <summary>Creates a container from its first data.</summary>
    internal static NewRef Create(ContainerType type, BorrowedRef data, bool fromDb)
    {
        using NewRef container = type.Create(data);
        FromValue(container.Borrow())!.Load(data, DataLoad.ForNewContainer(fromDb));
        return container.Borrow().Own();
    }

    /// <summary>Returns the path of the container in the data of the root, such as "bag.5.count".</summary>
    internal string GetFullPath() => Parent is { } ancestor ? JoinPath(ancestor.GetFullPath(), ancestor.GetChildName(this)) : "";

    /// <summary>Returns the name of a child in this container.</summary>
    internal virtual string GetChildName(ComplexDataType child) => child.key!.ToString();

    internal static string JoinPath(string path, string name) => path.Length == 0 ? name : $"{path}.{name}";
}
