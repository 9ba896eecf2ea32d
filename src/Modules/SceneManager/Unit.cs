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

    /// <summary>The part of the scene that holds it; null once it is deleted.</summary>
    public QuadTree? Node;

    /// <summary>Its index there.</summary>
    public int Index;
}
