using Interpreter.Binding;
using Modules.VoskMath;

[assembly: PyConverter(typeof(VectorConverter))]
[assembly: PyConverter(typeof(QuaternionConverter))]

namespace Modules.VoskMath;

/// <summary>
/// The module "vosk_math": the vector and rotation types of scripts. All positions and directions that scripts receive have these
/// types. C# code uses <see cref="Engine.Vector3"/> and <see cref="Engine.Quaternion"/>, which are converted automatically.
/// </summary>
[PyModule("vosk_math")]
public static partial class VoskMathModule;
