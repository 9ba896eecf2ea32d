using Engine;
using Engine.UI;

// What the player's fingers do, and the marks that they leave.
public sealed partial class ScratchCard
{
    const int TouchMaxCount = 10;

    static readonly Matrix4x4 wholeMask = Matrix4x4.Ortho(0f, 1f, 0f, 1f, -1f, 1f);

    /// <summary>The end of the stroke that is drawn already, and where the finger is now, in pixels of the picture.</summary>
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

    /// <summary>A finger lies on the screen there.</summary>
    void OnScratch(int fingerId, Vector2 position)
    {
        ref Finger finger = ref fingers[fingerId];
        if (FindPlace(position, out Vector3 point, out Camera? eye) is not { } place || IsCovered(position, place, point, eye))
        {
            finger.IsScratching = false;
            return;
        }
        var end = Vector2.Scale(place, imageSize);
        // One that begins or rests makes a mark at its place.
        if (!finger.IsScratching || end == finger.End)
            finger.Start = end;
        (finger.IsScratching, finger.End) = (true, end);
    }

    /// <summary>The point of the card, from (0, 0) to (1, 1), that is seen at a point of the screen; beyond that it lies beside the card.</summary>
    /// <param name="worldPoint">Where that is in the world.</param>
    /// <param name="eye">The camera that shows the card.</param>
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
        // The UI has layers of its own: its camera does not show a card that stands among other things.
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

    /// <summary>The player sees something else over the card there, which takes his press.</summary>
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

        // Only what the same camera shows can lie behind a card that is no element.
        bool IsBefore(Graphic hit) =>
            !eye.Exists()
            || hit.canvas?.worldCamera != eye
            || hit.rectTransform.ScreenPointToWorldPoint(screenPoint, eye, out Vector3 there)
                && Vector3.Distance(eye.transform.position, there) < Vector3.Distance(eye.transform.position, worldPoint);
    }

    /// <summary>Draws what has been added to a stroke. What is shorter than a pixel of the mask waits for more.</summary>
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
