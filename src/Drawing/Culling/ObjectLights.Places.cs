namespace Engine.Rendering;

// Fades the local lights of objects that are reached by more lights than they can have.
// LightSlots does the same for the lights of the whole view.
sealed partial class ObjectLights
{
    // For each light index in the object lists, the position in the list of visible lights, or -1.
    readonly int[] lightOf = new int[byte.MaxValue + 1];

    void GiveOutPlaces(ref ObjectList list, int row, ReadOnlySpan<VisibleLight> lights, LampMemory memory)
    {
        if (memory.TryGetLamps(row, out LampsOfObject last))
            GoOn(ref list, last, RendererTable.Bounds.GetBounds(row), lights, memory.OfPicture);
        else if (list.Count < MaxPerObject)
            return;
        LampsOfObject lamps = default;
        for (int place = 0; place < list.Count; place++)
            lamps.Add(LightAt(list, place, lights), list.ShareAt(place));
        if (list.Count == MaxPerObject || list.Shares != ulong.MaxValue)
            memory.Remember(row, lamps);
    }

    void GoOn(ref ObjectList list, in LampsOfObject last, in Bounds box, ReadOnlySpan<VisibleLight> lights, LampPlaces places)
    {
        float step = places.Step;
        for (int place = 0; place < list.Count; place++)
        {
            Light lamp = LightAt(list, place, lights);
            float share = last.ShareOf(lamp);
            // If the object had free slots in the last frame, a new light has only now come into range and does not fade in.
            bool isNew = share == 0f && (last.Count < MaxPerObject || !places.Knows(lamp));
            list.Set(place, list.NumberAt(place), isNew ? 1f : share + step);
        }

        // Lights that were just displaced take the slots of the weakest new lights until they have faded out.
        int faintest = list.Count - 1;
        for (int i = 0; i < last.Count; i++)
        {
            var (lamp, share) = last[i];
            if (Has(list, lamp, lights) || NumberOf(lamp, lights) is not (>= 0 and var number))
                continue;
            while (faintest >= 0 && last.ShareOf(LightAt(list, faintest, lights)) > 0f)
                faintest--;
            float strength = StrengthAt(lights[lightOf[number]], box);
            if (strength <= 0f || faintest < 0)
                continue;
            share += strength * LampPlaces.Favour >= list.StrengthAt(faintest) ? step : -step;
            if (share > 0f)
                list.Set(faintest--, number, share);
        }
    }

    Light LightAt(in ObjectList list, int place, ReadOnlySpan<VisibleLight> lights) =>
        lights[lightOf[list.NumberAt(place)]].light!;

    bool Has(in ObjectList list, Light lamp, ReadOnlySpan<VisibleLight> lights)
    {
        for (int place = 0; place < list.Count; place++)
            if (LightAt(list, place, lights) == lamp)
                return true;
        return false;
    }

    /// <summary>Returns the light index of a light, or -1 if it is no longer among the visible lights.</summary>
    int NumberOf(Light lamp, ReadOnlySpan<VisibleLight> lights)
    {
        for (int number = 0; number < lightOf.Length; number++)
            if (lightOf[number] >= 0 && lights[lightOf[number]].light == lamp)
                return number;
        return -1;
    }
}
