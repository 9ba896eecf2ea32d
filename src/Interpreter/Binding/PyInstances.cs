using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// Manages the lifetime of Python objects that wrap C# objects. When the last Python reference is released, the C# object is
/// disposed on the main thread.
/// </summary>
public static unsafe class PyInstances
{
    static readonly bool SubclassReleasesType = PythonLibrary.Version.Minor < 8;
    static readonly bool ReportsType = PythonLibrary.Version.Minor >= 9;

    /// <summary>Gets the number of C# objects that scripts reference.</summary>
    public static int Count => ObjectTable.Count;

    static ref int Index(nint self) => ref *(int*)(self + PyLayout.Offset);

    /// <summary>Returns the C# object of an instance, or null if its <c>__init__</c> was not called.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static object? Target(BorrowedRef self) => ObjectTable.Get(Index(self.Pointer));

    /// <summary>Returns the C# object of <c>self</c> in a method. The interpreter has already checked the type.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static T Self<T>(nint self)
        where T : class => Unsafe.As<T>(ObjectTable.Get(Index(self)) ?? throw NotInitialized(self));

    static PyError NotInitialized(nint self) =>
        PyError.TypeError($"{TypeNames.Of(new(self))}.__init__() must be called when overriding __init__");

    /// <summary>
    /// Connects a Python object with a new C# object. If the Python object already wraps another C# object, that object ends.
    /// </summary>
    public static void Attach(nint self, IPyInstance target)
    {
        ref PyLink link = ref target.PyLink;
        if (link.PythonObject != 0)
            throw new InvalidOperationException("A constructor must not pass its object to scripts.");
        if (Index(self) != 0)
            Detach(self); // __init__ was called again: the first object ends
        Index(self) = ObjectTable.Add(target);
        link.PythonObject = self;
        link.SessionId = InterpreterSession.CurrentId;
        link.OwnerReference = target is IPyDependent dependent ? ToPython(dependent.Owner).Pointer : 0;
    }

    /// <summary>
    /// Returns a new reference to the Python object that wraps a C# object, and creates the Python object if necessary. Throws
    /// an exception for a C# object that was disposed because scripts had released it; a <see cref="PyStrongRef{T}"/> prevents
    /// the disposal.
    /// </summary>
    public static NewRef ToPython(IPyInstance? target)
    {
        if (target is null)
            return Builtins.None.Own();
        ref PyLink link = ref target.PyLink;
        if (link.PythonObject != 0 && link.SessionId == InterpreterSession.CurrentId)
            return new BorrowedRef(link.PythonObject).Own();
        if (link.HasEnded && NeedsDisposal(target))
            throw new InvalidOperationException(
                $"This {target.PyClass.FullName} has ended: no script references it, and C# did not keep it with a PyStrongRef."
            );
        NewRef self = PyError.Check(CPython.PyType_GenericAlloc(target.PyClass.Type, 0));
        link.PythonObject = 0;
        link.HasEnded = false;
        Attach(self.Pointer, target);
        return self;
    }

    internal static void AddSlots(PyMembers members, bool collected, bool hasParent)
    {
        members.Slot(SlotId.Dealloc, collected ? (delegate* unmanaged[Cdecl]<nint, void>)&DeallocateCollected : &Deallocate);
        if (collected)
        {
            members.Slot(SlotId.Traverse, (delegate* unmanaged[Cdecl]<nint, nint, nint, int>)&Traverse);
            members.Slot(SlotId.Clear, (delegate* unmanaged[Cdecl]<nint, int>)&Clear);
        }
        if (!hasParent && PythonLibrary.Version.Minor >= 9)
            members.Slot(SlotId.Members, weakReferenceMembers);
    }

