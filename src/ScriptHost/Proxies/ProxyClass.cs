using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine.Events;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// The Python type of an exported class. Its instances are proxies, which only contain the ID of their C# object in the
/// <see cref="ObjectPool"/>. The binding generator creates a type for each class with <see cref="Engine.ScriptApiAttribute"/>.
/// </summary>
/// <remarks>
/// All types derive directly from "CSharpObject" and contain the members of their C# base classes. Scripts can derive classes,
/// but cannot create instances of them.
/// </remarks>
public sealed unsafe class ProxyClass
{
    static readonly Dictionary<nint, ProxyClass> classes = [];

    static readonly PyClass root = new("VAzaviz.CSharpObject"u8, "CSharpObject"u8, null, PyLayout.Inline(sizeof(long)), new());

    readonly PyClass declaration;
    readonly Action<BorrowedRef>? onCreated;

    /// <param name="name">
    /// The module and name of the type. The memory of this text and of <paramref name="doc"/> must be constant.
    /// </param>
    /// <param name="addMembers">Adds the members, starting with those of the class itself.</param>
    /// <param name="constructor">The function for <c>__init__</c>, or null if scripts cannot create instances.</param>
    /// <param name="onCreated">Adds constants to the new Python type, or null if there are none.</param>
    public ProxyClass(
        Type type,
        ReadOnlySpan<byte> name,
        ReadOnlySpan<byte> doc,
        Func<PyMembers, PyMembers> addMembers,
        delegate* unmanaged[Cdecl]<nint, BorrowedRef, BorrowedRef, int> constructor = null,
        Action<BorrowedRef>? onCreated = null
    )
    {
        Type = type;
        KeepsListeners = type.IsAssignableTo(typeof(IRepeatable));
        this.onCreated = onCreated;
        var members = new PyMembers();
        bool isStatic = type is { IsAbstract: true, IsSealed: true };
        if (!isStatic)
            members
                .Slot(SlotId.Init, constructor == null ? &RejectInit : constructor)
                .Slot(
                    SlotId.Dealloc,
                    KeepsListeners ? ListenerTracking.Deallocation : (delegate* unmanaged[Cdecl]<nint, void>)&Deallocate
                )
                .Slot(SlotId.Repr, (delegate* unmanaged[Cdecl]<nint, nint>)&Repr)
                .Slot(SlotId.Str, (delegate* unmanaged[Cdecl]<nint, nint>)&CommonMembers.ToPythonString);
        if (type == typeof(Delegate))
            DelegateMembers.Members(members);
        if (KeepsListeners)
            ListenerTracking.Members(members);
        declaration = new(name, doc, root, PyLayout.Inline(sizeof(long), KeepsListeners), addMembers(members), Complete);
    }

    /// <summary>Creates the type of an enum. Its members are integers in scripts.</summary>
    public static ProxyClass ForEnum(Type type, ReadOnlySpan<byte> name) =>
        new(
            type,
            name,
            default,
            CommonMembers.Members,
            &InitEnum,
            pyType =>
            {
                PyModule.Set(pyType, "value__", ToPython.Value(0));
                foreach (string member in Enum.GetNames(type))
                    PyModule.Set(pyType, member, TypeTraits<object>.From(Enum.Parse(type, member)));
            }
        );

    /// <summary>Gets the C# type.</summary>
    public Type Type { get; }

    /// <summary>Gets the name in scripts, without its module.</summary>
    public string Name => declaration.Name;

    /// <summary>Gets whether Python's cycle collector visits the proxies. See <see cref="ListenerTracking"/>.</summary>
    internal bool KeepsListeners { get; }

    /// <summary>Gets the Python type, which is created on first use.</summary>
    public BorrowedRef PyType => declaration.Type;

    /// <summary>Returns the exported class of a Python type, or null for any other object.</summary>
    public static ProxyClass? Find(BorrowedRef pyType) => classes.GetValueOrDefault(pyType.Pointer);

    /// <summary>Returns whether a value is a proxy.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal static bool IsProxy(BorrowedRef value) => CPython.PyType_IsSubtype(ObjectMemory.Type(value), root.Type) != 0;

    /// <summary>Removes all types. Call this when the interpreter has stopped.</summary>
    internal static void Clear() => classes.Clear();

    /// <summary>
    /// Throws an exception if a script creates an instance of a derived class. Every constructor starts with this call.
    /// </summary>
    public void CheckInstance(nint self)
    {
        if (ObjectMemory.Type(new(self)) != PyType)
            throw ScriptErrors.NoConstructor(new(self));
    }

    /// <summary>Creates a proxy without an object.</summary>
    internal NewRef Allocate() => PyStructs.Allocate(declaration);

    internal static void Free(nint self) => PyStructs.Free(self, root);

    void Complete(BorrowedRef pyType)
    {
        classes[pyType.Pointer] = this;
        onCreated?.Invoke(pyType);
        PyTypes.Seal(pyType);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int RejectInit(nint self, BorrowedRef arguments, BorrowedRef keywords) =>
        ScriptErrors.FailConstructor(ScriptErrors.NoConstructor(new(self)));

    /// <summary>Creates an enum object with the value 0.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int InitEnum(nint self, BorrowedRef arguments, BorrowedRef keywords)
    {
        try
        {
            ProxyClass type = Find(ObjectMemory.Type(new(self))) ?? throw ScriptErrors.NoConstructor(new(self));
            if (ObjectMemory.TupleLength(arguments) > 0)
                throw ScriptErrors.InvalidArguments($"{type.Name}..ctor");
            Proxies.Attach(self, Enum.ToObject(type.Type, 0));
            return 0;
        }
        catch (Exception e)
        {
            return ScriptErrors.FailConstructor(e);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Deallocate(nint self) => Proxies.Deallocate(self);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Repr(nint self)
    {
        try
        {
            return ToPython.Value($"{TypeNames.Of(new(self))}<0x{self:x}>").Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }
}
