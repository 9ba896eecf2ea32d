using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>
/// Finds the definition of the elements in the class of a dict or list, and caches it until the class has another one.
/// </summary>
struct ElementDefinition
{
    PyWeak<Field> known;

    public Field Of(ComplexDataType container) => known.Target ?? Find(container);

    unsafe Field Find(ComplexDataType container)
    {
        using NewRef self = ToPython.Value(container);
        BorrowedRef type = InPlace.Type(self.Borrow());
        fixed (byte* name = "__child__"u8)
        {
            using NewRef child = CPython.PyObject_GetAttrString(type, name);
            if (child.IsNull)
                CPython.PyErr_Clear();
            Field found =
                (child.IsNull ? null : Field.Find(child.Borrow()))
                ?? throw PyError.TypeError($"{Names.OfType(type)} needs a __child__ that is a ChildField");
            known = new(found);
            return found;
        }
    }
}
