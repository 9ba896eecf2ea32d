using Engine;
using Engine.UI;

// Handles the player's touches and draws the strokes.
public sealed partial class ScratchCard
{
    const int TouchMaxCount = 10;

    static readonly Matrix4x4 wholeMask = Matrix4x4.Ortho(0f, 1f, 0f, 1f, -1f, 1f);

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
        if (FindPlace(position, out Vector3 point, out Camera? eye) is not { } place || IsCovered(position, place, point, eye))
        {
            finger.IsScratching = false;
            return;
        }
        var end = Vector2.Scale(place, imageSize);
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
    /// <param name="eye">The camera that displays the card.</param>
    Vector2? FindPlace(Vector2 screenPoint, out Vector3 worldPoint, out Camera? eye)
    {
        (worldPoint, eye) = (default, null);
        if (Surface is not { sceneObject.activeInHierarchy: true })
            return null;
        if (Surface is RectTransform element)
        {
            eye = element.sceneObject.GetComponentInParent<Canvas>()?.worldCamera;
            if (!element.ScreenPointToWorldPoint(screenPoint, eye, out worldPoint))
                return null;
            Vector3 point = element.InverseTransformPoint(worldPoint);
            Rect area = element.rect;
            return new((point.x - area.x) / area.width, (point.y - area.y) / area.height);
        }
        if (Surface?.sceneObject.GetComponent<Renderer>() is not { } renderer)
            return null;
        // The UI has its own layers, so its camera does not display a card that is an object of the scene.
        bool isInUI = UICamera.Exists() && UICamera.cullingMask.Contains(renderer.sceneObject.layer);
        eye = isInUI || !MainCamera.Exists() ? UICamera : MainCamera;
        if (!eye.Exists())
            return null;
        Ray ray = eye.ScreenPointToRay(new(screenPoint.x, screenPoint.y, 0f));
        float slope = Vector3.Dot(ray.direction, Surface.forward);
        float distance = Vector3.Dot(Surface.position - ray.origin, Surface.forward) / slope;
        if (slope == 0f || distance < 0f)
            return null;
        Bounds card = renderer.localBounds;
        worldPoint = ray.GetPoint(distance);
        Vector3 place = Surface.InverseTransformPoint(worldPoint) - card.min;
        return new(place.x / card.size.x, place.y / card.size.y);
    }

    /// <summary>Returns whether a UI element covers the card at this point and receives the touch.</summary>
    bool IsCovered(Vector2 screenPoint, Vector2 place, Vector3 worldPoint, Camera? eye)
    {
        if (place.x is < 0f or > 1f || place.y is < 0f or > 1f)
            return false;
        Graphic? element = Surface!.sceneObject.GetComponent<Graphic>();
        hits.Clear();
        Canvas.Raycast(screenPoint, hits, also: element);
        int over = element is null ? hits.Count : hits.IndexOf(element);
        for (int i = 0; i < over; i++)
            if (hits[i].isSeen && !hits[i].transform.IsChildOf(Surface) && (element is not null || IsBefore(hits[i])))
                return true;
        return false;

        // Elements can only be behind a card in the scene if the same camera displays both.
        bool IsBefore(Graphic hit) =>
            !eye.Exists()
            || hit.canvas?.worldCamera != eye
            || hit.rectTransform.ScreenPointToWorldPoint(screenPoint, eye, out Vector3 there)
                && Vector3.Distance(eye.transform.position, there) < Vector3.Distance(eye.transform.position, worldPoint);
    }

    /// <summary>
    /// Draws the new part of a stroke. A part that is shorter than a pixel of the mask is drawn later, together with the next
    /// one.
    /// </summary>
    void Scratch(ref Finger finger)
    {
        if (Eraser?.mainTexture is not { } brush)
            return;
        int steps = (int)Vector2.Distance(finger.Start, finger.End) / Math.Max((int)RenderTextureQuality, 1);
        if (finger.Start == finger.End)
            steps = 1;
        if (steps == 0)
            return;
        var size = Vector2.Scale(BrushScale, new(brush.width, brush.height));
        Stamp(finger.Start, finger.End, steps, size);
        finger.Start = finger.End;
    }

    void Stamp(Vector2 from, Vector2 to, int count, Vector2 size)
    {
        var corners = new Vector3[count * 4];
        var places = new Vector2[count * 4];
        var triangles = new int[count * 6];
        for (int i = 0; i < count; i++)
        {
            Vector2 middle = from + (to - from) * ((float)i / count);
            Vector2 least = middle - size * 0.5f,
                most = middle + size * 0.5f;
            (least, most) = (new(least.x / imageSize.x, least.y / imageSize.y), new(most.x / imageSize.x, most.y / imageSize.y));
            int first = i * 4;
            (corners[first], places[first]) = (new(least.x, most.y, 0f), new(0f, 1f));
            (corners[first + 1], places[first + 1]) = (new(most.x, most.y, 0f), new(1f, 1f));
            (corners[first + 2], places[first + 2]) = (new(most.x, least.y, 0f), new(1f, 0f));
            (corners[first + 3], places[first + 3]) = (new(least.x, least.y, 0f), new(0f, 0f));
            ReadOnlySpan<int> quad = [first, first + 1, first + 2, first + 2, first + 3, first];
            quad.CopyTo(triangles.AsSpan(i * 6));
        }
        mesh.Clear();
        (mesh.vertices, mesh.uv, mesh.triangles) = (corners, places, triangles);

        commandBuffer.Clear();
        commandBuffer.SetRenderTarget(RenderTexture);
        commandBuffer.SetViewProjection(Matrix4x4.identity, wholeMask);
        commandBuffer.DrawMesh(mesh, Matrix4x4.identity, Eraser!);
        Graphics.ExecuteCommandBuffer(commandBuffer);
    }
}
