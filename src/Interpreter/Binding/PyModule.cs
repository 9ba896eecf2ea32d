using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// A Python module written in C#, as the binding generator makes it from a class with a <see cref="PyModuleAttribute"/>.
/// <see cref="Install"/> puts it among the interpreter's built-in modules; it is made when a script first imports it.
/// </summary>
public sealed unsafe class PyModule
{
    readonly byte* name;
    readonly byte* doc;
    readonly delegate* unmanaged[Cdecl]<nint> import;
    readonly PyMembers members;
    readonly Action<BorrowedRef> complete;
    readonly PyModule[] children;
    ModuleDefinition* definition;

    /// <param name="import">What the interpreter calls to import it: a function that answers with <see cref="Import"/>.</param>
    /// <param name="members">The functions.</param>
    /// <param name="complete">Adds types and constants.</param>
    /// <param name="children">Sub-modules, which come with this one.</param>
    public PyModule(
        ReadOnlySpan<byte> name,
        ReadOnlySpan<byte> doc,
        delegate* unmanaged[Cdecl]<nint> import,
        PyMembers members,
        Action<BorrowedRef> complete,
        params PyModule[] children
    )
    {
        this.name = PyMembers.Constant(name);
        this.doc = PyMembers.Constant(doc);
        this.import = import;
        (this.members, this.complete, this.children) = (members, complete, children);
    }

    public string Name => Marshal.PtrToStringUTF8((nint)name)!;

    /// <summary>
    /// Makes the module importable. Call it before the interpreter starts; it then holds for every later start too.
    /// </summary>
    public void Install()
    {
        if (CPython.Py_IsInitialized() != 0)
            throw new InvalidOperationException($"The module {Name} comes after the interpreter's start.");
        if (CPython.PyImport_AppendInittab(name, import) != 0)
            throw new InvalidOperationException($"The interpreter cannot take the module {Name}.");
    }

    /// <summary>Makes the module object for the interpreter; a failure becomes the script's ImportError.</summary>
    public nint Import()
    {
        try
        {
            return Make().Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e is PyError ? e : PyError.Of("ImportError", "initialization failed", e));
        }
    }

    NewRef Make()
    {
        if (definition == null)
        {
            definition = PyMembers.Table([default(ModuleDefinition)]);
            *definition = new()
            {
                References = 1,
                Name = name,
                Doc = doc,
                StateSize = -1,
                Methods = members.Methods,
            };
        }
        definition->Copy = 0; // what an earlier interpreter kept there is gone
        NewRef module = PyError.Check(CPython.PyModule_Create2(definition, CPython.ApiVersion));
        try
        {
            complete(module.Borrow());
            foreach (PyModule child in children)
            {
                using NewRef part = child.Make();
                PyError.Check(CPython.PyDict_SetItemString(CPython.PyImport_GetModuleDict(), child.name, part.Borrow()));
                Set(module.Borrow(), child.Name[(Name.Length + 1)..], part.Borrow());
            }
            return module;
        }
        catch
        {
            module.Dispose();
            throw;
        }
    }

    /// <summary>Sets an attribute of a module or type under construction.</summary>
    public static void Set(BorrowedRef target, string attribute, BorrowedRef value) => PyNames.Set(target, attribute, value);

    /// <inheritdoc cref="Set(BorrowedRef, string, BorrowedRef)"/>
    public static void Set(BorrowedRef target, string attribute, NewRef value) =>
        PyNames.Set(target, attribute, PyValue.Of(value));
}
