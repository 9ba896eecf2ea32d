using Interpreter.Binding;

namespace Modules.XField;

/// <summary>The names of the events for which scripts can register callbacks.</summary>
[PyType("xfield.DynamicDictEvent")]
public sealed partial class DynamicDictEvent
{
    /// <summary>(key)</summary>
    [Py("ADD_ITEM")]
    public const string AddItem = "__field_add_item__";

    /// <summary>(key, old value)</summary>
    [Py("DEL_ITEM")]
    public const string DelItem = "__field_del_item__";

    /// <summary>(key)</summary>
    [Py("CHANGE_ITEM")]
    public const string ChangeItem = "__field_change_item__";

    /// <summary>(name or key), with None for a list and for several changes that were loaded together.</summary>
    [Py("ANY_CHANGE")]
    public const string AnyChange = "__field_any_change__";
}
