using Modules.Walking;

namespace Modules.TileMesh.Movements;

/// <summary>The base class for the movements of a unit. A unit has at most one movement at a time.</summary>
abstract class Movement(TileMesh mesh, Unit unit)
{
    protected TileMesh Mesh { get; } = mesh;
    protected Grid Grid => Mesh.Grid;
    public Unit Unit { get; } = unit;

    public abstract UnitState State { get; }

    /// <summary>Gets the height of the unit above its path.</summary>
    public float HeightAbovePath { get; protected set; }

    /// <summary>
    /// Moves the unit. Returns null while the movement continues, otherwise how it has ended: arrived or stopped.
    /// </summary>
    public abstract MoveType? Advance(float milliseconds);
}
