using System.Globalization;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

// Keys are plain ints or texts. Keys of derived types, such as the members of an IntEnum, are converted.
partial class DynamicDict
{
    /// <summary>The type that a field requires for the keys, or null if the dict does not belong to such a field.</summary>
    BorrowedRef requiredType;

    /// <summary>The type of the existing keys. It is meaningless while the dict is empty.</summary>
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
            throw CreateKeyTypeError(type, KeyType);
        requiredType = type;
    }

    /// <summary>
    /// Converts a key that a script has passed to a plain int or str. Throws an exception if the key has another type or does not
    /// match the other keys.
    /// </summary>
    NewRef ConvertKey(BorrowedRef value)
    {
        BorrowedRef type =
            TypeChecks.Is(value, TypeFlags.IntSubclass) ? Builtins.Int
            : TypeChecks.Is(value, TypeFlags.StringSubclass) ? Builtins.Text
            : default;
        BorrowedRef expectedType = KeyType;
        if (type.IsNull || (!expectedType.IsNull && type != expectedType))
            throw CreateKeyTypeError(expectedType, ObjectMemory.Type(value));
        if (ObjectMemory.Type(value) == type)
            return value.Own();
        return type == Builtins.Int ? ToPython.Value(FromPython.Int64(value)) : ToPython.Value(FromPython.String(value));
    }

    /// <summary>Converts a key in loaded data. The database stores all keys as text.</summary>
    NewRef LoadKey(BorrowedRef value, bool fromDb)
    {
        if (!fromDb || KeyType != Builtins.Int || !TypeChecks.Is(value, TypeFlags.StringSubclass))
            return ConvertKey(value);
        string text = FromPython.String(value);
        return long.TryParse(text, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out long key)
                ? ToPython.Value(key)
            // Servers use IDs that need all 64 bits.
            : ulong.TryParse(text, NumberStyles.None, CultureInfo.InvariantCulture, out ulong unsignedKey)
                ? ToPython.Value(unsignedKey)
            : throw CreateKeyTypeError(KeyType, ObjectMemory.Type(value));
    }

    /// <summary>
    /// Checks a new key and stores its type. Rejects keys that have a special meaning in a set of changes or in the path of a
    /// database update.
    /// </summary>
    void RegisterNewKey(BorrowedRef key)
    {
        if (ObjectMemory.Type(key) == Builtins.Text)
        {
            string text = FromPython.String(key);
            if (text.StartsWith('$') || text.AsSpan().ContainsAny('.', '\0'))
                throw PyError.ValueError(
                    $"the key '{DisplayNames.OfKey(key)}' of a dynamic dict must not begin with '$' or contain '.' or NUL"
                );
        }
        usedType = ObjectMemory.Type(key);
    }

    static PyError CreateKeyTypeError(BorrowedRef expectedType, BorrowedRef actualType) =>
        PyError.TypeError(
            "accessing dynamic dict with incorrect key type, "
                + $"require({(expectedType.IsNull ? "int|str" : DisplayNames.OfType(expectedType))}), give({DisplayNames.OfType(actualType)})"
        );
}
