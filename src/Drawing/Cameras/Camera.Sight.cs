namespace Engine;

// While another camera has the picture, this one sees nothing.
public sealed partial class Camera : IStoreHooks
{
    [Stored]
    bool isBlind;

    /// <summary>What is seen again afterwards.</summary>
    [Stored]
    LayerMask sight;

    /// <summary>Takes away all layers, until <see cref="GiveSight"/>.</summary>
    [NoVAzaviz]
    public void TakeSight()
    {
        if (!isBlind)
            sight = cullingMask;
        (isBlind, cullingMask) = (true, default);
    }

    [NoVAzaviz]
    public void GiveSight()
    {
        if (isBlind)
            (isBlind, cullingMask) = (false, sight);
    }

    void IStoreHooks.BeforeStoring() { }

    /// <summary>Whoever gives the camera its sight back knows nothing of its copies.</summary>
    void IStoreHooks.AfterLoading() => GiveSight();
}
