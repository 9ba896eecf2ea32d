using Engine;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.VoskMath;

/// <summary>
/// Converts vectors between the engine's type and the scripts' type. This works even before a script has imported the module
/// "vosk_math".
/// </summary>
sealed class VectorConverter : PyConverter<Vector3>
{
    public override bool Matches(BorrowedRef value, bool exact) => PyVector3.Is(value);

    public override Vector3 Read(BorrowedRef value) => PyVector3.Read(value);

    public override NewRef Write(Vector3 value) => PyVector3.Make(value);
}

/// <summary>Converts rotations between the engine's type and the scripts' type.</summary>
sealed class QuaternionConverter : PyConverter<Quaternion>
{
    public override bool Matches(BorrowedRef value, bool exact) => PyQuaternion.Is(value);

    public override Quaternion Read(BorrowedRef value) => PyQuaternion.Read(value);

    public override NewRef Write(Quaternion value) => PyQuaternion.Make(value);
}
