namespace Engine.Rendering;

// Fades the local lights of objects that are reached by more lights than they can have.
// LightSlots does the same for the lights of the whole view.
sealed partial class ObjectLights
{
    // For each light index in the object lists, the position in the list of visible lights, or -1.
    readonly int[] visibleLightIndices = new int[byte.MaxValue + 1];

    void AssignSlots(ref LightList list, int row, ReadOnlySpan<VisibleLight> lights, LightHistory history)
    {
        if (history.TryGetLights(row, out FadingLights previousLights))
            ContinueFades(ref list, previousLights, RendererTable.Bounds.GetBounds(row), lights, history.ViewSlots);
        else if (list.Count < MaxLights)
            return;
        FadingLights currentLights = default;
        for (int slot = 0; slot < list.Count; slot++)
            currentLights.Add(GetLight(list, slot, lights), list.GetFadeWeight(slot));
        if (list.Count == MaxLights || list.FadeWeights != ulong.MaxValue)
            history.SetLights(row, currentLights);
    }

    void ContinueFades(
        ref LightList list,
        in FadingLights previousLights,
        in Bounds bounds,
        ReadOnlySpan<VisibleLight> lights,
        LightSlots slots
    )
    {
        float fadeStep = slots.FadeStep;
        for (int slot = 0; slot < list.Count; slot++)
        {
            Light light = GetLight(list, slot, lights);
            float weight = previousLights.GetWeight(light);
            // If the object had free slots in the last frame, a new light has only now come into range and does not fade in.
            bool isNew = weight == 0f && (previousLights.Count < MaxLights || !slots.WasInView(light));
            list.Set(slot, list.GetLightIndex(slot), isNew ? 1f : weight + fadeStep);
        }

        // Lights that were just displaced take the slots of the weakest new lights until they have faded out.
        int weakestSlot = list.Count - 1;
        for (int i = 0; i < previousLights.Count; i++)
        {
            var (light, weight) = previousLights[i];
            if (Has(list, light, lights) || FindLightIndex(light, lights) is not (>= 0 and var lightIndex))
                continue;
            while (weakestSlot >= 0 && previousLights.GetWeight(GetLight(list, weakestSlot, lights)) > 0f)
                weakestSlot--;
            float strength = GetStrengthAt(lights[visibleLightIndices[lightIndex]], bounds);
            if (strength <= 0f || weakestSlot < 0)
                continue;
            weight += strength * LightSlots.HysteresisFactor >= list.GetStrength(weakestSlot) ? fadeStep : -fadeStep;
            if (weight > 0f)
                list.Set(weakestSlot--, lightIndex, weight);
        }
    }

    Light GetLight(in LightList list, int slot, ReadOnlySpan<VisibleLight> lights) =>
        lights[visibleLightIndices[list.GetLightIndex(slot)]].light!;

    bool Has(in LightList list, Light light, ReadOnlySpan<VisibleLight> lights)
    {
        for (int slot = 0; slot < list.Count; slot++)
            if (GetLight(list, slot, lights) == light)
                return true;
        return false;
    }

    /// <summary>Returns the light index of a light, or -1 if it is no longer among the visible lights.</summary>
    int FindLightIndex(Light light, ReadOnlySpan<VisibleLight> lights)
    {
        for (int lightIndex = 0; lightIndex < visibleLightIndices.Length; lightIndex++)
            if (visibleLightIndices[lightIndex] >= 0 && lights[visibleLightIndices[lightIndex]].light == light)
                return lightIndex;
        return -1;
    }
}
