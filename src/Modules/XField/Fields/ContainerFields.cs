/*
 * Defines the fields whose values are containers or vectors. Each constructor wraps the script's
 * class in a type object, which raises TypeError unless cls is derived from an allowed base, so
 * omitting cls fails despite its default. That object later creates values and decides what an
 * assignment stores, while the base class combines the modes. Dicts and vectors have their own
 * type objects, to enforce key types and to copy components.
 */
using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>A field that contains another record.</summary>
[PyType("xfield.ComplexField")]
public sealed partial class ComplexField : Field
{
    [Py]
    public ComplexField(
        BorrowedRef cls = default,
        BorrowedRef dynamicClsGetter = default,
        int persistent = PersistentMode.None,
        int sync = SyncMode.None
    )
        : base(
            new ContainerType(
                nameof(ComplexField),
                cls,
                dynamicClsGetter,
                "complex field cls is not a type object",
                FixedDict.PyBinding.Class.Type
            ),
            persistent,
            sync
        ) { }
}

[PyType("xfield.ListField")]
public sealed partial class ListField : Field
{
    /// <summary>
    /// A built-in Python list class is rejected, because cls must be DynamicList or derived from
    /// it.
    /// </summary>
    [Py]
    public ListField(
        BorrowedRef cls = default,
        BorrowedRef dynamicClsGetter = default,
        int persistent = PersistentMode.None,
        int sync = SyncMode.None
    )
        : base(
            new ContainerType(
                nameof(ListField),
                cls,
                dynamicClsGetter,
                "list field cls must be a dynamic list",
                DynamicList.PyBinding.Class.Type
            ),
            persistent,
            sync
        ) { }
}

/// <summary>
/// A field that contains a record or a dict. The keys of a <see cref="DynamicDict"/> are texts unless the field specifies int.
/// </summary>
[PyType("xfield.DictField")]
public sealed partial class DictField : Field
{
    [Py]
    public DictField(
        BorrowedRef cls = default,
        BorrowedRef dynamicClsGetter = default,
        BorrowedRef keyType = default,
        int persistent = PersistentMode.None,
        int sync = SyncMode.None
    )
        : base(new DictType(cls, dynamicClsGetter, keyType), persistent, sync) { }

    sealed class DictType(BorrowedRef cls, BorrowedRef classSelector, BorrowedRef requestedType)
        : ContainerType(
            nameof(DictField),
            cls,
            classSelector,
            "dict field cls must be a fixed dict or dynamic dict",
            FixedDict.PyBinding.Class.Type,
            DynamicDict.PyBinding.Class.Type
        )
    {
        /// <summary>
        /// Null, None and str all give str. Only the exact int type gives int, so bool raises
        /// TypeError although it is a subclass. This initializer runs before the base constructor,
        /// so a bad key type is reported before a bad cls.
        /// </summary>
        readonly BorrowedRef keyType =
            requestedType.OrNone == Builtins.None || requestedType == Builtins.Text ? Builtins.Text
            : requestedType == Builtins.Int ? Builtins.Int
            : throw PyError.TypeError("dict field key_type only support int|str type");

        public override NewRef Create(BorrowedRef data)
        {
            using NewRef container = base.Create(data);
            // Applies the key type to new dicts too. The result holds its own reference, so it
            // outlives the disposal of the local one.
            return GetStoredObject(container.Borrow());
        }

        public override NewRef GetStoredObject(BorrowedRef value)
        {
            // A FixedDict passes through unchanged, because only a DynamicDict has a key type to
            // set.
            if (ComplexDataType.FromValue(value) is DynamicDict dict)
                dict.RequireKeys(keyType);
            return value.Own();
        }
    }
}

/// <summary>
/// A field that contains a position or direction. The record has a separate vector: it copies the components of an assigned
/// vector, and changes of its x, y and z are changes of the field.
/// </summary>
[PyType("xfield.Vector3Field")]
public sealed partial class Vector3Field : Field
{
    /// <summary>
    /// cls limits the vectors that the field creates, not those assigned to it. An assigned vector
    /// is copied into a new one of class cls without calling dynamicClsGetter, because no data is
    /// passed to the selection.
    /// </summary>
    [Py]
    public Vector3Field(
        BorrowedRef cls = default,
        BorrowedRef dynamicClsGetter = default,
        bool isDirection = false,
        int persistent = PersistentMode.None,
        int sync = SyncMode.None
    )
        : base(new VectorType(cls, dynamicClsGetter), persistent, sync) => IsDirection = isDirection;

    [Py(Doc = "Whether the vector is a direction instead of a position. Only scripts use this value.")]
    public bool IsDirection { get; }
}
