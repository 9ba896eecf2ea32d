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

    /// <summary>The speed per second.</summary>
    public readonly float Speed;

    /// <exception cref="PyError">A value has the wrong type.</exception>
    public UnitConfig(BorrowedRef dict)
    {
        if (!Kinds.Is(dict, TypeFlags.DictSubclass))
            throw new PyMisfit(dict, "dict");
        foreach (var (key, value) in new PyEntries(dict))
        {
            switch (Kinds.Is(key, TypeFlags.StringSubclass) ? FromPython.String(key) : "")
            {
                case "id":
                    Id = Kinds.Is(value, TypeFlags.IntSubclass) ? FromPython.Int64(value) : throw WrongType("id", value);
                    break;
                case "x":
                    Position.x = Float("x", value);
                    break;
                case "y":
                    Position.y = Float("y", value);
                    break;
                case "z":
                    Position.z = Float("z", value);
                    break;
                case "dir_x":
                    Direction.x = Float("dir_x", value);
                    break;
                case "dir_y":
                    Direction.y = Float("dir_y", value);
                    break;
                case "dir_z":
                    Direction.z = Float("dir_z", value);
                    break;
                case "speed":
                    Speed = Float("speed", value);
                    break;
                case "radius":
                    Float("radius", value); // Only check the type, because units are points on the surface.
                    break;
            }
        }
    }

    static float Float(string key, BorrowedRef value) =>
        Kinds.IsFloat(value) || Kinds.Is(value, TypeFlags.IntSubclass) ? FromPython.Single(value) : throw WrongType(key, value);

    static PyError WrongType(string key, BorrowedRef value) =>
        PyError.TypeError($"PyNavMesh_AddUnit {key} type error:{TypeNames.Of(value)}");
}
