using Engine;

namespace VoskEngine;

/// <summary>The particle systems of an effect.</summary>
sealed class EffectParticles
{
    readonly ParticleSystem[] systems;

    /// <summary>The particle systems whose existing particles remain when the effect is stopped.</summary>
    readonly ParticleSystem[] persistentSystems = [];

    public EffectParticles(SceneObject effect)
    {
        systems = effect.GetActiveComponents<ParticleSystem>();
        if (effect.GetActiveComponents<EffectStopParams>() is [var stopParams, ..])
        {
            persistentSystems = stopParams.sceneObject.GetActiveComponents<ParticleSystem>();
            DelayTime = stopParams.delayTime;
        }
        foreach (ParticleSystem system in systems)
        {
            LifeTime = Math.Max(LifeTime, system.main.duration);
            IsLoop |= system.main.loop;
        }
    }

    /// <summary>Gets the time in seconds that the effect needs to fade out after it was stopped.</summary>
    public float DelayTime { get; }

    /// <summary>Gets the longest duration of the particle systems in seconds.</summary>
    public float LifeTime { get; }

    /// <summary>Gets whether the effect plays until it is stopped.</summary>
    public bool IsLoop { get; }

    public bool IsPlaying
    {
        get
        {
            foreach (ParticleSystem system in systems)
                if (system.Exists() && system.isPlaying)
                    return true;
            return false;
        }
    }

    public void Restart()
    {
        foreach (ParticleSystem system in systems)
            if (system.Exists())
            {
                system.Stop(withChildren: false);
                system.Play(withChildren: false);
            }
    }

    /// <summary>Stops all particle systems.</summary>
    /// <param name="immediately">
    /// Whether to remove all existing particles. Otherwise, the particles of <see cref="persistentSystems"/> remain.
    /// </param>
    public void Stop(bool immediately)
    {
        foreach (ParticleSystem system in systems)
            if (system.Exists() && !system.isStopped)
            {
                bool keepsParticles = !immediately && Array.IndexOf(persistentSystems, system) >= 0;
                system.Stop(withChildren: false, keepsParticles ? ParticleStop.Emitting : ParticleStop.EmittingAndClear);
            }
    }

    public void SetSpeed(float speed)
    {
        foreach (ParticleSystem system in systems)
            if (system.Exists())
                system.main.simulationSpeed = speed;
    }
}
