namespace Engine;

/// <summary>How particles change while they live; 0 is their birth and 1 their end.</summary>
[ScriptApi]
[Stored]
public sealed class ParticleLooks
{
    /// <summary>The share of its first size that a particle has.</summary>
    public AnimationCurve size = AnimationCurve.Constant(1f);

    /// <summary>What the first colour is multiplied by.</summary>
    public Gradient color = new();

    /// <summary>The columns and rows of pictures in the material's texture, from its upper left corner on.</summary>
    public Vector2Int tiles = Vector2Int.one;

    /// <summary>How often the pictures run through in a life; 0 gives each particle one of them for good.</summary>
    public float tileCycles = 1f;

    /// <summary>How much longer a particle gets in its direction for each unit a second; 0 keeps it square and turned to the eye.</summary>
    public float stretch;
}