    internal static void* RejectNew => (delegate* unmanaged[Cdecl]<nint, nint, nint, nint>)&ThrowCannotCreate;

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint ThrowCannotCreate(nint type, nint arguments, nint keywords)
    {
        try
        {
            throw PyError.TypeError($"cannot create '{TypeNames.OfType(new(type))}' instances");
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }

    internal static void* IgnoreInit => (delegate* unmanaged[Cdecl]<nint, nint, nint, int>)&ReturnSuccess;

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int ReturnSuccess(nint self, nint arguments, nint keywords) => 0;

    /// <summary>Creates an instance of a type, or of a script class that derives from it, for a new C# object.</summary>
    public static nint New(nint type, IPyInstance target)
    {
        NewRef self = PyError.Check(CPython.PyType_GenericAlloc(new(type), 0));
        Attach(self.Pointer, target);
        return self.Pointer;
    }

    static readonly MemberDefinition* weakReferenceMembers = PyMembers.CopyToNative([
        new MemberDefinition
        {
            Name = PyMembers.GetPointer("__weaklistoffset__"u8),
            Type = MemberType.Offset,
            Offset = PyLayout.WeakReferencesOffset,
            Flags = MemberDefinition.ReadOnly,
        },
    ]);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Deallocate(nint self) => Destroy(self);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void DeallocateCollected(nint self)
    {
        CPython.PyObject_GC_UnTrack(self);
        Destroy(self);
    }

    static void Destroy(nint self)
    {
        if (*(nint*)(self + PyLayout.WeakReferencesOffset) != 0)
            CPython.PyObject_ClearWeakRefs(new(self));
        Detach(self);
        Free(self);
    }

    /// <summary>Frees the memory and releases the reference to the type.</summary>
    internal static void Free(nint self)
    {
        BorrowedRef type = ObjectMemory.Type(new(self));
        if (((TypeFlags)CPython.PyType_GetFlags(type) & TypeFlags.Collected) != 0)
            CPython.PyObject_GC_Del(self);
        else
            CPython.PyObject_Free(self);
        // Python 3.7 releases the type of a script's subclass itself.
        if (!SubclassReleasesType || !IsScriptClass(type))
            CPython.Release(type.Pointer);
    }

    static bool IsScriptClass(BorrowedRef type)
    {
        nint deallocator = CPython.PyType_GetSlot(type, SlotId.Dealloc);
        return deallocator != (nint)(delegate* unmanaged[Cdecl]<nint, void>)&Deallocate
            && deallocator != (nint)(delegate* unmanaged[Cdecl]<nint, void>)&DeallocateCollected;
    }

    static bool NeedsDisposal(object target) => target is IDisposable or IPyReferences;

    static void Detach(nint self)
    {
        if (ObjectTable.Remove(Index(self)) is not { } target)
            return;
        Index(self) = 0;
        ref PyLink link = ref Unsafe.As<IPyInstance>(target).PyLink;
        link.PythonObject = 0;
        link.HasEnded = true;
        if (NeedsDisposal(target))
            InterpreterSession.DisposeObject(Unsafe.As<IPyInstance>(target));
        if (link.OwnerReference != 0)
            CPython.Release(link.OwnerReference);
        link.OwnerReference = 0;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Traverse(nint self, nint visit, nint argument)
    {
        int result = VisitType(self, visit, argument);
        if (result != 0 || Target(new(self)) is not IPyInstance target)
            return result;
        if (target.PyLink.OwnerReference != 0)
            result = ((delegate* unmanaged[Cdecl]<nint, nint, int>)visit)(target.PyLink.OwnerReference, argument);
        return result == 0 && target is IPyReferences ? PyVisitor.ReportReferences(target, visit, argument) : result;
    }

    /// <summary>
    /// Reports the type of an instance to the cycle collector. This is required since Python 3.9 and not allowed before.
    /// </summary>
    internal static int VisitType(nint self, nint visit, nint argument) =>
        ReportsType ? ((delegate* unmanaged[Cdecl]<nint, nint, int>)visit)(ObjectMemory.Type(new(self)).Pointer, argument) : 0;

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Clear(nint self)
    {
        if (Target(new(self)) is IPyReferences target)
            PyVisitor.ReleaseReferences((IPyInstance)target);
        return 0;
    }
}
