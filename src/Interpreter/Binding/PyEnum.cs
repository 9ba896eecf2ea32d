using System.Globalization;
using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// The Python type of a C# enum. Its members are attributes of the type; <c>int(x)</c>, <c>x.value</c> and <c>x.name</c> return
/// number and name. Members can be compared with each other and with ints. The type is created by reflection, without generated
/// code.
/// </summary>
sealed unsafe class PyEnum
{
    static readonly Dictionary<Type, PyEnum> enums = [];
    static readonly Dictionary<nint, PyEnum> byPythonType = [];

    static PyEnum() => InterpreterRun.Ended += byPythonType.Clear;

    readonly Dictionary<long, (string Name, nint Value)> members = [];
    readonly Type source;
    readonly PyClass type;

    PyEnum(Type source)
    {
        this.source = source;
        PyTypeAttribute declared =
            source.GetCustomAttribute<PyTypeAttribute>() ?? throw new NotSupportedException($"{source} has no [PyType].");
        type = new(Kept(declared.Name), Kept(declared.Doc), null, PyStorage.Inline(sizeof(long)), Members, Complete);
    }

    public BorrowedRef Type => type.Type;

    public static PyEnum Of(Type source)
    {
        if (!enums.TryGetValue(source, out PyEnum? known))
            enums.Add(source, known = new(source));
        return known;
    }

    public bool Accepts(BorrowedRef value) => InPlace.Type(value) == Type;

    public long Read(BorrowedRef value) => Accepts(value) ? Number(value.Pointer) : throw new PyMisfit(value, type.Name);

    /// <summary>Returns the member with a value, or an unnamed value for a combination of flags.</summary>
    public NewRef ToPython(long number)
    {
        BorrowedRef enumType = Type; // creates the members
        return members.TryGetValue(number, out var member) ? new BorrowedRef(member.Value).Own() : Make(enumType, number);
    }

    static NewRef Make(BorrowedRef enumType, long number)
    {
        NewRef self = PyError.Check(CPython.AllocateUntracked(enumType, 0));
        Number(self.Pointer) = number;
        return self;
    }

    static ref long Number(nint self) => ref PyStructs.Fields<long>(self);

    static string? NameOf(nint self) =>
        byPythonType[InPlace.Type(new(self)).Pointer].members.TryGetValue(Number(self), out var member) ? member.Name : null;

    static ReadOnlySpan<byte> Kept(string? text) =>
        text is null ? default : MemoryMarshal.CreateReadOnlySpanFromNullTerminated((byte*)Marshal.StringToCoTaskMemUTF8(text));

    static PyMembers Members =>
        new PyMembers()
            .Slot(SlotId.New, (delegate* unmanaged[Cdecl]<nint, nint, nint, nint>)&New)
            .Slot(SlotId.Dealloc, (delegate* unmanaged[Cdecl]<nint, void>)&Deallocate)
            .Slot(SlotId.Int, (delegate* unmanaged[Cdecl]<nint, nint>)&ToInt)
            .Slot(SlotId.Index, (delegate* unmanaged[Cdecl]<nint, nint>)&ToInt)
            .Slot(SlotId.Hash, (delegate* unmanaged[Cdecl]<nint, nint>)&Hash)
            .Slot(SlotId.RichCompare, (delegate* unmanaged[Cdecl]<nint, nint, int, nint>)&Compare)
            .Slot(SlotId.Repr, (delegate* unmanaged[Cdecl]<nint, nint>)&Repr)
            .Slot(SlotId.Str, (delegate* unmanaged[Cdecl]<nint, nint>)&Repr)
            .Property("value"u8, &GetValue)
            .Property("name"u8, &GetName);

    void Complete(BorrowedRef enumType)
    {
        members.Clear();
        byPythonType[enumType.Pointer] = this;
        foreach (FieldInfo field in source.GetFields(BindingFlags.Public | BindingFlags.Static))
        {
            long number = unchecked((long)Convert.ToDecimal(field.GetRawConstantValue(), CultureInfo.InvariantCulture));
            string name = field.GetCustomAttribute<PyAttribute>()?.Name ?? field.Name;
            if (!members.ContainsKey(number))
                members.Add(number, (name, Make(enumType, number).Pointer));
            PyNames.Set(enumType, name, new BorrowedRef(members[number].Value));
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint New(nint type, nint arguments, nint keywords)
    {
        try
        {
            BorrowedRef given = new(arguments);
            if (keywords != 0 || CPython.PyTuple_Size(given) != 1 || !Kinds.IsInteger(CPython.PyTuple_GetItem(given, 0)))
                throw PyError.TypeError($"{TypeNames.Short(new(type))}() takes one number");
            return byPythonType[type].ToPython(FromPython.Int64(CPython.PyTuple_GetItem(given, 0))).Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Deallocate(nint self) => PyInstances.Free(self);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint ToInt(nint self) => Binding.ToPython.Value(Number(self)).Pointer;

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint GetValue(nint self, nint closure) => Binding.ToPython.Value(Number(self)).Pointer;

    /// <summary>Returns the hash. -1 would report an error, so it becomes -2.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Hash(nint self) => Number(self) == -1 ? -2 : (nint)Number(self);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Compare(nint self, nint other, int operation)
    {
        try
        {
            bool isMember = InPlace.Type(new(self)) == InPlace.Type(new(other));
            if (isMember && operation is PyComparison.Equal or PyComparison.NotEqual)
                return Binding.ToPython.Value(Number(self) == Number(other) == (operation == PyComparison.Equal)).Pointer;
            if (!isMember && !Kinds.Is(new(other), TypeFlags.IntSubclass))
                return Known.NotImplemented.Own().Pointer;
            using NewRef own = Binding.ToPython.Value(Number(self));
            using NewRef others = isMember ? Binding.ToPython.Value(Number(other)) : new BorrowedRef(other).Own();
            int answer = PyError.Check(CPython.PyObject_RichCompareBool(own.Borrow(), others.Borrow(), operation));
            return Binding.ToPython.Value(answer != 0).Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint GetName(nint self, nint closure)
    {
        try
        {
            return Binding.ToPython.Value(NameOf(self)).Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Repr(nint self)
    {
        try
        {
            string name = NameOf(self) ?? Number(self).ToString(CultureInfo.InvariantCulture);
            return Binding.ToPython.Value($"{TypeNames.Of(new(self))}.{name}").Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }
}
