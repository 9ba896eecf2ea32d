namespace Engine.Rendering;

/// <summary>Calculates the numeric keys by which draws are sorted.</summary>
readonly struct DrawSortKeys
{
    readonly SortingCriteria criteria;
    readonly Vector3 cameraPosition;
    readonly Vector3 forward;
    readonly bool isOrthographic;

    public DrawSortKeys(in SortingSettings settings)
    {
        criteria = settings.criteria;
        if (!settings.camera.Exists())
            return;
        cameraPosition = settings.camera.transform.position;
        forward = settings.camera.transform.forward;
        isOrthographic = settings.camera.orthographic;
    }

    /// <summary>Gets whether the order depends on the distance from the camera.</summary>
    public bool NeedsDistance => (criteria & (SortingCriteria.BackToFront | SortingCriteria.QuantizedFrontToBack)) != 0;

    public float GetDistance(Vector3 position)
    {
        Vector3 offset = position - cameraPosition;
        return isOrthographic ? MathF.Max(Vector3.Dot(offset, forward), 0f) : offset.magnitude;
    }

    /// <summary>
    /// Returns the primary sorting key. Depending on the criteria, it contains the complete <see cref="IDrawable.SortingKey"/>,
    /// or only the canvas number and the order in the canvas. An order at equal distance is removed, because the distance takes
    /// precedence over it.
    /// </summary>
    public ulong GetLayerKey(ulong layer)
    {
        if (GetOrderAtDistance(layer) > 0)
            layer &= ~(ulong)ushort.MaxValue;
        return (criteria & SortingCriteria.SortingLayer) != 0 ? layer
            : (criteria & SortingCriteria.CanvasOrder) != 0 ? layer & uint.MaxValue
            : 0;
    }

    /// <summary>
    /// Returns the order among objects at the same distance, which is part of an <see cref="IDrawable.SortingKey"/> without a
    /// canvas number. Returns 0 for all other keys.
    /// </summary>
    public static int GetOrderAtDistance(ulong layer) => (uint)layer <= ushort.MaxValue ? (int)(uint)layer : 0;

    /// <summary>
    /// Returns the secondary sorting key: from the highest bit on, it contains the render queue (13 bits), distance, material
    /// layer, pass and mesh. Large values may be truncated, because the key only affects the order. For back-to-front sorting,
    /// all sub-meshes of an object have the same key, so that they keep their own order.
    /// </summary>
    /// <param name="materialLayer">The number of materials on the same sub-mesh that must be drawn before.</param>
    /// <param name="firstPass">
    /// The first pass of the object, or its order among objects at the same distance if that is greater than 0.
    /// </param>
    public ulong GetKey(int queue, float distance, int materialLayer, int pass, int firstPass, MeshBase mesh, int subMesh)
    {
        ulong key = (criteria & SortingCriteria.RenderQueue) != 0 ? (ulong)(queue & 0x1FFF) << 51 : 0;
        uint bits = BitConverter.SingleToUInt32Bits(distance);
        if ((criteria & SortingCriteria.BackToFront) != 0)
            return key | (ulong)~bits << 19 | (ulong)(firstPass & 0xFFFF) << 3;
        if ((criteria & SortingCriteria.QuantizedFrontToBack) != 0)
        {
            // Use the exponent, so that each step covers twice the distance of the previous one, starting at 1/16 of a unit.
            int step = Math.Clamp((int)(bits >> 23) - 123, 0, 31);
            key |= (ulong)step << 46;
        }
        uint meshBits = (uint)mesh.GetInstanceID() << 6 ^ (uint)subMesh;
        return key | (ulong)(materialLayer & 7) << 43 | (ulong)(pass & 0x1FFF) << 30 | meshBits & 0x3FFFFFFF;
    }
}
