using Engine;

namespace Pellix;

/// <summary>The settings of the game for the debug desk, see <see cref="API"/>.</summary>
public abstract class BaseSettings
{
    /// <summary>Gets the key with which the debug desk distinguishes games.</summary>
    public abstract string ProjectKey { get; }

    /// <summary>Gets the address of the debug desk, or an empty string if there is none.</summary>
    public abstract string ServiceUri { get; }

    /// <summary>Gets whether the debug desk may run commands.</summary>
    public abstract bool AllowsCommands { get; }

    public virtual string LogDirectory => Application.persistentDataPath;

    /// <summary>Gets the directory that the debug desk shows first.</summary>
    public virtual string FileStreamDirectory => Application.persistentDataPath;
}

public interface IScriptExecutor
{
    /// <summary>Runs a command. Must be called on the main thread.</summary>
    void ExecuteConsoleCommand(string command, out string result, out string error);
}

/// <summary>
/// The connection to a debug desk. This is a server through which developers inspect the running game: they run commands, read
/// and write files, and follow the log.
/// </summary>
public static class API
{
    const string PELLIX_RUNTIME_NAME = "PellixRuntime";

    /// <summary>
    /// Connects to the debug desk and keeps the connection open. Does nothing if the settings contain no address.
    /// </summary>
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
