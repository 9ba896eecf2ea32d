/*
 * Builds the panel in one constructor: a row of skybox previews with four text lines below, for
 * the caption, the sun switch, the reflection label and its bar. Clicks reach the demo through
 * callbacks: previews get demo.Select, the switch toggles the light, and ValueBar reads and writes
 * the probe's intensity through the delegates passed to Bind.
 */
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
    const float LineHeight = 26f;
    const float MinWidth = 220f;

    readonly Canvas canvas;
    readonly List<Material> previewMaterials = [];

    public LightDemoPanel(LightDemoController demo, Shader previewShader)
    {
        canvas = new SceneObject("Light Demo").AddComponent<Canvas>();
        canvas.referenceSize = Vector2.zero;
        float size = demo.sphereSize;
        // Three previews of 64 pixels need only 192, so the minimum of 220 applies and the
        // background becomes 240 wide.
        float width = MathF.Max(demo.skyboxSpheres.Length * size, MinWidth);
        Image background = canvas.rectTransform.AddElement<Image>(
            new(Margin, Margin),
            new(width + 2f * Margin, size + 4f * LineHeight + Margin)
        );
        background.color = new(0f, 0f, 0f, 0.55f);
        background.sceneObject.AddComponent<PointerBlocker>();

        // One caption is shared by all previews. It starts empty and is passed to each of them.
        Label caption = AddText(background, 0, "");
        caption.alignment = Alignment.MiddleCenter;
        for (int i = 0; i < demo.skyboxSpheres.Length; i++)
        {
            // Each preview has its own material, which is kept in the list because Destroy must
            // release it.
            previewMaterials.Add(new(previewShader));
            background
                .rectTransform.AddElement<SkyboxSphereView>(new(Margin + i * size, Margin), new(size, size))
                .Initialize(demo.skyboxSpheres[i]!, previewMaterials[^1], caption, demo.Select);
        }
        if (demo.sun is { } sun && sun.Exists())
            AddSwitch(background, sun);
        if (demo.reflectionProbe is { } probe && probe.Exists())
        {
            AddText(background, 2, "Reflection intensity");
            background
                .rectTransform.AddElement<ValueBar>(GetPosition(3), new(width, LineHeight * 0.6f))
                .Bind(() => probe.intensity, value => probe.intensity = value);
        }

        Label AddText(Image background, int line, string text)
        {
            Label label = background.rectTransform.AddElement<Label>(GetPosition(line), new(width, LineHeight));
            (label.text, label.fontSize, label.raycastTarget) = (text, 15f, false);
            return label;
        }

        void AddSwitch(Image background, Light sun)
        {
            Label label = AddText(background, 1, "");
            // AddText turns off raycasts for labels, but this one must receive clicks for its
            // button.
            label.raycastTarget = true;
            UpdateLabel();
            label
                .sceneObject.AddComponent<Button>()
                .onClick.AddListener(() =>
                {
                    // Must come before UpdateLabel, which reads the new state.
                    sun.enabled = !sun.enabled;
                    UpdateLabel();
                });

            void UpdateLabel() => label.text = (sun.enabled ? "[x]" : "[  ]") + " Direct light";
        }

        Vector2 GetPosition(int line) => new(Margin, Margin + size + line * LineHeight);
    }

    public void SetActive(bool active) => canvas.sceneObject.SetActive(active);

    public void Destroy()
    {
        Engine.Object.Destroy(canvas.sceneObject);
        // Destroying the canvas object does not destroy materials created in code.
        foreach (Material material in previewMaterials)
            Engine.Object.Destroy(material);
    }
}

/// <summary>Handles pointer events, so that the objects behind do not receive them.</summary>
sealed class PointerBlocker : Component, IPointerDownHandler, IPointerUpHandler, IDragHandler, IScrollHandler
{
    public void OnPointerDown(PointerEventData eventData) { }

    public void OnPointerUp(PointerEventData eventData) { }

    public void OnDrag(PointerEventData eventData) { }

    public void OnScroll(PointerEventData eventData) { }
}

/// <summary>A bar that shows a value from 0 to 2 and changes it when it is clicked or dragged.</summary>
sealed class ValueBar : MaskableGraphic, IPointerDownHandler, IDragHandler
{
    const float MaxValue = 2f;

    static readonly Color backgroundColor = new(1f, 1f, 1f, 0.25f);

    /// <summary>
    /// Until Bind is called, the bar shows 0 and ignores input.
    /// </summary>
    Func<float> getValue = () => 0f;
    Action<float> setValue = _ => { };

    public void Bind(Func<float> getValue, Action<float> setValue) => (this.getValue, this.setValue) = (getValue, setValue);

    public void OnPointerDown(PointerEventData eventData) => SetFromPointer(eventData);

    public void OnDrag(PointerEventData eventData) => SetFromPointer(eventData);

    protected override void OnPopulateMesh(MeshBuilder vh)
    {
        Rect r = rectTransform.rect;
        vh.AddRectangle(r, new(0f, 0f, 1f, 1f), backgroundColor);
        // Drawn after the background, so it lies on top. An intensity of 0.5 fills a quarter of
        // the width, and values above 2 fill all of it.
        vh.AddRectangle(new(r.x, r.y, r.width * Mathf.Clamp01(getValue() / MaxValue), r.height), new(0f, 0f, 1f, 1f), color);
    }

    void SetFromPointer(PointerEventData eventData)
    {
        Rect r = rectTransform.rect;
        if (!rectTransform.ScreenPointToLocalPoint(eventData.position, eventData.pressCamera, out Vector2 localPoint))
            return;
        // r.x is the left edge in local coordinates. With r.x = -110 and a width of 220, a local x
        // of 55 gives 165 / 220 = 0.75 and thus 1.5. Clamping keeps drags beyond the ends between
        // 0 and 2.
        setValue(Mathf.Clamp01((localPoint.x - r.x) / r.width) * MaxValue);
        // Requests a new mesh, for which OnPopulateMesh reads the value back through getValue.
        SetVerticesDirty();
    }
}
