using System.Buffers;
using System.Text;
using Interpreter.Binding;
using Interpreter.CApi;
using Modules.Dido.Http;

[assembly: PyConverter(typeof(FieldsConverter))]

namespace Modules.Dido.Http;

/// <summary>The fields of an HTTP header, in the order in which they were added. The case of names is ignored.</summary>
public sealed class Fields
{
    /// <summary>The characters that a field name may contain.</summary>
    public const string Token = "!#$%&'*+-.^_`|~0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";

    static readonly SearchValues<char> nameCharacterSet = SearchValues.Create(Token);
    static readonly SearchValues<byte> lineBreaks = SearchValues.Create("\r\n\0"u8);
    static readonly SearchValues<char> lineBreakCharacters = SearchValues.Create("\r\n\0");

    readonly List<(Field Field, string Name, Slice Value)> entries = new(8);

    public int Count => entries.Count;

    public Slice Get(Field field) => FindIndex(field, "") is >= 0 and var index ? entries[index].Value : default;

    public Slice Get(string name)
    {
        Field field = FieldTable.Find(name);
        return FindIndex(field, name) is >= 0 and var index ? entries[index].Value : default;
    }

    public bool Has(Field field) => FindIndex(field, "") >= 0;

    public bool Has(ReadOnlySpan<byte> name) => FindIndex(FieldTable.Find(name), Encoding.Latin1.GetString(name)) >= 0;

    public void Set(Field field, Slice value)
    {
        if (field == Field.Unknown)
            throw new ArgumentException("A field needs a name.");
        Check(value.Span);
        SetEntry(field, FieldTable.GetName(field), value, replace: true);
    }

    public void Set(string name, Slice value)
    {
        if (name == "")
            throw new ArgumentException("A field needs a name.");
        Check(name);
        if (name.AsSpan().ContainsAnyExcept(nameCharacterSet))
            throw new ArgumentException(
                "An HTTP field name may contain only letters, digits and a few special characters such as '-'."
            );
        Check(value.Span);
        SetEntry(FieldTable.Find(name), name, value, replace: true);
    }

    /// <summary>Sets a field whose name is valid, but not registered.</summary>
    internal void SetUnregistered(string name, Slice value) => SetEntry(Field.Unknown, name, value, replace: true);

    public void Remove(Field field)
    {
        if (FindIndex(field, "") is >= 0 and var index)
            entries.RemoveAt(index);
    }

    /// <summary>
    /// Returns whether the value of a field is a comma-separated list that contains a word. The case is ignored.
    /// </summary>
    public bool ListContains(Field field, ReadOnlySpan<byte> token)
    {
        var value = Get(field).Span;
        foreach (Range range in value.Split((byte)','))
            if (Ascii.EqualsIgnoreCase(value[range].Trim(" \t"u8), token))
                return true;
        return false;
    }

    public void CopyTo(Fields other)
    {
        foreach (var (field, name, value) in entries)
            other.SetEntry(field, name, value, replace: true);
    }

    /// <summary>
    /// Adds a field that a peer sent. If the header already contains the field, the values are combined to a list.
    /// </summary>
    public void Add(ReadOnlySpan<byte> name, Slice value)
    {
        Field field = FieldTable.Find(name);
        SetEntry(
            field,
            field != Field.Unknown ? FieldTable.GetName(field) : Encoding.Latin1.GetString(name),
            value,
            replace: false
        );
    }

    /// <summary>Writes the registered fields, then the fields that the sender adds, then the unregistered fields.</summary>
    /// <param name="defaultFields">Fields of the sender. They are written only if the header does not contain them.</param>
    /// <param name="excludedField">A registered field that is not written.</param>
    public void Write(IBufferWriter<byte> output, Fields? defaultFields = null, Field excludedField = Field.Unknown)
    {
        foreach (var (field, _, value) in entries)
            if (field != Field.Unknown && field != excludedField)
                Write(output, FieldTable.GetEncodedName(field), value);
        if (defaultFields is not null)
            foreach (var (field, name, value) in defaultFields.entries)
                if (FindIndex(field, name) < 0)
                    Write(output, Encoding.Latin1.GetBytes(name), value);
        foreach (var (field, name, value) in entries)
            if (field == Field.Unknown)
                Write(output, Encoding.Latin1.GetBytes(name), value);
    }

    /// <summary>
    /// Throws an exception if a text contains line breaks or NUL. Line breaks could add header fields or even messages.
    /// </summary>
    public static void Check(string text)
    {
        if (text.AsSpan().ContainsAny(lineBreakCharacters))
            throw CreateLineBreakError();
    }

    static void Check(ReadOnlySpan<byte> text)
    {
        if (text.ContainsAny(lineBreaks))
            throw CreateLineBreakError();
    }

    static ArgumentException CreateLineBreakError() => new("An HTTP header must not contain line breaks or NUL.");

    static void Write(IBufferWriter<byte> output, ReadOnlySpan<byte> name, Slice value)
    {
        output.Write(name);
        output.Write(": "u8);
        output.Write(value.Span);
        output.Write("\r\n"u8);
    }

    void SetEntry(Field field, string name, Slice value, bool replace)
    {
        int index = FindIndex(field, name);
        if (index < 0)
            entries.Add((field, name, value));
        else
            entries[index] = (field, entries[index].Name, replace ? value : Combine(entries[index].Value, value, field));
    }

    static Slice Combine(Slice first, Slice second, Field field)
    {
        var separator = field == Field.Cookie ? "; "u8 : ", "u8;
        var result = Slice.Allocate(first.Size + separator.Length + second.Size, out Span<byte> target);
        first.Span.CopyTo(target);
        separator.CopyTo(target[first.Size..]);
        second.Span.CopyTo(target[(first.Size + separator.Length)..]);
        return result;
    }

    int FindIndex(Field field, string name)
    {
        for (int i = 0; i < entries.Count; i++)
            if (
                entries[i].Field == field
                && (field != Field.Unknown || entries[i].Name.Equals(name, StringComparison.OrdinalIgnoreCase))
            )
                return i;
        return -1;
    }
}

/// <summary>Converts Python dicts to header fields. The keys are field names or members of <see cref="Field"/>.</summary>
sealed class FieldsConverter : PyConverter<Fields>
{
    public override bool Matches(BorrowedRef value, bool exact) => TypeChecks.Is(value, TypeFlags.DictSubclass);

    public override Fields Read(BorrowedRef value)
    {
        if (!Matches(value, exact: true))
            throw new PyTypeMismatchException(value, "dict");
        var fields = new Fields();
        foreach (var (key, item) in new PyEntries(value))
        {
            Slice content = PyConvert<Slice>.Matches(item, exact: true)
                ? PyConvert<Slice>.Read(item)
                : throw new PyTypeMismatchException(item, "bytes");
            if (PyConvert<Field>.Matches(key, exact: true))
                fields.Set(PyConvert<Field>.Read(key), content);
            else
                fields.Set(FromPython.String(key), content);
        }
        return fields;
    }

    public override NewRef Write(Fields value) => throw new NotSupportedException();
}
