using Engine;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.NavMesh;

/// <summary>
/// The settings with which a script adds a unit, as a dict. Missing values are 0, and unknown keys are ignored.
/// </summary>
readonly struct UnitConfig
{
    public readonly long Id;
    public readonly Vector3 Position;
    public readonly Vector3 Direction;

    /// <summary>The distance that the unit moves per second.</summary>
    public readonly float Speed;

    /// <exception cref="PyError">A value has the wrong type.</exception>
    public UnitConfig(BorrowedRef dict)
    {
        if (!TypeChecks.Is(dict, TypeFlags.DictSubclass))
            throw new PyTypeMismatchException(dict, "dict");
        foreach (var (key, value) in new PyEntries(dict))
        {
            switch (TypeChecks.Is(key, TypeFlags.StringSubclass) ? FromPython.String(key) : "")
            {
                case "id":
                    Id = TypeChecks.Is(value, TypeFlags.IntSubclass)
                        ? FromPython.Int64(value)
                        : throw CreateTypeError("id", value);
                    break;
                case "x":
                    Position.x = ToFloat("x", value);
                    break;
                case "y":
                    Position.y = ToFloat("y", value);
                    break;
                case "z":
                    Position.z = ToFloat("z", value);
                    break;
                case "dir_x":
                    Direction.x = ToFloat("dir_x", value);
                    break;
                case "dir_y":
                    Direction.y = ToFloat("dir_y", value);
                    break;
                case "dir_z":
                    Direction.z = ToFloat("dir_z", value);
                    break;
                case "speed":
                    Speed = ToFloat("speed", value);
                    break;
                case "radius":
                    ToFloat("radius", value); // Only check the type, because units are points on the surface.
                    break;
            }
        }
    }

    static float ToFloat(string key, BorrowedRef value) =>
        TypeChecks.IsFloat(value) || TypeChecks.Is(value, TypeFlags.IntSubclass)
            ? FromPython.Single(value)
            : throw CreateTypeError(key, value);

    static PyError CreateTypeError(string key, BorrowedRef value) =>
        PyError.TypeError($"PyNavMesh_AddUnit {key} type error:{TypeNames.Of(value)}");
}
