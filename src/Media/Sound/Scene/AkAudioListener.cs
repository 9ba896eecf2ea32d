using Engine;
using Engine.Sound;

/// <summary>Ears: sounds are heard from the place of this object.</summary>
public sealed class AkAudioListener : Component
{
    /// <summary>The objects that hear whatever is not meant for others.</summary>
    public static IReadOnlyList<SceneObject> DefaultListeners =>
        SoundEngine.ListenerObject is { } listener && listener.Exists() ? [listener] : [];
}

/// <summary>An object that sounds come from. Others become known with their first sound.</summary>
public sealed class AkGameObj : Component
{
    /// <summary>Whether the default listener hears it. There is no other one, and the listener itself makes no sounds.</summary>
    public bool IsUsingDefaultListeners = true;

    public bool Register() => AkSoundEngine.RegisterGameObj(sceneObject);
}
