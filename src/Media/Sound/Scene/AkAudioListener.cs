using Engine;
using Engine.Sound;

/// <summary>
/// Marks the object that hears the sounds. The component has no effect itself: <see cref="AkSoundEngine.AddDefaultListener"/>
/// sets the listener.
/// </summary>
public sealed class AkAudioListener : Component
{
    /// <summary>Gets a list with the current listener, which is empty if there is none.</summary>
    public static IReadOnlyList<SceneObject> DefaultListeners =>
        SoundEngine.ListenerObject is { } listener && listener.Exists() ? [listener] : [];
}

/// <summary>
/// Allows scripts to register an object as a source of sounds. Other objects are registered when they play their first sound.
/// </summary>
public sealed class AkGameObj : Component
{
    /// <summary>Has no effect, because there is only one listener.</summary>
    public bool IsUsingDefaultListeners = true;

    public bool Register() => AkSoundEngine.RegisterGameObj(sceneObject);
}
