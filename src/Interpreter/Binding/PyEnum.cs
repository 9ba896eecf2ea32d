/*
 * Gives a C# enum a Python type whose instances hold just a 64-bit number in their own memory,
 * with no C# object attached. Of keeps one PyEnum per C# enum; reading Type provides the Python
 * type, for which AddMembers creates one object per distinct number. The native callbacks are
 * static and shared by the enums, so New and FindName look up their PyEnum in byPythonType by the
 * address of the type. byNetType outlives an interpreter session, while byPythonType is emptied
 * when the session ends and filled again by AddMembers.
 */
using System.Globalization;
using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// The Python type of a C# enum. Its members are attributes of the type; <c>int(x)</c> and <c>x.value</c> return the number of a
/// member, <c>x.name</c> returns its name. Members can be compared with each other and with ints. The type is created by
/// reflection, without generated code.
/// </summary>
sealed unsafe class PyEnum
{
    static readonly Dictionary<Type, PyEnum> byNetType = [];
    static readonly Dictionary<nint, PyEnum> byPythonType = [];

    /// <summary>
    /// The addresses of types mean nothing once their interpreter has ended, and a later type could
    /// get the same address.
    /// </summary>
    static PyEnum() => InterpreterSession.Ended += byPythonType.Clear;

    /// <summary>
    /// Maps a number to its name and an owned reference, which keeps the member alive even if no
    /// script holds it.
    /// </summary>
    readonly Dictionary<long, (string Name, nint Value)> members = [];
    readonly Type netType;
    readonly PyClass pyClass;

    PyEnum(Type netType)
    {
        this.netType = netType;
        PyTypeAttribute attribute =
            netType.GetCustomAttribute<PyTypeAttribute>() ?? throw new NotSupportedException($"{netType} has no [PyType].");
        pyClass = new(
            AllocateConstant(attribute.Name),
            AllocateConstant(attribute.Doc),
            null,
            PyLayout.Inline(sizeof(long)),
            CreateMembers,
            AddMembers
        );
    }

    public BorrowedRef Type => pyClass.Type;

    public static PyEnum Of(Type netType)
    {
        // The constructor runs before Add, so an enum without the attribute throws and leaves no
        // entry behind.
        if (!byNetType.TryGetValue(netType, out PyEnum? existing))
            byNetType.Add(netType, existing = new(netType));
        return existing;
    }

    /// <summary>
    /// Compares the exact type, so a plain int is refused here although Compare allows it.
    /// </summary>
    public bool Accepts(BorrowedRef value) => ObjectMemory.Type(value) == Type;

    public long Read(BorrowedRef value) =>
        Accepts(value) ? GetNumber(value.Pointer) : throw new PyTypeMismatchException(value, pyClass.Name);

    /// <summary>
    /// Returns the member with the given number. If there is no such member, as for a combination of flags, returns a value
    /// without a name.
    /// </summary>
    public NewRef ToPython(long number)
    {
        BorrowedRef enumType = Type; // creates the members
        // A named number returns the shared member with one more reference, so its identity is
        // stable in Python. Any other number, such as 3 if only 1 and 2 are named, gets a new
        // object on each call.
        return members.TryGetValue(number, out var member) ? new BorrowedRef(member.Value).Own() : Create(enumType, number);
    }

    static NewRef Create(BorrowedRef enumType, long number)
    {
        NewRef self = PyError.Check(CPython.AllocateUntracked(enumType, 0));
        GetNumber(self.Pointer) = number;
        return self;
    }

    /// <summary>
    /// Returns a reference into the memory of the instance, so that Create can also assign through
    /// it.
    /// </summary>
    static ref long GetNumber(nint self) => ref PyStructs.GetReference<long>(self);

    static string? FindName(nint self) =>
        byPythonType[ObjectMemory.Type(new(self)).Pointer].members.TryGetValue(GetNumber(self), out var member)
            ? member.Name
            : null;

    /// <summary>
    /// Copies the text to unmanaged memory, which the garbage collector does not move and which is
    /// not freed again. The span ends before the terminating zero; null becomes an empty span.
    /// </summary>
    static ReadOnlySpan<byte> AllocateConstant(string? text) =>
        text is null ? default : MemoryMarshal.CreateReadOnlySpanFromNullTerminated((byte*)Marshal.StringToCoTaskMemUTF8(text));

