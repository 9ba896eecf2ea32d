using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;
using Engine.Events;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// The script functions that a thing keeps when it is over, since it can begin anew. They often belong to the script that holds the
/// thing. So its proxy shows them to the interpreter's cycle collector from then on, which finds out when nobody else needs either.
/// </summary>
static unsafe class KeptFunctions
{
    public static void Members(PyMembers members) =>
        members
            .Slot(SlotId.Traverse, (delegate* unmanaged[Cdecl]<nint, nint, nint, int>)&Traverse)
            .Slot(SlotId.Clear, (delegate* unmanaged[Cdecl]<nint, int>)&Clear);

    public static delegate* unmanaged[Cdecl]<nint, void> Deallocation => &Deallocate;

    /// <summary>
    /// Has the collector look at a new proxy. Its thing gets handles of its own: delegates are shared by all who have been given the
    /// same function, and what others need as well must not look like garbage.
    /// </summary>
    public static void Begin(nint self, object thing)
    {
        ref byte start = ref FieldOffsets.Start(thing);
        foreach (nint offset in ListenerFields.Of(thing).Single)
        {
            ref object? listener = ref FieldOffsets.At<object?>(ref start, offset);
            if (listener is Delegate { HasSingleTarget: true, Target: PyObject function } shared)
                listener = DelegateFactory.CreateDelegate(shared.GetType(), new PyObject(function.Ref));
        }
        CPython.PyObject_GC_Track(self);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Deallocate(nint self)
    {
        CPython.PyObject_GC_UnTrack(self);
        Proxies.End(self);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Traverse(nint self, nint visit, nint argument)
    {
        int result = PyStructs.Traverse(self, 0, visit, argument);
        if (Proxies.Target(new(self)) is not IRepeatable { IsOver: true } thing)
            return result;
        ref byte start = ref FieldOffsets.Start(thing);
        foreach (nint offset in ListenerFields.Of(thing).Single)
            if (result == 0 && HandleIn(ref start, offset) is { IsAlive: true } function)
                result = ((delegate* unmanaged[Cdecl]<nint, nint, int>)visit)(function.Ref.Pointer, argument);
        return result;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Clear(nint self)
    {
        if (Proxies.Target(new(self)) is not IRepeatable { IsOver: true } thing)
            return 0;
        foreach (nint offset in ListenerFields.Of(thing).Single)
            HandleIn(ref FieldOffsets.Start(thing), offset)?.Dispose();
        return 0;
    }

    /// <summary>None for a function that somebody else may have as well, who still needs it.</summary>
    static PyObject? HandleIn(ref byte start, nint offset) =>
        FieldOffsets.At<object?>(ref start, offset) switch
        {
            Delegate { HasSingleTarget: true, Target: GivenFunction { IsShared: true } } => null,
            Delegate { HasSingleTarget: true, Target: PyObject function } => function,
            PyObject handle => handle,
            _ => null,
        };
}
