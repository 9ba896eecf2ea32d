using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;
using Engine.Events;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Reports the script functions that listen to an ended <see cref="IRepeatable"/> to Python's cycle collector. Such an object
/// keeps its listeners, and these often belong to the script that refers to the object. With the information from the proxy,
/// the collector can free the object and its listeners when nothing else uses them.
/// </summary>
static unsafe class ListenerTracking
{
    public static void Members(PyMembers members) =>
        members
            .Slot(SlotId.Traverse, (delegate* unmanaged[Cdecl]<nint, nint, nint, int>)&Traverse)
            .Slot(SlotId.Clear, (delegate* unmanaged[Cdecl]<nint, int>)&Clear);

    public static delegate* unmanaged[Cdecl]<nint, void> Deallocation => &Deallocate;

    /// <summary>
    /// Registers a new proxy with the cycle collector. The proxy's object gets separate handles for its listeners: delegates
    /// are shared by all objects to which a function was passed, and the collector must not free functions that other objects
    /// still need.
    /// </summary>
    public static void Track(nint self, object target)
    {
        ref byte fieldStart = ref FieldOffsets.Start(target);
        foreach (nint offset in ListenerFields.Get(target).SingleListeners)
        {
            ref object? listener = ref FieldOffsets.GetField<object?>(ref fieldStart, offset);
            if (listener is Delegate { HasSingleTarget: true, Target: PyObject function } sharedDelegate)
                listener = DelegateFactory.CreateDelegate(sharedDelegate.GetType(), new PyObject(function.Ref));
        }
        CPython.PyObject_GC_Track(self);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Deallocate(nint self)
    {
        CPython.PyObject_GC_UnTrack(self);
        Proxies.Deallocate(self);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Traverse(nint self, nint visit, nint argument)
    {
        int result = PyStructs.Traverse(self, 0, visit, argument);
        if (Proxies.Target(new(self)) is not IRepeatable { IsOver: true } target)
            return result;
        ref byte fieldStart = ref FieldOffsets.Start(target);
        foreach (nint offset in ListenerFields.Get(target).SingleListeners)
            if (result == 0 && GetHandle(ref fieldStart, offset) is { IsAlive: true } function)
                result = ((delegate* unmanaged[Cdecl]<nint, nint, int>)visit)(function.Ref.Pointer, argument);
        return result;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Clear(nint self)
    {
        if (Proxies.Target(new(self)) is not IRepeatable { IsOver: true } target)
            return 0;
        foreach (nint offset in ListenerFields.Get(target).SingleListeners)
            GetHandle(ref FieldOffsets.Start(target), offset)?.Dispose();
        return 0;
    }

    /// <summary>
    /// Returns the script function in a field, or null if the field contains none or other objects may still need the function.
    /// </summary>
    static PyObject? GetHandle(ref byte fieldStart, nint offset) =>
        FieldOffsets.GetField<object?>(ref fieldStart, offset) switch
        {
            Delegate { HasSingleTarget: true, Target: DelegateFunction { IsShared: true } } => null,
            Delegate { HasSingleTarget: true, Target: PyObject function } => function,
            PyObject handle => handle,
            _ => null,
        };
}
