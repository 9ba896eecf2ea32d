namespace Engine;

/// <summary>A bundle that is being opened in the background.</summary>
[ScriptApi]
public sealed class AssetBundleCreateRequest : AsyncOperation
{
    readonly Task<AssetBundle?> opening;

    internal AssetBundleCreateRequest(Func<AssetBundle?> open)
    {
        opening = Task.Run(open);
        opening.ContinueWith(_ => FinishingQueue.Add(Complete), TaskScheduler.Default);
    }

    /// <summary>The bundle, or null when there is none. Asking early waits for it.</summary>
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
