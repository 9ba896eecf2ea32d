using Modules.Walking;

namespace Modules.TileMesh.Movements;

/// <summary>What moves a unit at present.</summary>
abstract class Movement(TileMesh mesh, Unit unit)
{
    protected TileMesh Mesh { get; } = mesh;
    protected Grid Grid => Mesh.Grid;
    public Unit Unit { get; } = unit;

    public abstract UnitState State { get; }

    /// <summary>How high the unit flies above its way.</summary>
    public float Lift { get; protected set; }

    /// <summary>Moves the unit on. Null while there is more to come, else how it has ended: arrived or stopped.</summary>
    public abstract MoveType? Advance(float milliseconds);
}
