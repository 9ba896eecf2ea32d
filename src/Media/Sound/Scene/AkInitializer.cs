using Engine;
using Engine.Sound;

/// <summary>
/// Runs the sound engine: each frame, after everything has moved, it tells of what has ended and where sounds come from now. While
/// the program is paused nothing is heard, and everything goes on where it was.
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
        AkBankManager.DoUnloadBanks();
    }

    public override void OnApplicationPause(bool paused) => SoundOutput.Mixer.IsSuspended = paused;
}

public static class AkSoundEngineController
{
    /// <summary>Ends all sounds and lets go of the banks. Whoever waits for a sound hears of its end.</summary>
    public static void Terminate()
    {
        SoundEngine.Clear();
        SoundLibrary.Clear();
    }
}
