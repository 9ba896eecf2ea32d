using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>Returns names for error messages, truncated to a readable length.</summary>
static class Names
{
    const int Longest = 200;

    public static string OfType(BorrowedRef type) => Cut(TypeNames.Short(type));

    /// <summary>Returns the name of a value's type.</summary>
    public static string TypeOf(BorrowedRef value) => OfType(InPlace.Type(value));

    /// <summary>Returns the text of a key or name.</summary>
    public static string Of(BorrowedRef key) => Cut(Values.Text(key));

    static string Cut(string text) => text.Length > Longest ? text[..Longest] : text;
}
