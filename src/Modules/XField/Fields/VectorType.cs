using Engine;
using Interpreter.CApi;
using Modules.VoskMath;

namespace Modules.XField;

/// <summary>
/// The type of fields that contain vectors. Scripts specify the class of the vectors. Each vector has a
/// <see cref="VectorWrapper"/>, which records its changes.
/// </summary>
sealed class VectorType(BorrowedRef cls, BorrowedRef classSelector)
    : ContainerType(
        nameof(Vector3Field),
        cls,
        classSelector,
        "vector3 field must set vector3 class",
        PyVector3.PyBinding.Class.Type
    )
{
    /// <summary>
    /// Returns whether a value is a vector. The class of the vector does not matter, because only its components are copied.
    /// </summary>
    public override bool Accepts(BorrowedRef value) => PyVector3.Is(value);

    public override bool IsDefault(BorrowedRef value) => PyVector3.Read(value).Equals(Vector3.zero);

    public override NewRef Create(BorrowedRef data)
    {
        NewRef vector = base.Create(data);
        VectorWrapper.AttachWrapper(vector.Borrow());
        return vector;
    }

    public override NewRef GetStoredObject(BorrowedRef value)
    {
        NewRef vector = Create(default);
        VectorWrapper.GetComponents(vector.Borrow()) = PyVector3.Read(value);
        return vector;
    }
}
