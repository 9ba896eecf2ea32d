using Interpreter.Binding;
using Interpreter.CApi;
using Modules.Dido;

[assembly: PyConverter(typeof(SliceConverter))]

namespace Modules.Dido;

/// <summary>Converts slices. Scripts pass bytes, or text that is encoded as UTF-8, and receive bytes.</summary>
sealed class SliceConverter : PyConverter<Slice>
{
    public override bool Matches(BorrowedRef value, bool exact) =>
        TypeChecks.Is(value, TypeFlags.BytesSubclass) || TypeChecks.Is(value, TypeFlags.StringSubclass);

    public override Slice Read(BorrowedRef value) =>
        ObjectMemory.TryReadAscii(value, out var ascii) ? Slice.Copy(ascii)
        : TypeChecks.Is(value, TypeFlags.StringSubclass) ? FromPython.String(value)
        : FromPython.Bytes(value);

    public override NewRef Write(Slice value) => ToPython.Value(value.Span);
}
