using System.Globalization;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

// Keys are plain ints or texts; those of derived types, such as the members of an IntEnum, are turned into them.
partial class DynamicDict
{
    /// <summary>What a field requires; null when the dict belongs to none that does.</summary>
    BorrowedRef requiredType;

    /// <summary>What the first key decided.</summary>
    BorrowedRef usedType;

    /// <summary>int or str; null while nothing decides it.</summary>
    BorrowedRef KeyType =>
        !requiredType.IsNull ? requiredType
        : Items.Count > 0 ? usedType
        : default;

    /// <summary>Sets the type of the keys, of which there may already be some.</summary>
    internal void RequireKeys(BorrowedRef type)
    {
        if (Items.Count > 0 && KeyType != type)
            throw WrongKey(type, KeyType);
        requiredType = type;
    }

    /// <summary>The key that a script means.</summary>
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

    /// <summary>The key in loaded data. The database knows only texts.</summary>
    NewRef LoadKey(BorrowedRef given, bool fromDb)
    {
        if (!fromDb || KeyType != Known.Int || !Kinds.Is(given, TypeFlags.StringSubclass))
            return KeyOf(given);
        string text = FromPython.String(given);
        return long.TryParse(text, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out long key)
                ? ToPython.Value(key)
            // Servers number things with all 64 bits.
            : ulong.TryParse(text, NumberStyles.None, CultureInfo.InvariantCulture, out ulong large) ? ToPython.Value(large)
            : throw WrongKey(KeyType, InPlace.Type(given));
    }

    /// <summary>
    /// Refuses keys that would mean something else in a change set or in the path of a database update.
    /// </summary>
    void Admit(BorrowedRef key)
    {
        if (InPlace.Type(key) == Known.Text)
        {
            string text = FromPython.String(key);
            if (text.StartsWith('$') || text.AsSpan().ContainsAny('.', '\0'))
                throw PyError.ValueError($"the key '{Names.Of(key)}' of a dynamic dict begins with '$' or contains '.' or NUL");
        }
        usedType = InPlace.Type(key);
    }

    static PyError WrongKey(BorrowedRef required, BorrowedRef given) =>
        PyError.TypeError(
            "accessing dynamic dict with incorrect key type, "
                + $"require({(required.IsNull ? "int|str" : Names.OfType(required))}), give({Names.OfType(given)})"
        );
}
