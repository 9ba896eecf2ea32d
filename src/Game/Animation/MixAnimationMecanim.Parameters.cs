using Engine;
using ScriptHost;

namespace VoskEngine;

// Methods that change the controller's parameters directly. Values that a hit reaction temporarily overrides are applied after
// the reaction.
public sealed partial class MixAnimationMecanim
{
    public void SetInteger(string key, int value)
    {
        if (HotFix.Replaces(39, this, key, value))
            return;
        animator!.SetInteger(key, value);
    }

    public void SetFloat(string key, float value)
    {
        if (HotFix.Replaces(40, this, key, value))
            return;
        if (isSpellPaused && key == SpellSpeedParameter)
            lastSpellSpeed = value;
        else
            animator!.SetFloat(key, value);
    }

    public void SetBool(string key, bool value)
    {
        if (HotFix.Replaces(41, this, key, value))
            return;
        animator!.SetBool(key, value);
    }

    /// <summary>
    /// Sets the time mode of the animator to a value of <see cref="AnimatorUpdateMode"/>. A hit reaction delays the change until
    /// its end.
    /// </summary>
    public void SetAnimatorUpdateMode(int mode)
    {
        if (HotFix.Replaces(91, this, mode))
            return;
        if (isSpellPaused)
            updateModeBeforeHit = (AnimatorUpdateMode)mode;
        else if (animator.Exists())
            animator.updateMode = (AnimatorUpdateMode)mode;
    }

    /// <summary>
    /// Sets how the animator behaves while no camera sees the character, as a value of <see cref="AnimatorCullingMode"/>.
    /// </summary>
    public void SetAnimatorCullingMode(int mode)
    {
        if (HotFix.Replaces(92, this, mode))
            return;
        if (animator.Exists())
            animator.cullingMode = (AnimatorCullingMode)mode;
    }

    /// <summary>
    /// Plays a state from a given time, which is a fraction of the clip from 0 to 1 or, if <paramref name="isNormalized"/> is
    /// false, a number of seconds.
    /// </summary>
    public void AnimatorPlay(string stateId, int layerId, float timeOffset, float speed = 1f, bool isNormalized = true)
    {
        if (HotFix.Replaces(93, this, stateId, layerId, timeOffset, speed, isNormalized))
            return;
        Play(stateId, layerId, timeOffset, speed, isNormalized);
    }

    public void SetAnimatorSpeed(float speed)
    {
        if (HotFix.Replaces(94, this, speed))
            return;
        animator!.speed = speed;
    }
}
