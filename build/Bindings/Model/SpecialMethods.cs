using Interpreter.CApi;

namespace Bindings.Model;

/// <summary>The signatures with which the interpreter calls special methods.</summary>
enum SlotSignature
{
    /// <summary>(self) -> value</summary>
    Unary,

    /// <summary>(self) -> bool</summary>
    Truth,

    /// <summary>(self) -> number</summary>
    Integer,

    /// <summary>(self, key) -> value</summary>
    Item,

    /// <summary>(self, key, value or null to delete)</summary>
    SetItem,

    /// <summary>(self, value) -> bool</summary>
    Contains,

    /// <summary>(self, arguments, keywords) -> value</summary>
    Call,

    /// <summary>(self, arguments, keywords)</summary>
    Init,

    /// <summary>(left, right) -> value; either operand may be of the type</summary>
    Binary,

    /// <summary>(self, other, operation) -> value</summary>
    Compare,

    /// <summary>(self, instance or null, type of the instance) -> value</summary>
    DescriptorGet,

    /// <summary>(self, instance, value or null to delete)</summary>
    DescriptorSet,

    /// <summary>A native signature. Such methods are always written by hand.</summary>
    Native,
}

/// <summary>The special methods of Python that have a slot in a type, and the C# operators that implement them.</summary>
static class SpecialMethods
{
    /// <summary>The slot number and the signature of each special method.</summary>
    static readonly Dictionary<string, (int Slot, SlotSignature Shape)> slots = new()
    {
        ["__neg__"] = (SlotId.Negative, SlotSignature.Unary),
        ["__pos__"] = (SlotId.Positive, SlotSignature.Unary),
        ["__abs__"] = (SlotId.Absolute, SlotSignature.Unary),
        ["__invert__"] = (SlotId.Invert, SlotSignature.Unary),
        ["__int__"] = (SlotId.Int, SlotSignature.Unary),
        ["__float__"] = (SlotId.Float, SlotSignature.Unary),
        ["__index__"] = (SlotId.Index, SlotSignature.Unary),
        ["__repr__"] = (SlotId.Repr, SlotSignature.Unary),
        ["__str__"] = (SlotId.Str, SlotSignature.Unary),
        ["__iter__"] = (SlotId.Iterate, SlotSignature.Unary),
        ["__bool__"] = (SlotId.Bool, SlotSignature.Truth),
        ["__len__"] = (SlotId.Length, SlotSignature.Integer),
        ["__hash__"] = (SlotId.Hash, SlotSignature.Integer),
        ["__getitem__"] = (SlotId.Subscript, SlotSignature.Item),
        ["__setitem__"] = (SlotId.AssignSubscript, SlotSignature.SetItem),
        ["__delitem__"] = (SlotId.AssignSubscript, SlotSignature.SetItem),
        ["__contains__"] = (SlotId.SequenceContains, SlotSignature.Contains),
        ["__call__"] = (SlotId.Call, SlotSignature.Call),
        ["__init__"] = (SlotId.Init, SlotSignature.Init),
        ["__get__"] = (SlotId.DescriptorGet, SlotSignature.DescriptorGet),
        ["__set__"] = (SlotId.DescriptorSet, SlotSignature.DescriptorSet),
        ["__setattr__"] = (SlotId.SetAttribute, SlotSignature.Native),
        ["__traverse__"] = (SlotId.Traverse, SlotSignature.Native),
        ["__clear__"] = (SlotId.Clear, SlotSignature.Native),
        ["__dealloc__"] = (SlotId.Dealloc, SlotSignature.Native),
        ["__lt__"] = (SlotId.RichCompare, SlotSignature.Compare),
        ["__le__"] = (SlotId.RichCompare, SlotSignature.Compare),
        ["__eq__"] = (SlotId.RichCompare, SlotSignature.Compare),
        ["__ne__"] = (SlotId.RichCompare, SlotSignature.Compare),
        ["__gt__"] = (SlotId.RichCompare, SlotSignature.Compare),
        ["__ge__"] = (SlotId.RichCompare, SlotSignature.Compare),
    };

    static readonly Dictionary<string, (string Method, string Token)> operators = new()
    {
        ["op_Addition"] = ("__add__", "+"),
        ["op_Subtraction"] = ("__sub__", "-"),
        ["op_Multiply"] = ("__mul__", "*"),
        ["op_Division"] = ("__truediv__", "/"),
        ["op_Modulus"] = ("__mod__", "%"),
        ["op_BitwiseAnd"] = ("__and__", "&"),
        ["op_BitwiseOr"] = ("__or__", "|"),
        ["op_ExclusiveOr"] = ("__xor__", "^"),
        ["op_LeftShift"] = ("__lshift__", "<<"),
        ["op_RightShift"] = ("__rshift__", ">>"),
        ["op_UnaryNegation"] = ("__neg__", "-"),
        ["op_UnaryPlus"] = ("__pos__", "+"),
        ["op_OnesComplement"] = ("__invert__", "~"),
        ["op_Equality"] = ("__eq__", "=="),
        ["op_Inequality"] = ("__ne__", "!="),
        ["op_LessThan"] = ("__lt__", "<"),
        ["op_LessThanOrEqual"] = ("__le__", "<="),
        ["op_GreaterThan"] = ("__gt__", ">"),
        ["op_GreaterThanOrEqual"] = ("__ge__", ">="),
    };

    static SpecialMethods()
    {
        foreach (
            var (name, slot) in new[]
            {
                ("add", SlotId.Add),
                ("sub", SlotId.Subtract),
                ("mul", SlotId.Multiply),
                ("truediv", SlotId.TrueDivide),
                ("floordiv", SlotId.FloorDivide),
                ("mod", SlotId.Remainder),
                ("divmod", SlotId.DivMod),
                ("and", SlotId.And),
                ("or", SlotId.Or),
                ("xor", SlotId.Xor),
                ("lshift", SlotId.LeftShift),
                ("rshift", SlotId.RightShift),
            }
        )
        {
            slots.Add($"__{name}__", (slot, SlotSignature.Binary));
            slots.Add($"__r{name}__", (slot, SlotSignature.Binary));
        }
    }

    public static (int Slot, SlotSignature Shape)? Find(string name) => slots.TryGetValue(name, out var slot) ? slot : null;

    /// <summary>
    /// Determines whether the method is called with its object on the right side of the operator, as "__radd__" is.
    /// </summary>
    public static bool IsReflected(string name) => name[2] == 'r' && slots.ContainsKey("__" + name.Substring(3));

    /// <summary>Returns the special method and the C# token for an operator method such as op_Addition.</summary>
    public static (string Method, string Token)? FindOperator(string method) =>
        operators.TryGetValue(method, out var result) ? result : null;
}
