using Engine;
using Engine.Sound;

/// <summary>
/// Updates the sound engine in each frame, after all objects have moved. While the application is paused, the sound is paused as
/// well.
/// </summary>
[UpdateOrder(UpdateOrderAttribute.Followers + 1000)]
public sealed class AkInitializer : Component
{
    public override void OnCreate()
    {
        AkSoundEngine.SetCurrentLanguage(AkWwiseInitializationSettings.ActivePlatformSettings.initialLanguage);
        SoundOutput.Start();
    }

    public override void LateUpdate()
    {
        SoundEngine.Update();
        AkBankManager.UnloadPendingBanks();
    }

    public override void OnApplicationPause(bool paused) => SoundOutput.Mixer.IsSuspended = paused;
}

public static class AkSoundEngineController
{
    /// <summary>Ends all sounds and unloads all banks. Callbacks for the end of events are called.</summary>
    public static void Terminate()
    {
        SoundEngine.Clear();
        SoundLibrary.Clear();
    }
}
