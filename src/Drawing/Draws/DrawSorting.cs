namespace Engine.Rendering;

/// <summary>Turns what decides the order of draws into numbers to sort by.</summary>
readonly struct DrawSorting
{
    readonly SortingCriteria criteria;
    readonly Vector3 eye;
    readonly Vector3 forward;
    readonly bool byPlane;

    public DrawSorting(in SortingSettings settings)
    {
        criteria = settings.criteria;
        if (!settings.camera.Exists())
            return;
        eye = settings.camera.transform.position;
        forward = settings.camera.transform.forward;
        byPlane = settings.camera.orthographic;
    }

    /// <summary>Otherwise the distance has no say in the order.</summary>
    public bool NeedsDistance => (criteria & (SortingCriteria.BackToFront | SortingCriteria.QuantizedFrontToBack)) != 0;

    public float Distance(Vector3 place)
    {
        Vector3 way = place - eye;
        return byPlane ? MathF.Max(Vector3.Dot(way, forward), 0f) : way.magnitude;
    }

    /// <summary>
    /// What comes before the key: all of the sorting key, or only the canvas and the place in it. A place without a canvas has no
    /// say here.
    /// </summary>
    public ulong Layer(ulong layer)
    {
        if (PlaceAtDistance(layer) > 0)
            layer &= ~(ulong)ushort.MaxValue;
        return (criteria & SortingCriteria.SortingLayer) != 0 ? layer
            : (criteria & SortingCriteria.CanvasOrder) != 0 ? layer & uint.MaxValue
            : 0;
    }

    /// <summary>The place among what stands at the same distance, 0 for most and for what belongs to a numbered canvas.</summary>
    public static int PlaceAtDistance(ulong layer) => (uint)layer <= ushort.MaxValue ? (int)(uint)layer : 0;

    /// <summary>
    /// From the top: the queue in 13 bits, the distance, the coat, the pass, the mesh. Only the order depends on the key, so
    /// numbers that are too large for their place may lose bits. Back to front the parts of one object have the same key, since
    /// they are drawn in their own order.
    /// </summary>
    /// <param name="coat">What lies over other materials of its object has to come after them.</param>
    /// <param name="firstPass">The pass with which the drawing of the object begins.</param>
    public ulong Key(int queue, float distance, int coat, int pass, int firstPass, MeshBase shown, int subMesh)
    {
        ulong key = (criteria & SortingCriteria.RenderQueue) != 0 ? (ulong)(queue & 0x1FFF) << 51 : 0;
        uint bits = BitConverter.SingleToUInt32Bits(distance);
        if ((criteria & SortingCriteria.BackToFront) != 0)
            return key | (ulong)~bits << 19 | (ulong)(firstPass & 0xFFFF) << 3;
        if ((criteria & SortingCriteria.QuantizedFrontToBack) != 0)
        {
            // The exponent: a new step each time the distance doubles, from a 16th of a unit on.
            int step = Math.Clamp((int)(bits >> 23) - 123, 0, 31);
            key |= (ulong)step << 46;
        }
        uint mesh = (uint)shown.GetInstanceID() << 6 ^ (uint)subMesh;
        return key | (ulong)(coat & 7) << 43 | (ulong)(pass & 0x1FFF) << 30 | mesh & 0x3FFFFFFF;
    }
}
