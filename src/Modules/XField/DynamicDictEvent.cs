using Interpreter.Binding;

namespace Modules.XField;

/// <summary>The names of the events for which scripts can register callbacks.</summary>
[PyType("xfield.DynamicDictEvent")]
public sealed partial class DynamicDictEvent
{
    /// <summary>An entry was added. The argument is its key.</summary>
    [Py("ADD_ITEM")]
    public const string AddItem = "__field_add_item__";

    /// <summary>An entry was removed. The arguments are its key and its old value.</summary>
    [Py("DEL_ITEM")]
    public const string DelItem = "__field_del_item__";

    /// <summary>An entry was changed. The argument is its key.</summary>
    [Py("CHANGE_ITEM")]
    public const string ChangeItem = "__field_change_item__";

    /// <summary>
    /// Any value was changed. The argument is its name or key, or None for a list and for several changes that were loaded
    /// together.
    /// </summary>
    [Py("ANY_CHANGE")]
    public const string AnyChange = "__field_any_change__";
}
