using Engine;

namespace Modules.SceneManager;

/// <summary>A unit in the scene, a circle on the ground.</summary>
sealed class Unit(UnitConfig config)
{
    public readonly long Id = config.Id;
    public readonly long CollideMask = config.CollideMask;
    public readonly float Radius = config.Radius;
    public Vector3 Position = config.Position;
    public Vector3 Direction = config.Direction;

    /// <summary>The node of the quadtree that contains the unit, or null if the unit is deleted.</summary>
    public QuadTree? Node;

    /// <summary>The index of the unit in its node.</summary>
    public int Index;
}
