using Engine;
using Engine.Rendering;
using Engine.UI;

/// <summary>
/// Lets the player scratch a surface away with the mouse or with up to ten fingers, or paint it back. Where it is gone is kept in a mask,
/// which the material of the surface reads.
/// </summary>
[ScriptApi]
public sealed partial class ScratchCard : Component
{
    /// <summary>What the size of the mask is divided by.</summary>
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

    // How the brush is blended into the mask, as shaders have it.
    const int Adds = 0;
    const int TakesAway = 2;

    /// <summary>The camera of a card that stands among other things in the scene.</summary>
    public Camera? MainCamera;

    /// <summary>The camera of a card on the layers of the UI. An element of the UI needs none: its canvas has one.</summary>
    public Camera? UICamera;

    /// <summary>A renderer or an element of the UI.</summary>
    public Transform? Surface;
    public Quality RenderTextureQuality = Quality.High;

    /// <summary>Draws the brush, whose shape is the material's main texture.</summary>
    public Material? Eraser;

    /// <summary>Tells how much of the mask is scratched: see <see cref="EraseProgress"/>.</summary>
    public Material? Progress;

    /// <summary>The material of the surface.</summary>
    public Material? ScratchSurface;

    /// <summary>The mask: 0 where the surface is seen, 1 where it is gone.</summary>
    [NotStored]
    public RenderTexture? RenderTexture;

    /// <summary>How large the brush is, as a multiple of its texture.</summary>
    public Vector2 BrushScale = Vector2.one;

    [Stored]
    ScratchMode _mode;

    readonly CommandBuffer commandBuffer = new() { name = "ScratchCard" };
    Vector2 imageSize;

    /// <summary>What the mask is to be filled with in the next frame.</summary>
    Color? filling = Color.clear;

    public ScratchMode Mode
    {
        get => _mode;
        set
        {
            _mode = value;
            Eraser?.SetInt(BlendOpShaderParam, value == ScratchMode.Erase ? Adds : TakesAway);
        }
    }

    public bool IsScratching => Array.Exists(fingers, finger => finger.IsScratching);

    public override void Start()
    {
        if (ScratchSurface?.GetTexture(MaskTexProperty) is RenderTexture mask && mask.Exists())
            LeaveMaterials();
        Mode = _mode;
        GetScratchBounds();
        CreateRenderTexture();
    }

    public override void Update()
    {
        UpdateInput();
        if (filling is { } value)
            FillMask(value);
        for (int i = 0; i < fingers.Length; i++)
            if (fingers[i].IsScratching)
                Scratch(ref fingers[i]);
    }

    /// <summary>It does not see the fingers that go while it is off.</summary>
    public override void OnDisable() => Array.Clear(fingers);

    /// <summary>Scratches all of it away.</summary>
    public void FillInstantly() => FillMask(Color.white);

    /// <summary>Brings all of it back.</summary>
    public void ClearInstantly() => FillMask(Color.clear);

    /// <summary>The same in the next frame.</summary>
    public void Clear() => filling = Color.clear;

    /// <summary>Begins anew, with a mask that fits the surface as it is now.</summary>
    public void Reset()
    {
        GetScratchBounds();
        CreateRenderTexture();
        Clear();
    }

    /// <summary>Another card has these materials, as this one is a copy of it: each would show the strokes of the last one.</summary>
    void LeaveMaterials()
    {
        Material shared = ScratchSurface!;
        ScratchSurface = new(shared);
        if (Eraser.Exists())
            Eraser = new(Eraser);
        if (Progress.Exists())
            Progress = new(Progress);
        if (Surface?.sceneObject.GetComponent<Graphic>() is { } element && element.material == shared)
            element.material = ScratchSurface;
        else if (Surface?.sceneObject.GetComponent<Renderer>() is { } renderer && renderer.sharedMaterial == shared)
            renderer.sharedMaterial = ScratchSurface;
    }

    /// <summary>Finds out how large the surface is.</summary>
    void GetScratchBounds()
    {
        if (Surface?.sceneObject.GetComponent<Renderer>() is { } renderer)
        {
            Texture? picture = renderer.sharedMaterial?.mainTexture;
            imageSize = picture is null ? Vector2.one : new(picture.width, picture.height);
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
        // A card that has just been made gets its mask with its first frame.
        filling = RenderTexture.Exists() ? null : value;
        if (!RenderTexture.Exists())
            return;
        commandBuffer.Clear();
        commandBuffer.SetRenderTarget(RenderTexture);
        commandBuffer.ClearTargets(depth: false, color: true, value);
        Graphics.ExecuteCommandBuffer(commandBuffer);
    }

    protected override void TakeApart()
    {
        base.TakeApart();
        Destroy(RenderTexture);
        Destroy(mesh);
    }
}
