using Interpreter.Binding;
using Interpreter.CApi;

namespace Interpreter.Tests.Sample;

/// <summary>
/// A record whose subclasses declare fields, as in <c>class Hero(Record): name = Slot('none')</c>. Tests a metaclass, a
/// descriptor and the mapping protocol.
/// </summary>
[PyType("sample.Record", Metaclass = typeof(RecordMeta), CreatedByNew = true)]
public sealed partial class Record
{
    readonly Dictionary<string, PyObject> values = [];

    [Py("__getitem__")]
    public PyObject Get(string name) => values[name];

    [Py("__setitem__")]
    public void Set(string name, PyObject value)
    {
        Remove(name);
        values.Add(name, value);
    }

    [Py("__delitem__")]
    public void Remove(string name)
    {
        if (values.Remove(name, out PyObject? old))
            old.Dispose();
    }

    [Py("__iter__")]
    public IEnumerator<string> Names() => values.Keys.GetEnumerator();

    [Py("__bool__")]
    public bool IsFilled => values.Count > 0;
}

[PyType("sample.RecordMeta")]
public static partial class RecordMeta
{
    static readonly List<string> classNames = [];

    [Py("__init__")]
    public static void Prepare(BorrowedRef type, string name, BorrowedRef parents, BorrowedRef names) => classNames.Add(name);

    [Py("made")]
    public static List<string> Made(BorrowedRef type) => classNames;
}

/// <summary>
/// A field of a record. Access through an instance returns the value; access through the class returns the slot.
/// </summary>
[PyType("sample.Slot")]
public sealed partial class Slot
{
    readonly string name;

    [Py]
    public Slot(string name) => this.name = name;

    [Py("__get__")]
    public NewRef Get(Record? instance, BorrowedRef owner) =>
        instance is null ? ToPython.Value(this) : ToPython.Value(instance.Get(name));

    [Py("__set__")]
    public void Set(Record instance, PyObject value) => instance.Set(name, value);
}