    static PyMembers CreateMembers =>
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

    void AddMembers(BorrowedRef enumType)
    {
        // Entries of an earlier session point to objects of an ended interpreter, so they are
        // dropped without a release.
        members.Clear();
        byPythonType[enumType.Pointer] = this;
        foreach (FieldInfo field in netType.GetFields(BindingFlags.Public | BindingFlags.Static))
        {
            long number = unchecked((long)Convert.ToDecimal(field.GetRawConstantValue(), CultureInfo.InvariantCulture));
            string name = field.GetCustomAttribute<PyAttribute>()?.Name ?? field.Name;
            // Names with the same number share one object, which keeps the name that was
            // enumerated first. With A = 1 and then B = 1, both attributes refer to the same
            // member, and its name is A.
            if (!members.ContainsKey(number))
                members.Add(number, (name, Create(enumType, number).Pointer));
            PyNames.Set(enumType, name, new BorrowedRef(members[number].Value));
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint New(nint type, nint arguments, nint keywords)
    {
        try
        {
            BorrowedRef argumentTuple = new(arguments);
            if (
                keywords != 0
                || CPython.PyTuple_Size(argumentTuple) != 1
                || !TypeChecks.IsInteger(CPython.PyTuple_GetItem(argumentTuple, 0))
            )
                throw PyError.TypeError($"{TypeNames.OfType(new(type))}() takes one number");
            // Goes through ToPython, so calling the type with the number of a named member returns
            // that member and not a copy.
            return byPythonType[type].ToPython(FromPython.Int64(CPython.PyTuple_GetItem(argumentTuple, 0))).Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }

    /// <summary>
    /// There is no C# object to detach or dispose, so only the memory and the reference to the type
    /// are released.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Deallocate(nint self) => PyInstances.Free(self);

    /// <summary>
    /// Serves both the Int and the Index slot. The prefix Binding is needed because this class has
    /// its own method named ToPython.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint ToInt(nint self) => Binding.ToPython.Value(GetNumber(self)).Pointer;

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint GetValue(nint self, nint closure) => Binding.ToPython.Value(GetNumber(self)).Pointer;

    /// <summary>Returns the number as the hash, but -2 instead of -1, which would report an error.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Hash(nint self) => GetNumber(self) == -1 ? -2 : (nint)GetNumber(self);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Compare(nint self, nint other, int operation)
    {
        try
        {
            bool isMember = ObjectMemory.Type(new(self)) == ObjectMemory.Type(new(other));
            // The pattern covers both operators, so this is reached only for two values of the
            // same enum. For 1 != 2, the numbers are not equal (false) and the operator is not
            // Equal (false); false == false gives true.
            if (isMember && operation is PyComparison.Equal or PyComparison.NotEqual)
                return Binding.ToPython.Value(GetNumber(self) == GetNumber(other) == (operation == PyComparison.Equal)).Pointer;
            // NotImplemented lets Python ask the other operand. Values of two different enums
            // therefore never compare by number.
            if (!isMember && !TypeChecks.Is(new(other), TypeFlags.IntSubclass))
                return Builtins.NotImplemented.Own().Pointer;
            using NewRef left = Binding.ToPython.Value(GetNumber(self));
            using NewRef right = isMember ? Binding.ToPython.Value(GetNumber(other)) : new BorrowedRef(other).Own();
            // Ordering, and any comparison with an int, is left to Python's own ints, so an int
            // beyond 64 bits needs no conversion.
            int result = PyError.Check(CPython.PyObject_RichCompareBool(left.Borrow(), right.Borrow(), operation));
            return Binding.ToPython.Value(result != 0).Pointer;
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
            return Binding.ToPython.Value(FindName(self)).Pointer;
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
            // A value without a name shows its number instead: a type Color gives Color.Red, or
            // Color.3 if 3 has no name.
            string name = FindName(self) ?? GetNumber(self).ToString(CultureInfo.InvariantCulture);
            return Binding.ToPython.Value($"{TypeNames.Of(new(self))}.{name}").Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }
}
