using Engine;

namespace VoskEngine;

/// <summary>
/// Plays an effect at the same speed as the character to which it belongs. The speed is updated in each frame, because many
/// effects start at the moment of a hit, which briefly stops the character.
/// </summary>
sealed class EffectSpeedSync : Component
{
    [Stored("figure")]
    Animator? animator;

    /// <summary>The original simulation speed of the effect.</summary>
    [Stored("own")]
    float originalSpeed;

    ParticleSystem particles => field ??= GetComponent<ParticleSystem>()!;

    internal void Follow(Animator animator)
    {
        this.animator = animator;
        originalSpeed = particles.main.simulationSpeed;
        Update();
    }

    public override void Update()
    {
        if (animator.Exists())
            particles.main.simulationSpeed = animator.speed == 1f ? originalSpeed : animator.speed;
    }
}
