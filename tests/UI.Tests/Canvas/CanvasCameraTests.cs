/*
 * Renders complete frames with a main camera and a UI camera and looks at the screen afterwards.
 * The constructor builds the scene that the tests share, and AddCanvas and Add put canvases and
 * elements into it. Drawing details are compared with reference images. Whether a canvas is drawn
 * at all is read from the center pixel, after the cameras have been switched, replaced or given
 * another tag.
 */
using Engine;
using Engine.Rendering;
using Engine.UI;
using EngineTests.Rendering;
using NimbraRenderer;
using PipelineTests;

namespace UITests;

/// <summary>Tests canvases that cameras render, in complete frames of the pipeline.</summary>
public sealed class CanvasCameraTests : PipelineTest
{
    const int BlurLayer = 7;

    readonly Camera mainCamera;
    readonly Camera uiCamera;

    public CanvasCameraTests()
    {
        mainCamera = AddCamera(new(0f, 2f, -8f), new(0f, 1f, 0f));
        mainCamera.sceneObject.tag = "MainCamera";
        AddSun(50f, 30f);
        AddBox(new(0f, -0.5f, 0f), new(20f, 1f, 20f), new(0.4f, 0.5f, 0.3f));
        AddBox(new(-1.2f, 1f, 0f), new(1.5f, 2f, 1.5f), new(0.7f, 0.3f, 0.2f));
        uiCamera = new SceneObject("UICamera") { tag = "UICamera" }.AddComponent<Camera>();
        uiCamera.transform.position = new(500f, 0f, 0f);
        // The UI camera draws layers 5 and 7, and the main camera the complement, so no layer is
        // drawn by both.
        uiCamera.cullingMask = 1 << 5 | 1 << BlurLayer;
        mainCamera.cullingMask = ~uiCamera.cullingMask;
    }

    [Fact]
    public void CameraAndWorldCanvasesMatchReferenceImage()
    {
        Canvas screen = AddCanvas(CanvasMode.Camera, layer: 5);
        (screen.referenceSize, screen.planeDistance) = (Vector2.zero, 10f);
        Image mask = Add<Image>(screen, new(-80f, 60f), new(80f, 50f), new(0.1f, 0.2f, 0.4f, 0.7f));
        mask.sceneObject.AddComponent<Mask>();
        // The yellow image sticks out of its parent, so the picture shows whether the mask cuts it
        // off.
        Add<Image>(mask, new(30f, 10f), new(60f, 20f), Color.yellow);
        Add<Image>(screen, new(0f, -90f), new(256f, 1f), Color.white);

        // One half of the canvas is behind the box, the other half in front of it.
        Canvas worldCanvas = AddCanvas(CanvasMode.World, layer: 0);
        worldCanvas.rectTransform.sizeDelta = new(200f, 100f);
        // The scale turns the 200 by 100 canvas into 4 by 2 units, which suits the size of the
        // boxes.
        worldCanvas.transform.localScale = Vector3.one * 0.02f;
        worldCanvas.transform.SetPositionAndRotation(new(0f, 1.4f, 0.2f), Quaternion.Euler(0f, -20f, 0f));
        Add<Image>(worldCanvas, Vector2.zero, new(200f, 100f), new(0.9f, 0.9f, 0.8f));
        Add<Image>(worldCanvas, new(0f, 20f), new(160f, 20f), new(0.2f, 0.2f, 0.3f));
        RenderFrame();
        Reference.Check(Device.Screen, "Cameras");
    }

