using Engine;
using Engine.Events;
using Engine.UI;

namespace VOSK.Rendering.GameLight;

/// <summary>
/// The controls of a <see cref="LightDemoController"/> on the screen. They block pointer events for the scene behind.
/// </summary>
sealed class LightDemoPanel
{
    const float Margin = 10f;
    const float Line = 26f;
    const float LeastWidth = 220f;

    readonly Canvas canvas;
    readonly List<Material> looks = [];

    public LightDemoPanel(LightDemoController demo, Shader ball)
    {
        canvas = new SceneObject("Light Demo").AddComponent<Canvas>();
        canvas.referenceSize = Vector2.zero;
        float size = demo.sphereSize;
        float width = MathF.Max(demo.skyboxSpheres.Length * size, LeastWidth);
        Image ground = canvas.rectTransform.AddBox<Image>(
            new(Margin, Margin),
            new(width + 2f * Margin, size + 4f * Line + Margin)
        );
        ground.color = new(0f, 0f, 0f, 0.55f);
        ground.sceneObject.AddComponent<PointerStop>();

        Label caption = Text(ground, 0, "");
        caption.alignment = Alignment.MiddleCenter;
        for (int i = 0; i < demo.skyboxSpheres.Length; i++)
        {
            looks.Add(new(ball));
            ground
                .rectTransform.AddBox<SkyboxSphereView>(new(Margin + i * size, Margin), new(size, size))
                .Show(demo.skyboxSpheres[i]!, looks[^1], caption, demo.Select);
        }
        if (demo.sun is { } sun && sun.Exists())
            AddSwitch(ground, sun);
        if (demo.reflectionProbe is { } probe && probe.Exists())
        {
            Text(ground, 2, "Reflection intensity");
            ground
                .rectTransform.AddBox<ValueBar>(Place(3), new(width, Line * 0.6f))
                .Bind(() => probe.intensity, value => probe.intensity = value);
        }

        Label Text(Image ground, int line, string text)
        {
            Label label = ground.rectTransform.AddBox<Label>(Place(line), new(width, Line));
            (label.text, label.fontSize, label.raycastTarget) = (text, 15f, false);
            return label;
        }

        void AddSwitch(Image ground, Light sun)
        {
            Label label = Text(ground, 1, "");
            label.raycastTarget = true;
            Show();
            label
                .sceneObject.AddComponent<Button>()
                .onClick.AddListener(() =>
                {
                    sun.enabled = !sun.enabled;
                    Show();
                });

            void Show() => label.text = (sun.enabled ? "[x]" : "[  ]") + " Direct light";
        }

        Vector2 Place(int line) => new(Margin, Margin + size + line * Line);
    }

    public void SetActive(bool active) => canvas.sceneObject.SetActive(active);

    public void Destroy()
    {
        Engine.Object.Destroy(canvas.sceneObject);
        foreach (Material look in looks)
            Engine.Object.Destroy(look);
    }
}

/// <summary>Handles pointer events, so that the objects behind do not receive them.</summary>
sealed class PointerStop : Component, IPointerDownHandler, IPointerUpHandler, IDragHandler, IScrollHandler
{
    public void OnPointerDown(PointerEventData eventData) { }

    public void OnPointerUp(PointerEventData eventData) { }

    public void OnDrag(PointerEventData eventData) { }

    public void OnScroll(PointerEventData eventData) { }
}

/// <summary>A bar that shows a value from 0 to 2 and changes it when it is clicked or dragged.</summary>
sealed class ValueBar : MaskableGraphic, IPointerDownHandler, IDragHandler
{
    const float Most = 2f;

    static readonly Color ground = new(1f, 1f, 1f, 0.25f);

    Func<float> read = () => 0f;
    Action<float> write = _ => { };

    public void Bind(Func<float> read, Action<float> write) => (this.read, this.write) = (read, write);

    public void OnPointerDown(PointerEventData eventData) => Set(eventData);

    public void OnDrag(PointerEventData eventData) => Set(eventData);

    protected override void OnPopulateMesh(MeshBuilder vh)
    {
        Rect r = rectTransform.rect;
        vh.AddRectangle(r, new(0f, 0f, 1f, 1f), ground);
        vh.AddRectangle(new(r.x, r.y, r.width * Mathf.Clamp01(read() / Most), r.height), new(0f, 0f, 1f, 1f), color);
    }

    void Set(PointerEventData eventData)
    {
        Rect r = rectTransform.rect;
        if (!rectTransform.ScreenPointToLocalPoint(eventData.position, eventData.pressCamera, out Vector2 place))
            return;
        write(Mathf.Clamp01((place.x - r.x) / r.width) * Most);
        SetVerticesDirty();
    }
}
