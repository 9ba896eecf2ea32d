using Interpreter.Binding;
using Modules.VoskMath;

[assembly: PyConverter(typeof(VectorConverter))]
[assembly: PyConverter(typeof(QuaternionConverter))]

namespace Modules.VoskMath;

/// <summary>
/// The module "vosk_math": the vectors and rotations of the scripts, which every position and direction that reaches them is
/// made of. C# code only names <see cref="Engine.Vector3"/> or <see cref="Engine.Quaternion"/> where it takes or returns one.
/// </summary>
[PyModule("vosk_math")]
public static partial class VoskMathModule;
