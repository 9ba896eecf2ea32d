using Engine;

namespace VoskEngine;

/// <summary>
/// Plays an effect at the same speed as the character to which it belongs. The speed is updated in each frame, because many
/// effects start at the moment of a hit, which briefly stops the character.
/// </summary>
sealed class EffectSpeedSync : Component
{
    [Stored]
    Animator? figure;

    /// <summary>The original simulation speed of the effect.</summary>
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
