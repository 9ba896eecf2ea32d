namespace Engine.Rendering;

/// <summary>
/// What a pipeline renders through. There is one stream of work: command buffers and renderer draws take effect in the
/// order of these calls.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public sealed partial class RenderContext
{
    readonly HashSet<(int Part, int Camera)> admitted = [];
    readonly HashSet<(int Part, int Camera)> rehearsed = [];

    /// <summary>
    /// The buffer that the running pass records into. Renderer draws first execute what it holds and has not run yet, so
    /// that recorded order is executed order.
    /// </summary>
    public CommandBuffer? PassBuffer { get; set; }

    /// <summary>Another number after each binding: who notes it can tell later whether his own still holds.</summary>
    public long TargetVersion => RenderTargets.Version;

    /// <summary>Neither the viewport nor the scissor keeps drawing to a part of what is bound.</summary>
    public bool DrawsToWholeTarget => RenderTargets.IsWhole;

    /// <summary>
    /// Grows whenever something is left out that the driver is not ready to draw, or has another look for now. Later frames complete it;
    /// whoever keeps what he draws has to draw it again.
    /// </summary>
    public long Missing => FirstDraws.Missing;

    /// <summary>Whoever draws now looks at <see cref="Missing"/> and draws all of it again, so that anything can be left out.</summary>
    public bool AnyCanBeMissing
    {
        get => FirstDraws.AnyCanBeMissing;
        set => FirstDraws.AnyCanBeMissing = value;
    }

    /// <summary>A part of the pipeline has been left out as it is new. It takes part once a rehearsal has gone well.</summary>
    internal bool HasNewParts { get; private set; }

    /// <summary>
    /// Whether a feature, a configuration or the like takes part in the pictures. One that first comes into use in mid-game does so when the
    /// driver is ready for all that it draws. Until then the pictures are made as if it was not there.
    /// </summary>
    /// <param name="isNeeded">There is no picture without it.</param>
    /// <param name="camera">The one whose pictures are meant, if the part draws other things for each. It is not noted which has had it.</param>
    public bool Admits(Object part, bool isNeeded = false, Camera? camera = null)
    {
        var use = (part.GetInstanceID(), camera?.GetInstanceID() ?? 0);
        if (FirstDraws.IsRehearsal)
            rehearsed.Add(use);
        else if (isNeeded || !FirstDraws.CanWait)
        {
            if (camera is null)
                admitted.Add(use);
        }
        else if (!admitted.Contains(use))
        {
            HasNewParts = true;
            return false;
        }
        return true;
    }

    /// <summary>What took part in earlier ones and does no more was perhaps never made ready.</summary>
    internal void BeginRehearsal() => rehearsed.Clear();

    internal void AdmitRehearsed()
    {
        admitted.UnionWith(rehearsed);
        HasNewParts = false;
    }

    public void Execute(CommandBuffer buffer) => buffer.Execute();

    /// <summary>The same: the device has one queue.</summary>
    public void ExecuteAsync(CommandBuffer buffer, QueuePriority priority)
    {
        _ = priority;
        Execute(buffer);
    }

    /// <summary>Ends a stretch of work. It has been handed to the device already.</summary>
    public void Submit() { }

    /// <summary>To be called by everything that draws without a command buffer, before it draws.</summary>
    internal void FlushPassBuffer() => PassBuffer?.Flush();
}
