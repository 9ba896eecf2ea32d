using Engine;
using Engine.UI;

// Handles the player's touches and draws the strokes.
public sealed partial class ScratchCard
{
    const int TouchMaxCount = 10;

    static readonly Matrix4x4 maskProjection = Matrix4x4.Ortho(0f, 1f, 0f, 1f, -1f, 1f);

    /// <summary>The last drawn position of a stroke and the current position of the finger, in pixels of the image.</summary>
    struct Finger
    {
        public bool IsScratching;
        public Vector2 Start;
        public Vector2 End;
    }

    readonly Finger[] fingers = new Finger[TouchMaxCount];
    readonly Mesh mesh = new() { name = "Scratches" };
    readonly List<Graphic> hits = [];

    void UpdateInput()
    {
        if (!Input.touchSupported || Input.mousePresent)
        {
            if (Input.GetMouseButtonDown(0) || !Input.GetMouseButton(0))
                fingers[0].IsScratching = false;
            if (Input.GetMouseButton(0))
                OnScratch(0, Input.mousePosition);
        }
        if (!Input.touchSupported)
            return;
        for (int i = 0; i < Input.touchCount; i++)
        {
            Touch touch = Input.GetTouch(i);
            if (touch.fingerId is < 0 or >= TouchMaxCount)
                continue;
            if (touch.phase is TouchPhase.Moved or TouchPhase.Stationary)
                OnScratch(touch.fingerId, touch.position);
            else
                fingers[touch.fingerId].IsScratching = false;
        }
    }

    /// <summary>Handles a finger or the mouse at a position on the screen.</summary>
    void OnScratch(int fingerId, Vector2 position)
    {
        ref Finger finger = ref fingers[fingerId];
        if (
            FindCardPoint(position, out Vector3 worldPoint, out Camera? camera) is not { } cardPoint
            || IsCovered(position, cardPoint, worldPoint, camera)
        )
        {
            finger.IsScratching = false;
            return;
        }
        var end = Vector2.Scale(cardPoint, imageSize);
        // A new or resting touch draws a single mark.
        if (!finger.IsScratching || end == finger.End)
            finger.Start = end;
        (finger.IsScratching, finger.End) = (true, end);
    }

    /// <summary>
    /// Returns the point of the card at a position on the screen. The card extends from (0, 0) to (1, 1); other values are
    /// outside the card. Returns null if the card cannot be hit.
    /// </summary>
    /// <param name="worldPoint">The same point in world space.</param>
    /// <param name="camera">The camera that displays the card.</param>
    Vector2? FindCardPoint(Vector2 screenPoint, out Vector3 worldPoint, out Camera? camera)
    {
        (worldPoint, camera) = (default, null);
        if (Surface is not { sceneObject.activeInHierarchy: true })
            return null;
        if (Surface is RectTransform element)
        {
            camera = element.sceneObject.GetComponentInParent<Canvas>()?.worldCamera;
            if (!element.ScreenPointToWorldPoint(screenPoint, camera, out worldPoint))
                return null;
            Vector3 point = element.InverseTransformPoint(worldPoint);
            Rect area = element.rect;
            return new((point.x - area.x) / area.width, (point.y - area.y) / area.height);
        }
        if (Surface?.sceneObject.GetComponent<Renderer>() is not { } renderer)
            return null;
        // The UI has its own layers, so its camera does not display a card that is an object of the scene.
        bool isInUI = UICamera.Exists() && UICamera.cullingMask.Contains(renderer.sceneObject.layer);
        camera = isInUI || !MainCamera.Exists() ? UICamera : MainCamera;
        if (!camera.Exists())
            return null;
        Ray ray = camera.ScreenPointToRay(new(screenPoint.x, screenPoint.y, 0f));
        float slope = Vector3.Dot(ray.direction, Surface.forward);
        float distance = Vector3.Dot(Surface.position - ray.origin, Surface.forward) / slope;
        if (slope == 0f || distance < 0f)
            return null;
        Bounds bounds = renderer.localBounds;
        worldPoint = ray.GetPoint(distance);
        Vector3 localPoint = Surface.InverseTransformPoint(worldPoint) - bounds.min;
        return new(localPoint.x / bounds.size.x, localPoint.y / bounds.size.y);
    }

