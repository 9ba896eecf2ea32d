using Engine;

namespace Pellix;

/// <summary>What the client does for the desk differs from game to game: where it is, and how commands run.</summary>
public abstract class BaseSettings
{
    /// <summary>By which the desk tells games apart.</summary>
    public abstract string ProjectKey { get; }

    /// <summary>The address of the desk; empty for none.</summary>
    public abstract string ServiceUri { get; }

    /// <summary>Whether the desk may run commands.</summary>
    public abstract bool AllowsCommands { get; }

    public virtual string LogDirectory => Application.persistentDataPath;

    /// <summary>The folder that the desk begins with.</summary>
    public virtual string FileStreamDirectory => Application.persistentDataPath;
}

public interface IScriptExecutor
{
    /// <summary>Runs a command. For the main thread.</summary>
    void ExecuteConsoleCommand(string command, out string result, out string error);
}

/// <summary>
/// A desk from which developers look into the running game: it runs commands, reads and writes files and follows the log.
/// </summary>
public static class API
{
    const string PELLIX_RUNTIME_NAME = "PellixRuntime";

    /// <summary>Connects to the desk, once, and keeps at it. Without an address nothing happens.</summary>
    public static void Start(BaseSettings? settings, IScriptExecutor? scriptExecutor)
    {
        if (settings is null)
        {
            Debug.LogError("Pellix settings cannot be null");
            return;
        }
        if (settings.ServiceUri == "")
            return;
        if (SceneObject.Find(PELLIX_RUNTIME_NAME) is not null)
        {
            Debug.LogWarning("Pellix is already running, cannot start a new instance..");
            return;
        }
        var holder = new SceneObject(PELLIX_RUNTIME_NAME);
        Engine.Object.DontDestroyOnLoad(holder);
        holder.AddComponent<PellixClient>().InitConnection(settings, scriptExecutor);
    }
}
