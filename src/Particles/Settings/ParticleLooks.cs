namespace Engine;

/// <summary>
/// The settings for the appearance of particles over their lifetime. Curves and gradients run from birth (0) to end (1).
/// </summary>
[ScriptApi]
[Stored]
public sealed class ParticleLooks
{
    /// <summary>The size factor, relative to the start size.</summary>
    public AnimationCurve size = AnimationCurve.Constant(1f);

    /// <summary>The color by which the start color is multiplied.</summary>
    public Gradient color = new();

    /// <summary>The number of columns and rows in the sprite sheet of the material. The first tile is at the top left.</summary>
    public Vector2Int tiles = Vector2Int.one;

    /// <summary>
    /// The number of times that the sprite sheet is played during the lifetime. 0 gives each particle a random tile.
    /// </summary>
    public float tileCycles = 1f;

    /// <summary>The additional length per unit of speed, in the direction of movement. 0 keeps particles square.</summary>
    public float stretch;
}
