using Engine;
using Interpreter.Binding;
using Interpreter.CApi;
using Modules.VoskMath;

namespace Modules.XField;

/// <summary>
/// Connects a vector with the container that it belongs to. Scripts see only the vector, which calls its wrapper when a script
/// sets x, y or z.
/// </summary>
[PyType("xfield.VectorWrapper")]
public sealed partial class VectorWrapper : ComplexDataType
{
    VectorWrapper(BorrowedRef vector)
        : base(new PyObject(vector)) { }

    static ref PyVector3 Fields(BorrowedRef vector) => ref PyStructs.Fields<PyVector3>(vector, PyVector3.PyBinding.Class);

    /// <summary>Returns a reference to the components of a vector. Changing them does not call the wrapper.</summary>
    internal static ref Vector3 Components(BorrowedRef vector) => ref Fields(vector).Components;

    internal static void Watch(BorrowedRef vector)
    {
        using NewRef wrapper = ToPython.Value(new VectorWrapper(vector));
        Fields(vector).SetFieldChangeCallback(wrapper.Borrow());
    }

    /// <summary>
    /// Returns the wrapper of a vector. If a script has replaced the vector's callback, returns a new wrapper, which is not
    /// notified of changes.
    /// </summary>
    internal static new VectorWrapper Of(BorrowedRef vector)
    {
        BorrowedRef callback = Fields(vector).Callback;
        return !callback.IsNull && PyBinding.Class.Accepts(callback)
            ? PyBinding.Class.Read<VectorWrapper>(callback)
            : new(vector);
    }

    [Py("__call__")]
    void TellChange()
    {
        MarkAsSet();
        TellParent(FieldModes.BothKinds);
    }

    public override NewRef Serialize(long mask, bool toDb, bool ignoreDefault)
    {
        Vector3 vector = PyVector3.Read(Content.Ref);
        var form = PyValue.List();
        form.Add(vector.x);
        form.Add(vector.y);
        form.Add(vector.z);
        return form.Take();
    }

    internal override NewRef WriteSyncChanges(long mask) => Serialize(mask, toDb: false, ignoreDefault: false);

    internal override bool IsBlank => PyVector3.Read(Content.Ref).Equals(Vector3.zero);

    /// <summary>Marks the vector as set. There is no old value to release, because a load changes only the components.</summary>
    internal override void LetGo(BorrowedRef key, BorrowedRef old) => MarkAsSet();

    internal override void Restore(BorrowedRef key, BorrowedRef old) => Components(Content.Ref) = PyVector3.Read(old);

    internal override void Load(BorrowedRef data, Loading loading)
    {
        if (!Values.IsList(data) || CPython.PyList_Size(data) != 3)
            throw PyError.TypeError("unserialize vector3 data must be a list obj with length 3");
        float[] numbers = PyConvert<float[]>.Read(data);
        using NewRef before = PyConvert<Vector3>.Write(PyVector3.Read(Content.Ref));
        loading.Note(this, default, before.Borrow());
        Components(Content.Ref) = new(numbers[0], numbers[1], numbers[2]);
    }

    /// <summary>
    /// Removes the references to the parent and to the vector. The vector and its wrapper refer to each other, and a vector
    /// outside a container does not need the wrapper.
    /// </summary>
    internal override void Leave()
    {
        base.Leave();
        Content.Dispose();
    }

    internal override void ClearContent() { }
}
