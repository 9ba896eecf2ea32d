/*
 * Binds the native calls that work on Python objects of any type. The signatures show ownership:
 * the caller must release a NewRef result, while BorrowedRef arguments remain the caller's.
 * Attribute access, item access, calls and comparisons can run scripts, so they keep the normal GC
 * transition; the calls that suppress it only free memory or change collector tracking.
 */
using System.Runtime.InteropServices;

namespace Interpreter.CApi;

// The C API for all objects: attributes, items, calls and comparisons.
public static unsafe partial class CPython
{
    [DllImport(Library)]
    public static extern NewRef PyObject_GetAttr(BorrowedRef target, BorrowedRef name);

    [DllImport(Library)]
    public static extern NewRef PyObject_GetAttrString(BorrowedRef target, byte* name);

    /// <summary>
    /// Returns 1 or 0, never -1: an error during the lookup also gives 0.
    /// </summary>
    [DllImport(Library)]
    public static extern int PyObject_HasAttrString(BorrowedRef target, byte* name);

    /// <summary>Sets an attribute, or deletes it if the value is null.</summary>
    [DllImport(Library)]
    public static extern int PyObject_SetAttr(BorrowedRef target, BorrowedRef name, BorrowedRef value);

    /// <summary>The default implementation of <see cref="PyObject_SetAttr"/>, for types that do not define their own.</summary>
    [DllImport(Library)]
    public static extern int PyObject_GenericSetAttr(BorrowedRef target, BorrowedRef name, BorrowedRef value);

    [DllImport(Library)]
    public static extern NewRef PyObject_GetItem(BorrowedRef target, BorrowedRef key);

    /// <summary>
    /// Unlike PyList_SetItem, this does not take over the value; the caller still releases its own
    /// reference.
    /// </summary>
    [DllImport(Library)]
    public static extern int PyObject_SetItem(BorrowedRef target, BorrowedRef key, BorrowedRef value);

    [DllImport(Library)]
    public static extern int PyObject_DelItem(BorrowedRef target, BorrowedRef key);

    [DllImport(Library)]
    public static extern nint PyObject_Size(BorrowedRef target);

    [DllImport(Library)]
    public static extern NewRef PyObject_GetIter(BorrowedRef target);

    [DllImport(Library)]
    public static extern int PyCallable_Check(BorrowedRef value);

    /// <summary>
    /// The arguments must be a tuple, even if empty; the keywords are a dict or null.
    /// </summary>
    [DllImport(Library)]
    public static extern NewRef PyObject_Call(BorrowedRef callable, BorrowedRef arguments, BorrowedRef keywords);

    /// <summary>
    /// Null arguments mean a call without any.
    /// </summary>
    [DllImport(Library)]
    public static extern NewRef PyObject_CallObject(BorrowedRef callable, BorrowedRef arguments);

    [DllImport(Library)]
    public static extern NewRef PyObject_Str(BorrowedRef value);

    [DllImport(Library)]
    public static extern NewRef PyObject_Repr(BorrowedRef value);

    /// <summary>
    /// Returns 1, 0, or -1 on failure, so a test for nonzero would take an error as true.
    /// </summary>
    [DllImport(Library)]
    public static extern int PyObject_IsTrue(BorrowedRef value);

    [DllImport(Library)]
    public static extern nint PyObject_Hash(BorrowedRef value);

    /// <summary>
    /// Identical objects count as equal without a comparison, so a NaN equals itself here, but not
    /// in PyObject_RichCompare.
    /// </summary>
    [DllImport(Library)]
    public static extern int PyObject_RichCompareBool(BorrowedRef a, BorrowedRef b, int operation);

    [DllImport(Library)]
    public static extern NewRef PyObject_RichCompare(BorrowedRef a, BorrowedRef b, int operation);

    [DllImport(Library)]
    internal static extern void PyObject_ClearWeakRefs(BorrowedRef value);

    [DllImport(Library), SuppressGCTransition]
    internal static extern void PyObject_Free(nint memory);

    /// <summary>
    /// For memory with a collector header in front of the object; PyObject_Free is for objects
    /// without one.
    /// </summary>
    [DllImport(Library), SuppressGCTransition]
    internal static extern void PyObject_GC_Del(nint memory);

    /// <summary>
    /// Call this only once the fields are valid, because the next collection may visit them.
    /// </summary>
    [DllImport(Library), SuppressGCTransition]
    public static extern void PyObject_GC_Track(nint value);

    /// <summary>
    /// Must precede the teardown of fields, or a collection could visit a half-destroyed object.
    /// </summary>
    [DllImport(Library), SuppressGCTransition]
    public static extern void PyObject_GC_UnTrack(nint value);
}
