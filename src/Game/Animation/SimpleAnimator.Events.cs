using AK.Wwise;
using Engine;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

// Effects and sounds that are started by animation events. The event's text contains fields separated by "|".
public sealed partial class SimpleAnimator
{
    /// <summary>Plays an effect.</summary>
    /// <param name="effectPath">
    /// The path of the effect, optionally followed by "|" and a bone name or "Camera". By default, the effect is attached to the
    /// model's root.
    /// </param>
    public void playeffect(string effectPath)
    {
        if (HotFix.Replaces(397, this, effectPath))
            return;
        string[] parts = effectPath.Split('|');
        var effectManager = EffectManager.GetInstance();
        int id = effectManager.GenerateEffectId();
        effectManager.CreateEffectCS(parts[0], OnEffectCreated, null, id, false);

        void OnEffectCreated(object? effect)
        {
            if (!this.Exists())
            {
                effectManager.DestroyEffectById(id);
                return;
            }
            AttachEffect((SceneObject)effect!, parts, sceneObject.GetBoneTransform);
        }
    }

    /// <summary>Plays a sound at the position of the model.</summary>
    /// <param name="effectPath">
    /// Four fields separated by "|": an ignored field, the name of the sound event, and the value and the group of a sound
    /// switch that is set before the sound starts.
    /// </param>
    public void playsound(string effectPath)
    {
        if (HotFix.Replaces(398, this, effectPath))
            return;
        string[] parts = effectPath.Split('|');
        WwiseAudioManager.Instance.SetSwitch(parts[3], parts[2], sceneObject);
        WwiseAudioManager.Instance.PlaySound(parts[1], sceneObject, 0, 0, null);
    }
}
