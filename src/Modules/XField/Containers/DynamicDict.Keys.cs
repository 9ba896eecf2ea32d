using System.Globalization;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

// Keys are plain ints or texts. Keys of derived types, such as the members of an IntEnum, are converted.
partial class DynamicDict
{
    /// <summary>The type that a field requires for the keys, or null if the dict does not belong to such a field.</summary>
    BorrowedRef requiredType;

    /// <summary>The type of the first key.</summary>
    BorrowedRef usedType;

    /// <summary>Gets the type of the keys, int or str, or null if it is not determined yet.</summary>
    BorrowedRef KeyType =>
        !requiredType.IsNull ? requiredType
        : Items.Count > 0 ? usedType
        : default;

    /// <summary>Sets the type of the keys. Throws an exception if the dict already contains keys of the other type.</summary>
    internal void RequireKeys(BorrowedRef type)
    {
        if (Items.Count > 0 && KeyType != type)
            throw WrongKey(type, KeyType);
        requiredType = type;
    }

    /// <summary>Converts the key that a script has passed.</summary>
    NewRef KeyOf(BorrowedRef given)
    {
        BorrowedRef type =
            Kinds.Is(given, TypeFlags.IntSubclass) ? Known.Int
            : Kinds.Is(given, TypeFlags.StringSubclass) ? Known.Text
            : default;
        BorrowedRef known = KeyType;
        if (type.IsNull || (!known.IsNull && type != known))
            throw WrongKey(known, InPlace.Type(given));
        if (InPlace.Type(given) == type)
            return given.Own();
        return type == Known.Int ? ToPython.Value(FromPython.Int64(given)) : ToPython.Value(FromPython.String(given));
    }

    /// <summary>Converts a key in loaded data. The database stores all keys as text.</summary>
    NewRef LoadKey(BorrowedRef given, bool fromDb)
    {
        if (!fromDb || KeyType != Known.Int || !Kinds.Is(given, TypeFlags.StringSubclass))
            return KeyOf(given);
        string text = FromPython.String(given);
        return long.TryParse(text, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out long key)
                ? ToPython.Value(key)
            // Servers use IDs that need all 64 bits.
            : ulong.TryParse(text, NumberStyles.None, CultureInfo.InvariantCulture, out ulong large) ? ToPython.Value(large)
            : throw WrongKey(KeyType, InPlace.Type(given));
    }

    /// <summary>
    /// Checks a new key and stores its type. Rejects keys that have a special meaning in a set of changes or in the path of a
    /// database update.
    /// </summary>
    void Admit(BorrowedRef key)
    {
        if (InPlace.Type(key) == Known.Text)
        {
            string text = FromPython.String(key);
            if (text.StartsWith('$') || text.AsSpan().ContainsAny('.', '\0'))
                throw PyError.ValueError(
                    $"the key '{Names.Of(key)}' of a dynamic dict must not begin with '$' or contain '.' or NUL"
                );
        }
        usedType = InPlace.Type(key);
    }

    static PyError WrongKey(BorrowedRef required, BorrowedRef given) =>
        PyError.TypeError(
            "accessing dynamic dict with incorrect key type, "
                + $"require({(required.IsNull ? "int|str" : Names.OfType(required))}), give({Names.OfType(given)})"
        );
}
