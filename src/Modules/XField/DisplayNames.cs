using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>Returns names for error messages, truncated to a readable length.</summary>
static class DisplayNames
{
    const int MaxLength = 200;

    public static string OfType(BorrowedRef type) => Truncate(TypeNames.OfType(type));

    /// <summary>Returns the name of a value's type.</summary>
    public static string OfValueType(BorrowedRef value) => OfType(ObjectMemory.Type(value));

    /// <summary>Returns the text of a key or name.</summary>
    public static string OfKey(BorrowedRef key) => Truncate(PythonValues.GetText(key));

    static string Truncate(string text) => text.Length > MaxLength ? text[..MaxLength] : text;
}
