using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>A value cannot be taken as the date or time type that is wanted.</summary>
[PyType("chrono.CastFailed")]
public sealed partial class CastFailed(string message) : Exception(message);
