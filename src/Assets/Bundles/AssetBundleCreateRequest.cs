namespace Engine;

/// <summary>An operation that opens a bundle in the background.</summary>
[ScriptApi]
public sealed class AssetBundleCreateRequest : AsyncOperation
{
    readonly Task<AssetBundle?> openTask;

    internal AssetBundleCreateRequest(Func<AssetBundle?> open)
    {
        openTask = Task.Run(open);
        openTask.ContinueWith(_ => CompletionQueue.Add(Complete), TaskScheduler.Default);
    }

    /// <summary>Gets the bundle, or null if it could not be opened. Waits for the operation if it is not done yet.</summary>
    public AssetBundle? assetBundle
    {
        get
        {
            Complete();
            return openTask.Result;
        }
    }

    void Complete()
    {
        if (isDone)
            return;
        openTask.Result?.Register();
        Finish();
    }
}
