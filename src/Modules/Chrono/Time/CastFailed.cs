using Interpreter.Binding;
using Interpreter.CApi;
using Modules.Chrono;

[assembly: PyConverter(typeof(NoTimeConverter))]

namespace Modules.Chrono;

/// <summary>A value cannot be taken as the date or time type that is wanted.</summary>
[PyType("chrono.CastFailed")]
public sealed partial class CastFailed(string message) : InvalidCastException(message);

/// <summary>What is none of the values that the overloads before this one take.</summary>
public readonly record struct NoTime;

sealed class NoTimeConverter : PyConverter<NoTime>
{
    public override bool Fits(BorrowedRef value, bool exact) => !exact;

    public override NoTime Read(BorrowedRef value) => throw new CastFailed($"{TypeNames.Of(value)} is no date or time.");

    public override NewRef Write(NoTime value) => throw new NotSupportedException();
}
