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
    const double SecondsOfTurn = 10.0;

    static readonly int alpha = Shader.PropertyToID("_AlphaUI");
    static readonly int radius = Shader.PropertyToID("_Radius");
    static readonly int cube = Shader.PropertyToID("_Cube");
    static readonly int rotation = Shader.PropertyToID("_Rotation");

    SkyboxSphere? sphere;
    Label? caption;
    Action<SkyboxSphere>? pressed;

    /// <summary>Initializes the preview.</summary>
    /// <param name="look">The material for this preview. It must not be shared.</param>
    public void Show(SkyboxSphere sphere, Material look, Label caption, Action<SkyboxSphere> pressed)
    {
        (this.sphere, this.caption, this.pressed) = (sphere, caption, pressed);
        look.SetTexture(cube, sphere.cube);
        material = look;
        SetHovered(false);
    }

    public bool IsRaycastLocationValid(Vector2 screenPoint, Camera? eventCamera) =>
        rectTransform.ScreenPointToLocalPoint(screenPoint, eventCamera, out Vector2 place)
        && (place - rectTransform.rect.center).magnitude <= rectTransform.rect.width / 2f;

    public override void Update() => material!.SetFloat(rotation, (float)(Time.time / SecondsOfTurn % 1.0));

    public void OnPointerEnter(PointerEventData eventData) => SetHovered(true);

    public void OnPointerExit(PointerEventData eventData) => SetHovered(false);

    public void OnPointerDown(PointerEventData eventData)
    {
        if (eventData.button == 0)
            pressed!(sphere!);
    }

    // Handle the events, so that the scene behind does not receive them.
    public void OnPointerUp(PointerEventData eventData) { }

    public void OnScroll(PointerEventData eventData) { }

    void SetHovered(bool isHovered)
    {
        material!.SetFloat(alpha, isHovered ? 1f : 0.9f);
        material!.SetFloat(radius, isHovered ? 0.45f : 0.4f);
        caption!.text = isHovered ? $"<b>{sphere!.skybox.name}</b>" : "";
    }
}
