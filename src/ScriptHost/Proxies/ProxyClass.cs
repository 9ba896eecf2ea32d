using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine.Events;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// One exported class as a Python type, whose instances are proxies: they hold nothing but the number under which the
/// <see cref="ObjectPool"/> keeps the C# object. The binding generator makes one for each class with the marker
/// <see cref="Engine.ScriptApiAttribute"/>.
/// </summary>
/// <remarks>
/// All types derive directly from "CSharpObject" and list the members of their C# base classes as their own. Scripts can
/// derive classes but make no instances of them.
/// </remarks>
public sealed unsafe class ProxyClass
{
    static readonly Dictionary<nint, ProxyClass> classes = [];

    static readonly PyClass root = new("VAzaviz.CSharpObject"u8, "CSharpObject"u8, null, PyStorage.Inline(sizeof(long)), new());

    readonly PyClass declaration;
    readonly Action<BorrowedRef>? complete;

    /// <param name="name">Module and type name; constant memory, like the doc.</param>
    /// <param name="list">Adds the members, first those of the class itself.</param>
    /// <param name="constructor">The <c>__init__</c>, null where scripts cannot make instances.</param>
    /// <param name="complete">Adds constants.</param>
    public ProxyClass(
        Type type,
        ReadOnlySpan<byte> name,
        ReadOnlySpan<byte> doc,
        Func<PyMembers, PyMembers> list,
        delegate* unmanaged[Cdecl]<nint, BorrowedRef, BorrowedRef, int> constructor = null,
        Action<BorrowedRef>? complete = null
    )
    {
        Type = type;
        KeepsFunctions = type.IsAssignableTo(typeof(IRepeatable));
        this.complete = complete;
        var members = new PyMembers();
        bool isStatic = type is { IsAbstract: true, IsSealed: true };
        if (!isStatic)
            members
                .Slot(SlotId.Init, constructor == null ? &RefuseInit : constructor)
                .Slot(
                    SlotId.Dealloc,
                    KeepsFunctions ? KeptFunctions.Deallocation : (delegate* unmanaged[Cdecl]<nint, void>)&Deallocate
                )
                .Slot(SlotId.Repr, (delegate* unmanaged[Cdecl]<nint, nint>)&Repr)
                .Slot(SlotId.Str, (delegate* unmanaged[Cdecl]<nint, nint>)&CommonMembers.ToText);
        if (type == typeof(Delegate))
            DelegateMembers.Members(members);
        if (KeepsFunctions)
            KeptFunctions.Members(members);
        declaration = new(name, doc, root, PyStorage.Inline(sizeof(long), KeepsFunctions), list(members), Complete);
    }

    /// <summary>An enum, whose members are ints in scripts.</summary>
    public static ProxyClass OfEnum(Type type, ReadOnlySpan<byte> name) =>
        new(
            type,
            name,
            default,
            CommonMembers.Members,
            &MakeEnum,
            pyType =>
            {
                PyModule.Set(pyType, "value__", ToPython.Value(0));
                foreach (string member in Enum.GetNames(type))
                    PyModule.Set(pyType, member, TypeTraits<object>.From(Enum.Parse(type, member)));
            }
        );

    /// <summary>The C# class.</summary>
    public Type Type { get; }

    /// <summary>The name in scripts, without its module.</summary>
    public string Name => declaration.Name;

    /// <summary>The cycle collector looks at its proxies; see <see cref="KeptFunctions"/>.</summary>
    internal bool KeepsFunctions { get; }

    /// <summary>The Python type, which is made when it is first needed.</summary>
    public BorrowedRef PyType => declaration.Type;

    /// <summary>The class behind a Python type; null for any other object.</summary>
    public static ProxyClass? Behind(BorrowedRef pyType) => classes.GetValueOrDefault(pyType.Pointer);

    /// <summary>Whether a value is a proxy.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal static bool IsProxy(BorrowedRef value) => CPython.PyType_IsSubtype(InPlace.Type(value), root.Type) != 0;

    /// <summary>Forgets the types of an interpreter that has stopped.</summary>
    internal static void Clear() => classes.Clear();

    /// <summary>Refuses instances of classes that scripts have derived. Every constructor begins with it.</summary>
    public void CheckInstance(nint self)
    {
        if (InPlace.Type(new(self)) != PyType)
            throw ScriptErrors.NoConstructor(new(self));
    }

    /// <summary>A new proxy without an object.</summary>
    internal NewRef Allocate() => PyStructs.Allocate(declaration);

    internal static void Free(nint self) => PyStructs.Free(self, root);

    void Complete(BorrowedRef pyType)
    {
        classes[pyType.Pointer] = this;
        complete?.Invoke(pyType);
        PyTypes.Seal(pyType);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int RefuseInit(nint self, BorrowedRef arguments, BorrowedRef keywords) =>
        ScriptErrors.FailToMake(ScriptErrors.NoConstructor(new(self)));

    /// <summary>A new object of an enum is its value 0.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int MakeEnum(nint self, BorrowedRef arguments, BorrowedRef keywords)
    {
        try
        {
            ProxyClass type = Behind(InPlace.Type(new(self))) ?? throw ScriptErrors.NoConstructor(new(self));
            if (InPlace.TupleLength(arguments) > 0)
                throw ScriptErrors.BadArguments($"{type.Name}..ctor");
            Proxies.Attach(self, Enum.ToObject(type.Type, 0));
            return 0;
        }
        catch (Exception e)
        {
            return ScriptErrors.FailToMake(e);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Deallocate(nint self) => Proxies.End(self);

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
