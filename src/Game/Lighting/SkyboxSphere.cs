using Engine;
using Engine.Events;
using Engine.UI;

namespace VOSK.Rendering.GameLight;

/// <summary>A skybox that the player can select, with a small cubemap for its preview.</summary>
public sealed class SkyboxSphere(Material skybox, Cubemap cube)
{
    public readonly Material skybox = skybox;
    public readonly Cubemap cube = cube;
}

/// <summary>
/// The preview of a skybox on the screen. It grows when the pointer is over it, and a click selects the skybox.
/// </summary>
sealed class SkyboxSphereView
    : RawImage,
        IRaycastFilter,
        IPointerEnterHandler,
        IPointerExitHandler,
        IPointerDownHandler,
        IPointerUpHandler,
        IScrollHandler
{
    const double RotationPeriod = 10.0;

    static readonly int alphaProperty = Shader.PropertyToID("_AlphaUI");
    static readonly int radiusProperty = Shader.PropertyToID("_Radius");
    static readonly int cubeProperty = Shader.PropertyToID("_Cube");
    static readonly int rotationProperty = Shader.PropertyToID("_Rotation");

    SkyboxSphere? sphere;
    Label? caption;
    Action<SkyboxSphere>? onClick;

    /// <summary>Initializes the preview.</summary>
    /// <param name="previewMaterial">The material for this preview. It must not be shared.</param>
    public void Initialize(SkyboxSphere sphere, Material previewMaterial, Label caption, Action<SkyboxSphere> onClick)
    {
        (this.sphere, this.caption, this.onClick) = (sphere, caption, onClick);
        previewMaterial.SetTexture(cubeProperty, sphere.cube);
        material = previewMaterial;
        SetHovered(false);
    }

    public bool IsRaycastLocationValid(Vector2 screenPoint, Camera? eventCamera) =>
        rectTransform.ScreenPointToLocalPoint(screenPoint, eventCamera, out Vector2 localPoint)
        && (localPoint - rectTransform.rect.center).magnitude <= rectTransform.rect.width / 2f;

    public override void Update() => material!.SetFloat(rotationProperty, (float)(Time.time / RotationPeriod % 1.0));

    public void OnPointerEnter(PointerEventData eventData) => SetHovered(true);

    public void OnPointerExit(PointerEventData eventData) => SetHovered(false);

    public void OnPointerDown(PointerEventData eventData)
    {
        if (eventData.button == 0)
            onClick!(sphere!);
    }

    // Handle the events, so that the scene behind does not receive them.
    public void OnPointerUp(PointerEventData eventData) { }

    public void OnScroll(PointerEventData eventData) { }

    void SetHovered(bool isHovered)
    {
        material!.SetFloat(alphaProperty, isHovered ? 1f : 0.9f);
        material!.SetFloat(radiusProperty, isHovered ? 0.45f : 0.4f);
        caption!.text = isHovered ? $"<b>{sphere!.skybox.name}</b>" : "";
    }
}
