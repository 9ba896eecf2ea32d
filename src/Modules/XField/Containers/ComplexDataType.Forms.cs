using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

// Conversion to and from plain data: dicts, lists, numbers and texts that can be sent or stored.
partial class ComplexDataType
{
    [Py(Doc = "All fields that have one of these modes, as plain data.")]
    public abstract NewRef Serialize(long mask, bool toDb, bool ignoreDefault);

    /// <summary>
    /// Loads complete data or a set of changes. Loaded values do not count as changes that must be flushed. The callbacks are
    /// called after everything is loaded, but not for the first data of a container. If the data is invalid, nothing changes.
    /// </summary>
    [Py(Doc = "Loads what Serialize or _SerializeSyncChangeFields has made.")]
    public void UnSerialize(BorrowedRef data, bool isInit, bool fromDb)
    {
        using var loading = new Loading(isInit, fromDb);
        try
        {
            Load(data, loading);
        }
        catch
        {
            loading.TakeBack();
            throw;
        }
        loading.Finish();
        if (isInit)
            TellInitialised();
        else
            for (ComplexDataType part = this; part.Parent is { } above; part = above)
                above.Events?.Fire(DynamicDictEvent.AnyChange, part.KeyOrNone);
    }

    internal abstract void Load(BorrowedRef data, Loading loading);

    /// <summary>Releases a value that a load has replaced.</summary>
    internal abstract void LetGo(BorrowedRef key, BorrowedRef old);

    /// <summary>Restores a value that a load has replaced.</summary>
    internal abstract void Restore(BorrowedRef key, BorrowedRef old);

    internal abstract void ClearContent();

    /// <summary>Creates a container from its first data.</summary>
    internal static NewRef Make(ContainerType type, BorrowedRef data, bool fromDb)
    {
        using NewRef made = type.New(data);
        Of(made.Borrow())!.Load(data, Loading.OfNew(fromDb));
        return made.Borrow().Own();
    }

    /// <summary>Returns the path of the container in the data of the root, such as "bag.5.count".</summary>
    internal string FullPath() => Parent is { } above ? Join(above.FullPath(), above.NameOf(this)) : "";

    /// <summary>Returns the name of a child in this container.</summary>
    internal virtual string NameOf(ComplexDataType child) => child.key!.ToString();

    internal static string Join(string path, string name) => path.Length == 0 ? name : $"{path}.{name}";
}