    [Fact]
    public void BlurredLayersAreDrawnOnceBeforeBlur()
    {
        Canvas screen = AddCanvas(CanvasMode.Camera, layer: 5);
        screen.referenceSize = Vector2.zero;
        // The elements are half transparent, so that drawing one twice is visible: 0.5 over 0.5
        // covers 0.75 of the background.
        Add<Image>(screen, new(-60f, 0f), new(60f, 60f), new(1f, 1f, 1f, 0.5f));
        Image blurredMask = Add<Image>(screen, new(60f, 0f), new(60f, 60f), new(1f, 1f, 1f, 0.5f));
        blurredMask.sceneObject.AddComponent<Mask>();
        // The layer is set on the child and on the mask separately, so that both belong to the
        // blurred layer.
        Add<Image>(blurredMask, new(30f, 0f), new(60f, 20f), Color.red).sceneObject.layer = BlurLayer;
        blurredMask.sceneObject.layer = BlurLayer;
        RenderFrame();
        Reference.Check(Device.Screen, "BlurLayers");

        var feature = config.m_RendererFeatures.OfType<RenderFeatureDrawUIObject>().Single();
        (feature.m_UseBlurUI, feature.m_layerMaskForBlur) = (true, 1 << BlurLayer);
        // The feature now treats the blurred layer separately, but the result must match the same
        // reference image as before.
        RenderFrame();
        Reference.Check(Device.Screen, "BlurLayers");

        // The blur adds these layers to the texture of the scene.
        feature.m_HasRadial = true;
        RenderFrame();
        // The frame clears the flag itself, so a radial blur must be requested again for the next
        // frame.
        Assert.False(feature.m_HasRadial);
        Assert.NotNull(feature.output);
    }

    [Fact]
    public void CanvasIsDrawnOnlyWithEnabledUICamera()
    {
        Canvas screen = AddCanvas(CanvasMode.Camera, layer: 5);
        // The image is far larger than the screen, so the center is green whenever the canvas is
        // drawn.
        Add<Image>(screen, Vector2.zero, new(4000f, 4000f), Color.green);
        RenderFrame();
        Assert.Equal(Color.green, CenterColor());
        uiCamera.enabled = false;
        RenderFrame();
        Assert.NotEqual(Color.green, CenterColor());
        uiCamera.enabled = true;

        // Another scene has its own UI camera.
        uiCamera.sceneObject.SetActive(false);
        // An inactive object must count like a disabled camera, and the canvas is not drawn.
        RenderFrame();
        Assert.NotEqual(Color.green, CenterColor());
        // The new camera has the same tag and layers, and must take over although the canvas was
        // made before it.
        Camera other = new SceneObject("UICamera") { tag = "UICamera" }.AddComponent<Camera>();
        (other.transform.position, other.cullingMask) = (new(0f, 900f, 0f), uiCamera.cullingMask);
        RenderFrame();
        Assert.Equal(Color.green, CenterColor());
        uiCamera.sceneObject.SetActive(true);
        RenderFrame();
        Assert.Equal(Color.green, CenterColor());
        // With the second camera gone, the first one has to be found again.
        Engine.Object.Destroy(other.sceneObject);
        RenderFrame();
        Assert.Equal(Color.green, CenterColor());
        // The canvas also depends on the main camera: without its tag, the UI is not drawn even
        // though the UI camera is active.
        mainCamera.sceneObject.tag = "Other";
        RenderFrame();
        Assert.NotEqual(Color.green, CenterColor());
    }

    /// <summary>
    /// The camera must also draw a nested canvas that has its own sorting, for example the options of a dropdown.
    /// </summary>
    [Fact]
    public void NestedCanvasWithOwnSortingIsDrawnByCamera()
    {
        Canvas screen = AddCanvas(CanvasMode.Camera, layer: 5);
        // The second canvas sits on the green image itself, so the center turns green just if the
        // camera draws the nested canvas too.
        Canvas sortedCanvas = Add<Image>(screen, Vector2.zero, new(4000f, 4000f), Color.green).sceneObject.AddComponent<Canvas>();
        (sortedCanvas.overrideSorting, sortedCanvas.sortingOrder) = (true, 5);
        RenderFrame();
        Assert.Equal(Color.green, CenterColor());
    }

    static Color CenterColor() => PixelOf(Device.Screen, Width / 2, Height / 2);

    static Canvas AddCanvas(CanvasMode mode, int layer)
    {
        Canvas canvas = new SceneObject("Canvas") { layer = layer }.AddComponent<Canvas>();
        canvas.renderMode = mode;
        return canvas;
    }

    static T Add<T>(UIComponent parent, Vector2 position, Vector2 size, Color color)
        where T : Graphic
    {
        T element = new SceneObject("Element").AddComponent<T>();
        // The parent is set first, because position and size are relative to it. The local values
        // are kept, so the element takes on the parent's scale and place.
        element.rectTransform.SetParent(parent.transform, worldPositionStays: false);
        (element.rectTransform.anchoredPosition, element.rectTransform.sizeDelta, element.color) = (position, size, color);
        return element;
    }
}
