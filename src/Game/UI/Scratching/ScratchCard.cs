using Engine;
using Engine.Rendering;
using Engine.UI;

/// <summary>
/// Lets the player scratch off a surface with the mouse or up to ten fingers, or restore it. The material of the surface reads
/// the scratched area from a mask.
/// </summary>
[ScriptApi]
public sealed partial class ScratchCard : Component
{
    /// <summary>The divisor for the size of the mask.</summary>
    [ScriptApi]
    public enum Quality
    {
        High = 1,
        Medium = 2,
        Low = 4,
    }

    [ScriptApi]
    public enum ScratchMode
    {
        Erase = 0,
        Restore = 1,
    }

    const string MaskTexProperty = "_MaskTex";
    const string MainTexProperty = "_MainTex";
    const string SourceTexProperty = "_SourceTex";
    const string BlendOpShaderParam = "_BlendOpValue";

    // The blend operations of the brush, as shaders define them.
    const int BlendAdd = 0;
    const int BlendSubtract = 2;

    /// <summary>The camera for cards that are objects of the scene.</summary>
    public Camera? MainCamera;

    /// <summary>
    /// The camera for cards on the layers of the UI. It is not needed for UI elements, which use the camera of their canvas.
    /// </summary>
    public Camera? UICamera;

    /// <summary>The object with the surface: a renderer or a UI element.</summary>
    public Transform? Surface;
    public Quality RenderTextureQuality = Quality.High;

    /// <summary>The material that draws the brush. Its main texture is the shape of the brush.</summary>
    public Material? Eraser;

    /// <summary>The material with which <see cref="EraseProgress"/> measures the scratched fraction of the mask.</summary>
    public Material? Progress;

    /// <summary>The material of the surface.</summary>
    public Material? ScratchSurface;

    /// <summary>The mask: 0 where the surface is visible, 1 where it is scratched off.</summary>
    [NotStored]
    public RenderTexture? RenderTexture;

    /// <summary>The size of the brush as a multiple of its texture's size.</summary>
    public Vector2 BrushScale = Vector2.one;

    [Stored]
    ScratchMode _mode;

    readonly CommandBuffer commandBuffer = new() { name = "ScratchCard" };
    Vector2 imageSize;

    /// <summary>The value that fills the mask in the next update, or null.</summary>
    Color? pendingFill = Color.clear;

    public ScratchMode Mode
    {
        get => _mode;
        set
        {
            _mode = value;
            Eraser?.SetInt(BlendOpShaderParam, value == ScratchMode.Erase ? BlendAdd : BlendSubtract);
        }
    }

    public bool IsScratching => Array.Exists(fingers, finger => finger.IsScratching);

    public override void Start()
    {
        if (ScratchSurface?.GetTexture(MaskTexProperty) is RenderTexture mask && mask.Exists())
            SeparateMaterials();
        Mode = _mode;
        GetScratchBounds();
        CreateRenderTexture();
    }

    public override void Update()
    {
        UpdateInput();
        if (pendingFill is { } value)
            FillMask(value);
        for (int i = 0; i < fingers.Length; i++)
            if (fingers[i].IsScratching)
                Scratch(ref fingers[i]);
    }

    /// <summary>Ends all strokes, because the card does not notice fingers that are lifted while it is disabled.</summary>
    public override void OnDisable() => Array.Clear(fingers);

    /// <summary>Scratches off the entire surface immediately.</summary>
    public void FillInstantly() => FillMask(Color.white);

    /// <summary>Restores the entire surface immediately.</summary>
    public void ClearInstantly() => FillMask(Color.clear);

    /// <summary>Restores the entire surface in the next update.</summary>
    public void Clear() => pendingFill = Color.clear;

    /// <summary>Restores the surface and creates a new mask for its current size.</summary>
    public void Reset()
    {
        GetScratchBounds();
        CreateRenderTexture();
        Clear();
    }

    /// <summary>
    /// Creates separate materials for a copied card. With shared materials, both cards would display the same strokes.
    /// </summary>
    void SeparateMaterials()
    {
        Material sharedMaterial = ScratchSurface!;
        ScratchSurface = new(sharedMaterial);
        if (Eraser.Exists())
            Eraser = new(Eraser);
        if (Progress.Exists())
            Progress = new(Progress);
        if (Surface?.sceneObject.GetComponent<Graphic>() is { } element && element.material == sharedMaterial)
            element.material = ScratchSurface;
        else if (Surface?.sceneObject.GetComponent<Renderer>() is { } renderer && renderer.sharedMaterial == sharedMaterial)
            renderer.sharedMaterial = ScratchSurface;
    }

    /// <summary>Reads the size of the surface.</summary>
    void GetScratchBounds()
    {
        if (Surface?.sceneObject.GetComponent<Renderer>() is { } renderer)
        {
            Texture? texture = renderer.sharedMaterial?.mainTexture;
            imageSize = texture is null ? Vector2.one : new(texture.width, texture.height);
        }
        else if (Surface is RectTransform element)
            imageSize = element.rect.size;
        else
            Debug.LogError("Can't find Renderer or RectTransform Component!");
    }

    void CreateRenderTexture()
    {
        Destroy(RenderTexture);
        int divisor = Math.Max((int)RenderTextureQuality, 1);
        int width = Math.Max((int)imageSize.x / divisor, 1),
            height = Math.Max((int)imageSize.y / divisor, 1);
        RenderTexture = new(width, height, 0, RenderTextureFormat.R8) { name = "Scratched" };
        ScratchSurface?.SetTexture(MaskTexProperty, RenderTexture);
        Progress?.SetTexture(MainTexProperty, RenderTexture);
        if (Progress?.HasProperty(SourceTexProperty) == true)
            Progress.SetTexture(SourceTexProperty, ScratchSurface?.mainTexture);
    }

    void FillMask(Color value)
    {
        // A new card has no mask yet and is filled in its first frame.
        pendingFill = RenderTexture.Exists() ? null : value;
        if (!RenderTexture.Exists())
            return;
        commandBuffer.Clear();
        commandBuffer.SetRenderTarget(RenderTexture);
        commandBuffer.ClearTargets(depth: false, color: true, value);
        Graphics.ExecuteCommandBuffer(commandBuffer);
    }

    protected override void DestroyCore()
    {
        base.DestroyCore();
        Destroy(RenderTexture);
        Destroy(mesh);
    }
}
