using System.Buffers;
using System.Buffers.Text;
using System.Text;
using Interpreter.Binding;

namespace Modules.Dido.Http;

/// <summary>The base class for the headers of requests and responses. It contains the version and the fields.</summary>
[PyType("dido.http._Header")]
public abstract partial class Header
{
    internal Fields Fields { get; } = new();

    /// <summary>Gets or sets the major and minor version number.</summary>
    [Py]
    public (int Major, int Minor) Version
    {
        get;
        set =>
            field = value is { Major: >= 0 and <= 9, Minor: >= 0 and <= 9 }
                ? value
                : throw new ArgumentException("Both numbers of an HTTP version must be from 0 to 9.");
    } = (1, 1);

    [Py(Doc = "Sets the value of a field.")]
    public void SetField(Field field, Slice value) => Fields.Set(field, value);

    [Py]
    public void SetField(string field, Slice value) => Fields.Set(field, value);

    /// <summary>Returns the value of a field, or an empty value if the header does not contain the field.</summary>
    [Py(Doc = "Returns the value of a field, or an empty value if the field does not exist.")]
    public Slice GetField(Field field) => Fields.Get(field);

    [Py]
    public Slice GetField(string field) => Fields.Get(field);

    /// <summary>
    /// Returns the header in the format in which it is sent, but without the fields that are added when it is sent, such as
    /// Content-Length, and without the empty line at its end.
    /// </summary>
    [Py(Doc = "Returns the header as it is sent.")]
    public Slice Dumps()
    {
        var text = new ArrayBufferWriter<byte>();
        WriteStartLine(text);
        Fields.Write(text);
        return Slice.Copy(text.WrittenSpan);
    }

    /// <summary>Gets whether a message with this header can have a body, even an empty one.</summary>
    internal virtual bool AllowsBody => true;

    /// <summary>Writes the header of a message with a body of this size, including the empty line at its end.</summary>
    internal void Write(IBufferWriter<byte> output, long bodySize, Fields? defaultFields = null)
    {
        WriteStartLine(output);
        bool writesLength = !Fields.Has(Field.TransferEncoding);
        Fields.Write(output, defaultFields, excludedField: writesLength ? Field.ContentLength : Field.Unknown);
        if (writesLength && AllowsBody)
        {
            output.Write("Content-Length: "u8);
            WriteNumber(output, bodySize);
            output.Write("\r\n"u8);
        }
        output.Write("\r\n"u8);
    }

    private protected abstract void WriteStartLine(IBufferWriter<byte> output);

    private protected void WriteVersion(IBufferWriter<byte> output) =>
        output.Write([.. "HTTP/"u8, (byte)('0' + Version.Major), (byte)'.', (byte)('0' + Version.Minor)]);

    private protected static void WriteNumber(IBufferWriter<byte> output, long number)
    {
        Utf8Formatter.TryFormat(number, output.GetSpan(20), out int length);
        output.Advance(length);
    }

    private protected static void WriteText(IBufferWriter<byte> output, string text) => Encoding.UTF8.GetBytes(text, output);

    private protected static string Validate(string text)
    {
        Fields.Check(text);
        return text;
    }
}
