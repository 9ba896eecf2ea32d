using Interpreter.Binding;
using Interpreter.CApi;
using Modules.Dido;

[assembly: PyConverter(typeof(SliceConverter))]

namespace Modules.Dido;

/// <summary>Scripts give slices as bytes, or as text that is turned into UTF-8, and get them as bytes.</summary>
sealed class SliceConverter : PyConverter<Slice>
{
    public override bool Fits(BorrowedRef value, bool exact) =>
        Kinds.Is(value, TypeFlags.BytesSubclass) || Kinds.Is(value, TypeFlags.StringSubclass);

    public override Slice Read(BorrowedRef value) =>
        InPlace.TryAscii(value, out var ascii) ? Slice.Copy(ascii)
        : Kinds.Is(value, TypeFlags.StringSubclass) ? FromPython.String(value)
        : FromPython.Bytes(value);

    public override NewRef Write(Slice value) => ToPython.Value(value.Span);
}
