using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// Adds texts to the documentation of native types and their members when a script reads <c>__doc__</c>. The interpreter itself
/// only knows texts that exist when a type is created.
/// </summary>
/// <remarks>
/// Replaces the getter of <c>__doc__</c> in the interpreter's own types for types, methods, properties and functions. The
/// descriptor of an attribute contains a pointer to its <see cref="PropertyDefinition"/>, which is writable.
/// </remarks>
public static unsafe class PyDocumentation
{
    // These offsets are the same in all supported versions.
    const int TypeInDescriptor = 16,
        DefinitionInDescriptor = 40,
        OwnerInFunction = 24;

    static readonly nint getter = (nint)(delegate* unmanaged[Cdecl]<nint, nint, nint>)&Get;
    static Func<BorrowedRef, string?, string?>? find;

    /// <summary>Sets the function that returns the additional texts. Call this when the interpreter has started.</summary>
    /// <param name="find">
    /// Receives a type and the name of its member, or null for the type itself. Returns null if there is no additional text.
    /// </param>
    public static void Extend(Func<BorrowedRef, string?, string?> find)
    {
        PyDocumentation.find = find;
        foreach (string type in new[] { "PyType_Type", "PyMethodDescr_Type", "PyGetSetDescr_Type", "PyCFunction_Type" })
        {
            PropertyDefinition* definition = DefinitionOf(new(PythonLibrary.Data(type)));
            // The definition remains changed when the interpreter is restarted.
            if (definition->Get != getter)
                (definition->Get, definition->Closure) = (getter, definition->Get);
        }
    }

    /// <summary>Returns the documentation without the additional text. Requires a call of <see cref="Extend"/>.</summary>
    public static string? WithoutExtension(BorrowedRef value)
    {
        using NewRef text = PyError.Check(GetOriginal(value.Pointer, DefinitionOf(InPlace.Type(value))->Closure));
        return text.Borrow() == Known.None ? null : FromPython.String(text.Borrow());
    }

    static PropertyDefinition* DefinitionOf(BorrowedRef type) =>
        *(PropertyDefinition**)(CPython._PyType_Lookup(type, PyNames.Intern("__doc__")).Pointer + DefinitionInDescriptor);

    static NewRef GetOriginal(nint self, nint getter) => new(((delegate* unmanaged[Cdecl]<nint, nint, nint>)getter)(self, 0));

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Get(nint self, nint original)
    {
        NewRef text = GetOriginal(self, original);
        try
        {
            if (text.IsNull || FindExtension(new(self)) is not { } extension)
                return text.Pointer;
            using (text)
                return ToPython
                    .Value(text.Borrow() == Known.None ? extension : $"{FromPython.String(text.Borrow())}\n\n{extension}")
                    .Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }

    static string? FindExtension(BorrowedRef value)
    {
        if (Kinds.Is(value, TypeFlags.TypeSubclass))
            return find!(value, null);
        // A function belongs to its type if it is static, and otherwise to the object on which it is called.
        bool isFunction = CPython.PyType_IsSubtype(InPlace.Type(value), new(PythonLibrary.Data("PyCFunction_Type"))) != 0;
        BorrowedRef owner = new(*(nint*)(value.Pointer + (isFunction ? OwnerInFunction : TypeInDescriptor)));
        if (owner.IsNull)
            return null;
        BorrowedRef type = Kinds.Is(owner, TypeFlags.TypeSubclass) ? owner : InPlace.Type(owner);
        using NewRef name = PyError.Check(PyNames.Find(value, "__name__"));
        return find!(type, FromPython.String(name.Borrow()));
    }
}
