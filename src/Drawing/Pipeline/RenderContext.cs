namespace Engine.Rendering;

/// <summary>
/// The interface between a render pipeline and the graphics device. Command buffers and draws of renderers take effect in the
/// order of the calls.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public sealed partial class RenderContext
{
    readonly HashSet<(int Feature, int Camera)> includedFeatures = [];
    readonly HashSet<(int Feature, int Camera)> warmedUpFeatures = [];

    /// <summary>
    /// Gets or sets the command buffer of the current pass. Before renderers are drawn, its pending commands are executed, so
    /// that the recorded order is kept.
    /// </summary>
    public CommandBuffer? PassBuffer { get; set; }

    /// <summary>
    /// Gets a number that changes whenever render targets are bound. Callers can use it to check whether their targets are still
    /// bound.
    /// </summary>
    public long TargetVersion => RenderTargets.Version;

    /// <summary>
    /// Gets whether draws can reach the whole target, because neither the viewport nor the scissor restricts them.
    /// </summary>
    public bool CoversFullTarget => RenderTargets.CoversFullTarget;

    /// <summary>
    /// Gets a counter that increases whenever a draw is skipped or drawn with a substitute, because the driver is not ready for
    /// it. Later frames are complete. Callers that keep the result of their draws must repeat them.
    /// </summary>
    public long MissingDraws => DriverWarmUp.MissingDraws;

    /// <summary>
    /// Gets or sets whether all draws may be skipped, because the caller checks <see cref="MissingDraws"/> and repeats them.
    /// </summary>
    public bool CanSkipAnyDraw
    {
        get => DriverWarmUp.CanSkipAnyDraw;
        set => DriverWarmUp.CanSkipAnyDraw = value;
    }

    /// <summary>Gets whether a new feature was excluded from rendering. It is included after a successful warm-up run.</summary>
    internal bool HasExcludedFeatures { get; private set; }

    /// <summary>
    /// Returns whether a feature or configuration takes part in rendering. If it is first used during the game, it is excluded
    /// until the driver is ready for everything that it draws.
    /// </summary>
    /// <param name="isRequired">Whether rendering is impossible without the feature. It is then included immediately.</param>
    /// <param name="camera">The camera, if the feature draws different things for each camera.</param>
    public bool IsIncluded(Object feature, bool isRequired = false, Camera? camera = null)
    {
        var key = (feature.GetInstanceID(), camera?.GetInstanceID() ?? 0);
        if (DriverWarmUp.IsWarmUpRun)
            warmedUpFeatures.Add(key);
        else if (isRequired || !DriverWarmUp.CanSkipDraws)
        {
            if (camera is null)
                includedFeatures.Add(key);
        }
        else if (!includedFeatures.Contains(key))
        {
            HasExcludedFeatures = true;
            return false;
        }
        return true;
    }

    /// <summary>
    /// Clears the list of features that earlier warm-up runs used, because the driver may never have been prepared for them.
    /// </summary>
    internal void BeginWarmUp() => warmedUpFeatures.Clear();

    /// <summary>Includes the features of the last warm-up run in rendering.</summary>
    internal void IncludeWarmedUpFeatures()
    {
        includedFeatures.UnionWith(warmedUpFeatures);
        HasExcludedFeatures = false;
    }

    public void Execute(CommandBuffer buffer) => buffer.Execute();

    /// <summary>Executes the buffer immediately, because all commands run in one queue.</summary>
    public void ExecuteAsync(CommandBuffer buffer, QueuePriority priority)
    {
        _ = priority;
        Execute(buffer);
    }

    /// <summary>Does nothing, because commands are submitted immediately.</summary>
    public void Submit() { }

    /// <summary>
    /// Executes the pending commands of <see cref="PassBuffer"/>. Must be called before all draws that do not use this buffer.
    /// </summary>
    internal void FlushPassBuffer() => PassBuffer?.Flush();
}
