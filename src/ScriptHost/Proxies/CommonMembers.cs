/*
 * Gives proxies their common methods, and exports Delegate and MethodInfo to scripts. Members
 * registers a table of names with matching native entry points. The interpreter calls these with a
 * proxy's address, from which Proxies.Self finds the C# object through the ID stored in the proxy.
 * A C# exception must not escape into the native caller, so entry points that run an object's code
 * catch it and return an error result instead.
 */
using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.Binding;
using Interpreter.CApi;
using ScriptHost;

[assembly: ScriptApiOf(typeof(Delegate))]
[assembly: ScriptApiOf(typeof(MethodInfo), WithoutMembers = true)]

namespace ScriptHost;

/// <summary>The members that all proxies have, regardless of their class.</summary>
public static unsafe class CommonMembers
{
    /// <summary>
    /// Names and addresses are paired by position, so a new member goes to the same place in both.
    /// The letter before a name must fit the signature: "a" and "A" precede functions that get an
    /// argument array and its length.
    /// </summary>
    public static PyMembers Members(PyMembers members) =>
        members.Add(
            (
                "aEquals\0Equals(other) -> bool\0"u8
                + "nGetHashCode\0GetHashCode() -> int\0"u8
                + "nGetType\0GetType() -> client class\0"u8
                + "nToString\0ToString() -> str\0"u8
                + "AReferenceEquals\0ReferenceEquals(a, b) -> bool\0"u8
            ),
            stackalloc nint[]
            {
                (nint)(delegate* unmanaged[Cdecl]<nint, BorrowedRef*, nint, nint>)&Equals,
                (nint)(delegate* unmanaged[Cdecl]<nint, nint, nint>)&GetHashCode,
                (nint)(delegate* unmanaged[Cdecl]<nint, nint, nint>)&GetType,
                (nint)(delegate* unmanaged[Cdecl]<nint, nint, nint>)&ToString,
                (nint)(delegate* unmanaged[Cdecl]<nint, BorrowedRef*, nint, nint>)&ReferenceEquals,
            }
        );

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Equals(nint self, BorrowedRef* a, nint n)
    {
        try
        {
            // Must precede the access to a[0], because the pointer has no bounds check.
            if (n != 1)
                throw ScriptErrors.InvalidArguments(ObjectMemory.Type(new(self)), "Equals", a, n);
            return ToPython.Value(Proxies.Self<object>(self).Equals(TypeTraits<object?>.As(a[0]))).Pointer;
        }
        catch (Exception e)
        {
            return ScriptErrors.Fail(e, self);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint GetHashCode(nint self, nint _)
    {
        try
        {
            return ToPython.Value(Proxies.Self<object>(self).GetHashCode()).Pointer;
        }
        catch (Exception e)
        {
            return ScriptErrors.Fail(e, self);
        }
    }

    /// <summary>
    /// Returns the Python type, not a System.Type. Own() adds the reference that the caller will
    /// release.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint GetType(nint self, nint _) => ObjectMemory.Type(new(self)).Own().Pointer;

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint ToString(nint self, nint _) => Describe(self);

    /// <summary>Implements <c>__str__</c>, which <c>print</c> uses.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    public static nint ToPythonString(nint self) => Describe(self);

    /// <summary>
    /// Shared by both entry points, since C# code cannot call UnmanagedCallersOnly methods
    /// directly.
    /// </summary>
    static nint Describe(nint self)
    {
        try
        {
            return ToPython.Value(Proxies.Self<object>(self).ToString()).Pointer;
        }
        catch (Exception e)
        {
            return ScriptErrors.Fail(e, self);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint ReferenceEquals(nint self, BorrowedRef* a, nint n)
    {
        try
        {
            if (n != 2)
                throw ScriptErrors.InvalidArguments("Object.ReferenceEquals", "  takes: ReferenceEquals(a, b)");
            // Compares proxy addresses. Two proxies with copies of the same struct therefore give
            // false, even if Equals gives true.
            return ToPython.Value(a[0] == a[1]).Pointer;
        }
        catch (Exception e)
        {
            return ScriptErrors.Fail(e, self);
        }
    }

    /// <summary>Implements <c>__hash__</c> for structs that are compared by value.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    public static nint HashByValue(nint self)
    {
        try
        {
            // Python reserves the hash -1 for errors, so a real hash code of -1 must be replaced.
            return PyResults.AvoidErrorCode(Proxies.Self<object>(self).GetHashCode());
        }
        catch (Exception e)
        {
            // The slot returns a plain number, so failure needs a numeric code rather than an
            // object pointer.
            return PyError.FailNumber(e);
        }
    }
}
