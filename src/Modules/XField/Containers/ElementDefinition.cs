using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>
/// Finds the definition of the elements in the class of a dict or list, and caches the definition as long as it exists.
/// </summary>
struct ElementDefinition
{
    PyWeakRef<Field> cachedField;

    public Field Get(ComplexDataType container) => cachedField.Target ?? Find(container);

    unsafe Field Find(ComplexDataType container)
    {
        using NewRef self = ToPython.Value(container);
        BorrowedRef type = ObjectMemory.Type(self.Borrow());
        fixed (byte* name = "__child__"u8)
        {
            using NewRef child = CPython.PyObject_GetAttrString(type, name);
            if (child.IsNull)
                CPython.PyErr_Clear();
            Field field =
                (child.IsNull ? null : Field.FromValue(child.Borrow()))
                ?? throw PyError.TypeError($"{DisplayNames.OfType(type)} needs a __child__ that is a ChildField");
            cachedField = new(field);
            return field;
        }
    }
}
