using System.Buffers;
using System.Text;
using Interpreter.Binding;
using Interpreter.CApi;
using Modules.Dido.Http;

[assembly: PyConverter(typeof(FieldsConverter))]

namespace Modules.Dido.Http;

/// <summary>The fields of a header, in the order in which they were added. The case of names is ignored.</summary>
public sealed class Fields
{
    /// <summary>The characters that a field name may contain.</summary>
    public const string Token = "!#$%&'*+-.^_`|~0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";

    static readonly SearchValues<char> token = SearchValues.Create(Token);
    static readonly SearchValues<byte> lineBreaks = SearchValues.Create("\r\n\0"u8);
    static readonly SearchValues<char> lineBreakCharacters = SearchValues.Create("\r\n\0");

    readonly List<(Field Known, string Name, Slice Value)> all = new(8);

    public int Count => all.Count;

    public Slice Get(Field field) => Find(field, "") is >= 0 and var index ? all[index].Value : default;

    public Slice Get(string name)
    {
        Field known = FieldTable.Find(name);
        return Find(known, name) is >= 0 and var index ? all[index].Value : default;
    }

    public bool Has(Field field) => Find(field, "") >= 0;

    public bool Has(ReadOnlySpan<byte> name) => Find(FieldTable.Find(name), Encoding.Latin1.GetString(name)) >= 0;

    public void Set(Field field, Slice value)
    {
        if (field == Field.Unknown)
            throw new ArgumentException("A field needs a name.");
        Check(value.Span);
        Put(field, FieldTable.Name(field), value, replace: true);
    }

    public void Set(string name, Slice value)
    {
        if (name == "")
            throw new ArgumentException("A field needs a name.");
        Check(name);
        if (name.AsSpan().ContainsAnyExcept(token))
            throw new ArgumentException(
                "An HTTP field name may contain only letters, digits and a few special characters such as '-'."
            );
        Check(value.Span);
        Put(FieldTable.Find(name), name, value, replace: true);
    }

    /// <summary>Sets a field whose name is valid, but not registered.</summary>
    internal void Replace(string name, Slice value) => Put(Field.Unknown, name, value, replace: true);

    public void Remove(Field field)
    {
        if (Find(field, "") is >= 0 and var index)
            all.RemoveAt(index);
    }

    /// <summary>
    /// Returns whether the value of a field is a comma-separated list that contains a word. The case is ignored.
    /// </summary>
    public bool Lists(Field field, ReadOnlySpan<byte> word)
    {
        var value = Get(field).Span;
        foreach (Range part in value.Split((byte)','))
            if (Ascii.EqualsIgnoreCase(value[part].Trim(" \t"u8), word))
                return true;
        return false;
    }

    public void CopyTo(Fields other)
    {
        foreach (var (known, name, value) in all)
            other.Put(known, name, value, replace: true);
    }

    /// <summary>
    /// Adds a field that a peer sent. If the header already contains the field, the values are combined to a list.
    /// </summary>
    public void Add(ReadOnlySpan<byte> name, Slice value)
    {
        Field known = FieldTable.Find(name);
        Put(known, known != Field.Unknown ? FieldTable.Name(known) : Encoding.Latin1.GetString(name), value, replace: false);
    }

    /// <summary>Writes the registered fields, then the fields that the sender adds, then the unregistered fields.</summary>
    /// <param name="added">Fields of the sender. They are written only if the header does not contain them.</param>
    /// <param name="skipped">A registered field that is not written.</param>
    public void Write(IBufferWriter<byte> to, Fields? added = null, Field skipped = Field.Unknown)
    {
        foreach (var (known, _, value) in all)
            if (known != Field.Unknown && known != skipped)
                Write(to, FieldTable.Bytes(known), value);
        if (added is not null)
            foreach (var (known, name, value) in added.all)
                if (Find(known, name) < 0)
                    Write(to, Encoding.Latin1.GetBytes(name), value);
        foreach (var (known, name, value) in all)
            if (known == Field.Unknown)
                Write(to, Encoding.Latin1.GetBytes(name), value);
    }

    /// <summary>Throws an exception if a text contains line breaks. They could add header fields or even messages.</summary>
    public static void Check(string text)
    {
        if (text.AsSpan().ContainsAny(lineBreakCharacters))
            throw HasLineBreaks();
    }

    static void Check(ReadOnlySpan<byte> text)
    {
        if (text.ContainsAny(lineBreaks))
            throw HasLineBreaks();
    }

    static ArgumentException HasLineBreaks() => new("An HTTP header must not contain line breaks or NUL.");

    static void Write(IBufferWriter<byte> to, ReadOnlySpan<byte> name, Slice value)
    {
        to.Write(name);
        to.Write(": "u8);
        to.Write(value.Span);
        to.Write("\r\n"u8);
    }

    void Put(Field known, string name, Slice value, bool replace)
    {
        int index = Find(known, name);
        if (index < 0)
            all.Add((known, name, value));
        else
            all[index] = (known, all[index].Name, replace ? value : Join(all[index].Value, value, known));
    }

    static Slice Join(Slice first, Slice second, Field field)
    {
        var separator = field == Field.Cookie ? "; "u8 : ", "u8;
        var joined = Slice.Allocate(first.Size + separator.Length + second.Size, out Span<byte> target);
        first.Span.CopyTo(target);
        separator.CopyTo(target[first.Size..]);
        second.Span.CopyTo(target[(first.Size + separator.Length)..]);
        return joined;
    }

    int Find(Field known, string name)
    {
        for (int i = 0; i < all.Count; i++)
            if (all[i].Known == known && (known != Field.Unknown || all[i].Name.Equals(name, StringComparison.OrdinalIgnoreCase)))
                return i;
        return -1;
    }
}

/// <summary>Converts dicts of additional fields. The keys are names or members of Field.</summary>
sealed class FieldsConverter : PyConverter<Fields>
{
    public override bool Fits(BorrowedRef value, bool exact) => Kinds.Is(value, TypeFlags.DictSubclass);

    public override Fields Read(BorrowedRef value)
    {
        if (!Fits(value, exact: true))
            throw new PyMisfit(value, "dict");
        var fields = new Fields();
        foreach (var (key, item) in new PyEntries(value))
        {
            Slice content = PyConvert<Slice>.Fits(item, exact: true)
                ? PyConvert<Slice>.Read(item)
                : throw new PyMisfit(item, "bytes");
            if (PyConvert<Field>.Fits(key, exact: true))
                fields.Set(PyConvert<Field>.Read(key), content);
            else
                fields.Set(FromPython.String(key), content);
        }
        return fields;
    }

    public override NewRef Write(Fields value) => throw new NotSupportedException();
}
