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

    static ref PyVector3 GetFields(BorrowedRef vector) =>
        ref PyStructs.GetReference<PyVector3>(vector, PyVector3.PyBinding.Class);

    /// <summary>Returns a reference to the components of a vector. Changing them does not call the wrapper.</summary>
    internal static ref Vector3 GetComponents(BorrowedRef vector) => ref GetFields(vector).Components;

    internal static void AttachWrapper(BorrowedRef vector)
    {
        using NewRef wrapper = ToPython.Value(new VectorWrapper(vector));
        GetFields(vector).SetFieldChangeCallback(wrapper.Borrow());
    }

    /// <summary>
    /// Returns the wrapper of a vector. If the vector has none, because it was never in a container or a script has replaced
    /// its callback, returns a new wrapper, which is not notified of changes.
    /// </summary>
    internal static new VectorWrapper FromValue(BorrowedRef vector)
    {
        BorrowedRef callback = GetFields(vector).Callback;
        return !callback.IsNull && PyBinding.Class.Accepts(callback)
            ? PyBinding.Class.Read<VectorWrapper>(callback)
            : new(vector);
    }

    [Py("__call__")]
    void TellChange()
    {
        MarkAsSet();
        NotifyParent(FieldModes.BothKinds);
    }

    public override NewRef Serialize(long mask, bool toDb, bool ignoreDefault)
    {
        Vector3 vector = PyVector3.Read(Content.Ref);
        var list = PyValue.List();
        list.Add(vector.x);
        list.Add(vector.y);
        list.Add(vector.z);
        return list.Detach();
    }

    internal override NewRef WriteSyncChanges(long mask) => Serialize(mask, toDb: false, ignoreDefault: false);

    internal override bool IsBlank => PyVector3.Read(Content.Ref).Equals(Vector3.zero);

    /// <summary>Marks the vector as set. There is no old value to release, because a load changes only the components.</summary>
    internal override void ReleaseReplacedValue(BorrowedRef key, BorrowedRef oldValue) => MarkAsSet();

    internal override void Restore(BorrowedRef key, BorrowedRef oldValue) =>
        GetComponents(Content.Ref) = PyVector3.Read(oldValue);

    internal override void Load(BorrowedRef data, DataLoad load)
    {
        if (!PythonValues.IsList(data) || CPython.PyList_Size(data) != 3)
            throw PyError.TypeError("unserialize vector3 data must be a list obj with length 3");
        float[] components = PyConvert<float[]>.Read(data);
        using NewRef oldValue = PyConvert<Vector3>.Write(PyVector3.Read(Content.Ref));
        load.StorePreviousValue(this, default, oldValue.Borrow());
        GetComponents(Content.Ref) = new(components[0], components[1], components[2]);
    }

    /// <summary>
    /// Removes the references to the parent and to the vector. The vector and its wrapper refer to each other, and a vector
    /// outside a container does not need the wrapper.
    /// </summary>
    internal override void DetachFromParent()
    {
        base.DetachFromParent();
        Content.Dispose();
    }

    internal override void ClearContent() { }
}
