namespace Engine;

/// <summary>An operation that opens a bundle in the background.</summary>
[ScriptApi]
public sealed class AssetBundleCreateRequest : AsyncOperation
{
    readonly Task<AssetBundle?> opening;

    internal AssetBundleCreateRequest(Func<AssetBundle?> open)
    {
        opening = Task.Run(open);
        opening.ContinueWith(_ => FinishingQueue.Add(Complete), TaskScheduler.Default);
    }

    /// <summary>Gets the bundle, or null if it could not be opened. Waits for the operation if it is not done yet.</summary>
    public AssetBundle? assetBundle
    {
        get
        {
            Complete();
            return opening.Result;
        }
    }

    void Complete()
    {
        if (isDone)
            return;
        opening.Result?.Register();
        Finish();
    }
}
