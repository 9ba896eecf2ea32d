using AK.Wwise;
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// A stone that rises and sinks with a sound. The shader "Objects/FloatingStone" moves it with the property "_Blend", which is 1
/// at the bottom and 0 at the top. A request during the opposite movement is executed afterwards.
/// </summary>
[ScriptApi]
public sealed class StoneFloatingHelper : Component
{
    const string SoundEventPrefix = "EFT_DazozAvo_BridgeFloatStone_";
    const int StopTransition = 300;

    static readonly int blendId = Shader.PropertyToID("_Blend");

    /// <summary>The fraction of the distance that the stone moves per second.</summary>
    [Stored]
    float speed = 1f;
    Material? material;
    bool needRise;
    bool needDecline;
    float blend;
    uint soundPlayingID;

    /// <summary>Gets or sets whether the stone is rising.</summary>
    public bool rise { get; set; }

    /// <summary>Gets or sets whether the stone is sinking.</summary>
    public bool decline { get; set; }

    /// <summary>Gets or sets whether the stone moves without a sound.</summary>
    [Stored]
    public bool m_isDisableSound { get; set; }

    static WwiseAudioManager WwiseAudioManager => AK.Wwise.WwiseAudioManager.Instance;

    public override void OnCreate()
    {
        if (HotFix.Replaces(871, this))
            return;
        material = GetComponent<MeshRenderer>()?.material;
        material?.SetFloat(blendId, 1f);
    }

    public override void Update()
    {
        if (HotFix.Replaces(872, this))
            return;
        float step = speed * Time.deltaTime;
        if (decline)
        {
            SetBlend(blend + step);
            if (blend >= 1f)
                (rise, decline, needRise) = (needRise, false, false);
        }
        if (rise)
        {
            SetBlend(blend - step);
            if (blend <= 0f)
                (decline, rise, needDecline) = (needDecline, false, false);
        }
    }

    /// <summary>Lets the stone rise. Returns false if it is still sinking; it then rises afterwards.</summary>
    public bool RiseStone()
    {
        if (HotFix.Replaces(873, out bool result, this))
            return result;
        if (decline)
        {
            needRise = true;
            return false;
        }
        (decline, rise, blend) = (false, true, 1f);
        PlaySound(true);
        return true;
    }

    /// <summary>Lets the stone sink. Returns false if it is still rising; it then sinks afterwards.</summary>
    public bool DeclineStone()
    {
        if (HotFix.Replaces(874, out bool result, this))
            return result;
        if (rise)
        {
            needDecline = true;
            return false;
        }
        (rise, decline, blend) = (false, true, 0f);
        PlaySound(false);
        return true;
    }

    /// <summary>Cancels the movement that would follow the current one.</summary>
    [NoVAzaviz]
    public void CancelQueued() => needRise = needDecline = false;

    [NoVAzaviz]
    public void PlaySound(bool isRaise)
    {
        if (HotFix.Replaces(890, this, isRaise) || m_isDisableSound)
            return;
        if (soundPlayingID != AK.Wwise.WwiseAudioManager.InValidPlayingID)
            WwiseAudioManager.StopPlayingID(soundPlayingID, StopTransition);
        uint playingID = WwiseAudioManager.PlaySound(
            SoundEventPrefix + (isRaise ? "Raise" : "Fall"),
            sceneObject,
            0,
            (uint)AkCallbackType.AK_EndOfEvent,
            OnSoundEnd
        );
        if (playingID != AK.Wwise.WwiseAudioManager.InValidPlayingID)
            soundPlayingID = playingID;
    }

    [NoVAzaviz]
    public void OnSoundEnd(object? obj, AkCallbackType inType, AkCallbackInfo? inInfo)
    {
        if (HotFix.Replaces(891, this, obj, inType, inInfo))
            return;
        if (
            inType == AkCallbackType.AK_EndOfEvent
            && inInfo is AkEventCallbackInfo eventInfo
            && eventInfo.playingID == soundPlayingID
        )
            soundPlayingID = AK.Wwise.WwiseAudioManager.InValidPlayingID;
    }

    void SetBlend(float value)
    {
        blend = Mathf.Clamp01(value);
        material?.SetFloat(blendId, blend);
    }
}
