using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Enters the members of an exported class from one table, which the compiler turns into machine code several times faster than
/// a call for each: with hundreds of classes that decides how soon the first picture shows.
/// </summary>
public static unsafe class MemberTable
{
    /// <param name="names">
    /// The names, each behind a letter for its kind and closed by a zero: "m" is a method, "n" one without arguments, "s" and "t"
    /// the same for static ones, "r" a property, "w" one that can be written.
    /// </param>
    /// <param name="functions">What the interpreter calls, in the same order; of a "w" the getter and the setter.</param>
    public static void Add(PyMembers members, ReadOnlySpan<byte> names, nint* functions)
    {
        byte* name = (byte*)Unsafe.AsPointer(ref MemoryMarshal.GetReference(names));
        for (
            byte* end = name + names.Length;
            name < end;
            name += MemoryMarshal.CreateReadOnlySpanFromNullTerminated(name).Length + 1
        )
        {
            byte kind = *name++;
            if (kind is (byte)'r' or (byte)'w')
            {
                nint get = *functions++;
                members.Property(name, get, kind == 'w' ? *functions++ : 0);
                continue;
            }
            var flags = kind is (byte)'m' or (byte)'s' ? MethodFlags.FastCall : MethodFlags.NoArgs;
            if (kind is (byte)'s' or (byte)'t')
                flags |= MethodFlags.Static;
            members.Function(
                new()
                {
                    Name = name,
                    Function = *functions++,
                    Flags = flags,
                }
            );
        }
    }
}
