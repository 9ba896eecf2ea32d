using AK.Wwise;
using Engine;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

// What the clips call. Their texts have several parts, with "|" between them.
public sealed partial class SimpleAnimator
{
    /// <param name="effectPath">The path of an effect and, if it is not to be at the model's feet, a bone or "Camera".</param>
    public void playeffect(string effectPath)
    {
        if (HotFix.Replaces(397, this, effectPath))
            return;
        string[] parts = effectPath.Split('|');
        var effects = EffectManager.GetInstance();
        int id = effects.GenerateEffectId();
        effects.CreateEffectCS(parts[0], Show, null, id, false);

        void Show(object? effect)
        {
            if (!this.Exists())
            {
                effects.DestroyEffectById(id);
                return;
            }
            Place((SceneObject)effect!, parts, sceneObject.GetBoneTransform);
        }
    }

    /// <param name="effectPath">Anything, the sound, and the state and the name of a switch that it asks for.</param>
    public void playsound(string effectPath)
    {
        if (HotFix.Replaces(398, this, effectPath))
            return;
        string[] parts = effectPath.Split('|');
        WwiseAudioManager.Instance.SetSwitch(parts[3], parts[2], sceneObject);
        WwiseAudioManager.Instance.PlaySound(parts[1], sceneObject, 0, 0, null);
    }
}
