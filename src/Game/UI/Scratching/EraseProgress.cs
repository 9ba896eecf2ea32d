using Engine;
using Engine.Events;
using Engine.Rendering;

/// <summary>Called with the scratched fraction of a card, from 0 to 1.</summary>
public delegate void ProgressHandler(float progress);

/// <summary>
/// Measures the scratched fraction of a card while the player scratches it, and reports when the card is completely scratched or
/// restored.
/// </summary>
[ScriptApi]
public sealed class EraseProgress : Component
{
    /// <summary>
    /// The number of cells in each direction that the card is divided into. The GPU measures all cells in parallel. Each cell is
    /// a pixel: red is the scratched fraction, alpha is the weight of the cell.
    /// </summary>
    const int CellsPerSide = 16;

    static readonly Matrix4x4 fullProjection = Matrix4x4.Ortho(0f, 1f, 0f, 1f, -1f, 1f);

    public ScratchCard? Card;

    readonly CommandBuffer commandBuffer = new() { name = "EraseProgress" };
    ScratchCard.ScratchMode scratchMode;
    RenderTexture? renderPercent;
    Texture2D? resultTexture;
    Mesh? mesh;
    float currentProgress;
    bool isCompleted;

    /// <summary>Raised after each measurement with the scratched fraction, from 0 to 1.</summary>
    public event ProgressHandler? OnProgress;

    /// <summary>
    /// Raised when the card is completely scratched, or completely restored in the mode Restore. This requires a listener for
    /// <see cref="OnProgress"/>.
    /// </summary>
    public event ProgressHandler? OnCompleted;

    /// <summary>Returns the result of the last measurement, from 0 to 1.</summary>
    public float GetProgress() => currentProgress;

    /// <summary>Resumes the measurements of a completed card, so that <see cref="OnCompleted"/> can be raised again.</summary>
    public void ResetProgress() => isCompleted = false;

    public override void Start() => scratchMode = Card?.Mode ?? default;

    // LateUpdate runs after the cards have drawn the strokes of this frame.
    public override void LateUpdate()
    {
        if (!Card.Exists())
            return;
        if (Card.Mode != scratchMode)
        {
            scratchMode = Card.Mode;
            isCompleted = false;
        }
        if (Card.IsScratching && !isCompleted)
            UpdateProgress();
    }

    /// <summary>
    /// Measures the scratched fraction immediately. Does nothing after the card was completed, until
    /// <see cref="ResetProgress"/> is called or the mode changes.
    /// </summary>
    public void UpdateProgress()
    {
        if (isCompleted || !Card.Exists() || !Card.Progress.Exists() || !Card.RenderTexture.Exists())
            return;
        currentProgress = Measure(Card.Progress);
        if (OnProgress is null)
            return;
        Notify(OnProgress);
        if (currentProgress != (Card.Mode == ScratchCard.ScratchMode.Erase ? 1f : 0f))
            return;
        isCompleted = true;
        if (OnCompleted is null)
            return;
        Debug.Log("trace 0000");
        Notify(OnCompleted);
    }

    void Notify(ProgressHandler listeners) =>
        Listeners.Call(listeners, currentProgress, static (listener, progress) => listener(progress));

    float Measure(Material material)
    {
        renderPercent ??= new(CellsPerSide, CellsPerSide, 0, RenderTextureFormat.ARGBFloat) { name = "Progress" };
        resultTexture ??= new(CellsPerSide, CellsPerSide, GraphicsFormat.R32G32B32A32_SFloat);
        mesh ??= new()
        {
            name = "Progress",
            vertices = [new(0f, 0f, 0f), new(0f, 1f, 0f), new(1f, 1f, 0f), new(1f, 0f, 0f)],
            uv = [new(0f, 0f), new(0f, 1f), new(1f, 1f), new(1f, 0f)],
            triangles = [0, 1, 2, 2, 3, 0],
        };
        commandBuffer.Clear();
        commandBuffer.SetRenderTarget(renderPercent);
        commandBuffer.SetViewProjection(Matrix4x4.identity, fullProjection);
        commandBuffer.DrawMesh(mesh, Matrix4x4.identity, material);
        Graphics.ExecuteCommandBuffer(commandBuffer);

        RenderTexture? previousTarget = RenderTexture.active;
        RenderTexture.active = renderPercent;
        resultTexture.ReadPixels(new(0f, 0f, CellsPerSide, CellsPerSide));
        RenderTexture.active = previousTarget;

        double scratched = 0.0,
            total = 0.0;
        foreach (Color cell in resultTexture.GetPixels())
            (scratched, total) = (scratched + cell.r * cell.a, total + cell.a);
        return total > 0.0 ? (float)(scratched / total) : 0f;
    }

    protected override void DestroyCore()
    {
        base.DestroyCore();
        Destroy(renderPercent);
        Destroy(resultTexture);
        Destroy(mesh);
    }
}
