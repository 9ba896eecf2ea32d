using Engine;

namespace VoskEngine;

/// <summary>
/// Lets an effect go on as fast as the figure that it belongs to. Many begin in the very moment in which a blow lands and holds the figure,
/// and must not stand still with it for ever.
/// </summary>
sealed class FigurePace : Component
{
    [Stored]
    Animator? figure;

    /// <summary>The effect's own pace.</summary>
    [Stored]
    float own;

    ParticleSystem particles => field ??= GetComponent<ParticleSystem>()!;

    internal void Follow(Animator figure)
    {
        this.figure = figure;
        own = particles.main.simulationSpeed;
        Update();
    }

    public override void Update()
    {
        if (figure.Exists())
            particles.main.simulationSpeed = figure.speed == 1f ? own : figure.speed;
    }
}
