using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

// Plain data: dicts, lists, numbers and texts that can be sent or stored.
partial class ComplexDataType
{
    [Py(Doc = "All fields that have one of these modes, as plain data.")]
    public abstract NewRef Serialize(long mask, bool toDb, bool ignoreDefault);

    /// <summary>
    /// Takes over a full form or a set of changes. Loaded values are nothing that would have to be flushed; unless they are the
    /// first, the callbacks hear of them when all are in place. Data that does not fit changes nothing.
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

    /// <summary>Lets go of what a load has replaced.</summary>
    internal abstract void LetGo(BorrowedRef key, BorrowedRef old);

    /// <summary>Puts back what a load has replaced.</summary>
    internal abstract void Restore(BorrowedRef key, BorrowedRef old);

    internal abstract void ClearContent();

    /// <summary>A new container with its first data.</summary>
    internal static NewRef Make(ContainerType type, BorrowedRef data, bool fromDb)
    {
        using NewRef made = type.New(data);
        Of(made.Borrow())!.Load(data, Loading.OfNew(fromDb));
        return made.Borrow().Own();
    }

    /// <summary>Where the container is in the root's data: "bag.5.count".</summary>
    internal string FullPath() => Parent is { } above ? Join(above.FullPath(), above.NameOf(this)) : "";

    /// <summary>The name of a container in this one.</summary>
    internal virtual string NameOf(ComplexDataType child) => child.key!.ToString();

    internal static string Join(string path, string name) => path.Length == 0 ? name : $"{path}.{name}";
}
