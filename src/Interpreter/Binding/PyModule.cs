using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// A Python module that is implemented in C#. The binding generator creates it from a class with a
/// <see cref="PyModuleAttribute"/>. <see cref="Install"/> registers it as a built-in module; the module object is created at the
/// first import.
/// </summary>
public sealed unsafe class PyModule
{
    readonly byte* name;
    readonly byte* doc;
    readonly delegate* unmanaged[Cdecl]<nint> import;
    readonly PyMembers members;
    readonly Action<BorrowedRef> onCreated;
    readonly PyModule[] children;
    ModuleDefinition* definition;

    /// <param name="import">
    /// The native function that the interpreter calls for the import. It must return the result of <see cref="Import"/>.
    /// </param>
    /// <param name="members">The functions of the module.</param>
    /// <param name="onCreated">Adds types and constants to the module.</param>
    /// <param name="children">The submodules, which are imported together with this module.</param>
    public PyModule(
        ReadOnlySpan<byte> name,
        ReadOnlySpan<byte> doc,
        delegate* unmanaged[Cdecl]<nint> import,
        PyMembers members,
        Action<BorrowedRef> onCreated,
        params PyModule[] children
    )
    {
        this.name = PyMembers.GetPointer(name);
        this.doc = PyMembers.GetPointer(doc);
        this.import = import;
        (this.members, this.onCreated, this.children) = (members, onCreated, children);
    }

    public string Name => Marshal.PtrToStringUTF8((nint)name)!;

    /// <summary>
    /// Registers the module. Must be called before the interpreter starts; it remains registered for later starts.
    /// </summary>
    public void Install()
    {
        if (CPython.Py_IsInitialized() != 0)
            throw new InvalidOperationException($"The module {Name} cannot be installed: the interpreter is already running.");
        if (CPython.PyImport_AppendInittab(name, import) != 0)
            throw new InvalidOperationException($"The interpreter cannot register the module {Name}.");
    }

    /// <summary>
    /// Creates the module object and returns an owned pointer to it, or 0 with a pending error. .NET exceptions become an
    /// ImportError.
    /// </summary>
    public nint Import()
    {
        try
        {
            return Create().Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e is PyError ? e : PyError.Of("ImportError", "initialization failed", e));
        }
    }

    NewRef Create()
    {
        if (definition == null)
        {
            definition = PyMembers.CopyToNative([default(ModuleDefinition)]);
            *definition = new()
            {
                References = 1,
                Name = name,
                Doc = doc,
                StateSize = -1,
                Methods = members.Methods,
            };
        }
        definition->Copy = 0; // it belonged to an earlier interpreter
        NewRef module = PyError.Check(CPython.PyModule_Create2(definition, CPython.ApiVersion));
        try
        {
            onCreated(module.Borrow());
            foreach (PyModule child in children)
            {
                using NewRef submodule = child.Create();
                PyError.Check(CPython.PyDict_SetItemString(CPython.PyImport_GetModuleDict(), child.name, submodule.Borrow()));
                Set(module.Borrow(), child.Name[(Name.Length + 1)..], submodule.Borrow());
            }
            return module;
        }
        catch
        {
            module.Dispose();
            throw;
        }
    }

    /// <summary>Sets an attribute of a module or type that is being created.</summary>
    public static void Set(BorrowedRef target, string attribute, BorrowedRef value) => PyNames.Set(target, attribute, value);

    /// <inheritdoc cref="Set(BorrowedRef, string, BorrowedRef)"/>
    public static void Set(BorrowedRef target, string attribute, NewRef value) =>
        PyNames.Set(target, attribute, PyValue.Of(value));
}