    /// <summary>Returns whether a UI element covers the card at this point and receives the touch.</summary>
    bool IsCovered(Vector2 screenPoint, Vector2 cardPoint, Vector3 worldPoint, Camera? camera)
    {
        if (cardPoint.x is < 0f or > 1f || cardPoint.y is < 0f or > 1f)
            return false;
        Graphic? element = Surface!.sceneObject.GetComponent<Graphic>();
        hits.Clear();
        Canvas.Raycast(screenPoint, hits, alwaysIncluded: element);
        int coveringCount = element is null ? hits.Count : hits.IndexOf(element);
        for (int i = 0; i < coveringCount; i++)
            if (hits[i].isVisible && !hits[i].transform.IsChildOf(Surface) && (element is not null || IsInFront(hits[i])))
                return true;
        return false;

        // Elements can only be behind a card in the scene if the same camera displays both.
        bool IsInFront(Graphic hit) =>
            !camera.Exists()
            || hit.canvas?.worldCamera != camera
            || hit.rectTransform.ScreenPointToWorldPoint(screenPoint, camera, out Vector3 hitPoint)
                && Vector3.Distance(camera.transform.position, hitPoint)
                    < Vector3.Distance(camera.transform.position, worldPoint);
    }

    /// <summary>
    /// Draws the new part of a stroke. A part that is shorter than a pixel of the mask is drawn later, together with the next
    /// one.
    /// </summary>
    void Scratch(ref Finger finger)
    {
        if (Eraser?.mainTexture is not { } brush)
            return;
        int stampCount = (int)Vector2.Distance(finger.Start, finger.End) / Math.Max((int)RenderTextureQuality, 1);
        if (finger.Start == finger.End)
            stampCount = 1;
        if (stampCount == 0)
            return;
        var size = Vector2.Scale(BrushScale, new(brush.width, brush.height));
        DrawStamps(finger.Start, finger.End, stampCount, size);
        finger.Start = finger.End;
    }

    void DrawStamps(Vector2 from, Vector2 to, int count, Vector2 size)
    {
        var vertices = new Vector3[count * 4];
        var uvs = new Vector2[count * 4];
        var triangles = new int[count * 6];
        for (int i = 0; i < count; i++)
        {
            Vector2 center = from + (to - from) * ((float)i / count);
            Vector2 min = center - size * 0.5f,
                max = center + size * 0.5f;
            (min, max) = (new(min.x / imageSize.x, min.y / imageSize.y), new(max.x / imageSize.x, max.y / imageSize.y));
            int firstVertex = i * 4;
            (vertices[firstVertex], uvs[firstVertex]) = (new(min.x, max.y, 0f), new(0f, 1f));
            (vertices[firstVertex + 1], uvs[firstVertex + 1]) = (new(max.x, max.y, 0f), new(1f, 1f));
            (vertices[firstVertex + 2], uvs[firstVertex + 2]) = (new(max.x, min.y, 0f), new(1f, 0f));
            (vertices[firstVertex + 3], uvs[firstVertex + 3]) = (new(min.x, min.y, 0f), new(0f, 0f));
            ReadOnlySpan<int> quad =
            [
                firstVertex,
                firstVertex + 1,
                firstVertex + 2,
                firstVertex + 2,
                firstVertex + 3,
                firstVertex,
            ];
            quad.CopyTo(triangles.AsSpan(i * 6));
        }
        mesh.Clear();
        (mesh.vertices, mesh.uv, mesh.triangles) = (vertices, uvs, triangles);

        commandBuffer.Clear();
        commandBuffer.SetRenderTarget(RenderTexture);
        commandBuffer.SetViewProjection(Matrix4x4.identity, maskProjection);
        commandBuffer.DrawMesh(mesh, Matrix4x4.identity, Eraser!);
        Graphics.ExecuteCommandBuffer(commandBuffer);
    }
}
