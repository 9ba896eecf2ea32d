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
    const int DescriptorTypeOffset = 16,
        DescriptorDefinitionOffset = 40,
        FunctionOwnerOffset = 24;

    static readonly nint getter = (nint)(delegate* unmanaged[Cdecl]<nint, nint, nint>)&Get;
    static Func<BorrowedRef, string?, string?>? findExtension;

    /// <summary>Sets the function that returns the additional texts. Call this when the interpreter has started.</summary>
    /// <param name="findExtension">
    /// Receives a type and the name of its member, or null for the type itself. Returns null if there is no additional text.
    /// </param>
    public static void Extend(Func<BorrowedRef, string?, string?> findExtension)
    {
        PyDocumentation.findExtension = findExtension;
        foreach (string type in new[] { "PyType_Type", "PyMethodDescr_Type", "PyGetSetDescr_Type", "PyCFunction_Type" })
        {
            PropertyDefinition* definition = GetDefinition(new(PythonLibrary.GetData(type)));
            // The definition remains changed when the interpreter is restarted.
            if (definition->Get != getter)
                (definition->Get, definition->Closure) = (getter, definition->Get);
        }
    }

    /// <summary>
    /// Returns the documentation without the additional text. <see cref="Extend"/> must have been called before.
    /// </summary>
    public static string? GetOriginalText(BorrowedRef value)
    {
        using NewRef text = PyError.Check(GetOriginal(value.Pointer, GetDefinition(ObjectMemory.Type(value))->Closure));
        return text.Borrow() == Builtins.None ? null : FromPython.String(text.Borrow());
    }

    static PropertyDefinition* GetDefinition(BorrowedRef type) =>
        *(PropertyDefinition**)(CPython._PyType_Lookup(type, PyNames.Intern("__doc__")).Pointer + DescriptorDefinitionOffset);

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
                    .Value(text.Borrow() == Builtins.None ? extension : $"{FromPython.String(text.Borrow())}\n\n{extension}")
                    .Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }

    static string? FindExtension(BorrowedRef value)
    {
        if (TypeChecks.Is(value, TypeFlags.TypeSubclass))
            return findExtension!(value, null);
        // A function belongs to its type if it is static, and otherwise to the object on which it is called.
        bool isFunction = CPython.PyType_IsSubtype(ObjectMemory.Type(value), new(PythonLibrary.GetData("PyCFunction_Type"))) != 0;
        BorrowedRef owner = new(*(nint*)(value.Pointer + (isFunction ? FunctionOwnerOffset : DescriptorTypeOffset)));
        if (owner.IsNull)
            return null;
        BorrowedRef type = TypeChecks.Is(owner, TypeFlags.TypeSubclass) ? owner : ObjectMemory.Type(owner);
        using NewRef name = PyError.Check(PyNames.GetAttribute(value, "__name__"));
        return findExtension!(type, FromPython.String(name.Borrow()));
    }
}
