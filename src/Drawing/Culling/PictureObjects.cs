namespace Engine.Rendering;

/// <summary>
/// Puts the objects of one camera's picture before the device: the visible ones once for all draws, others when a light
/// sees them. Draws then name them by number.
/// </summary>
sealed class PictureObjects
{
    const int Unknown = -1;

    readonly ObjectLights objectLights = new();
    int[] numbers = [];
    int firstVisible = Unknown;
    int mapVersion;
    bool knowsRows;
    bool knowsLights;
    bool areLit;

    /// <summary>Forgets all numbers: the rows or the picture have changed.</summary>
    public void Reset()
    {
        firstVisible = Unknown;
        knowsRows = false;
    }

    /// <summary>The number of the first visible object; the others follow in the order of the visible rows.</summary>
    /// <param name="areLit">The objects have to know their lights.</param>
    public int NumberVisible(VisibleLights lights, ReadOnlySpan<int> visible, Camera camera, bool areLit)
    {
        if (firstVisible == Unknown || areLit && !(knowsLights && mapVersion == lights.MapVersion))
        {
            mapVersion = lights.MapVersion;
            knowsLights = areLit;
            WriteVisible(lights, visible, camera);
        }
        return firstVisible;
    }

    /// <summary>Whether lamps reach one of the visible objects, counted in their order.</summary>
    public bool HasLamps(int visible) => areLit && objectLights[visible].Count > 0;

    /// <summary>To be called before the numbers of single objects are asked for; visible ones keep theirs.</summary>
    public void NumberRows(VisibleLights lights, ReadOnlySpan<int> visible, Camera camera, bool areLit)
    {
        if (knowsRows)
            return;
        knowsRows = true;
        if (numbers.Length < RendererTable.Count)
            numbers = new int[RendererTable.Count * 2];
        numbers.AsSpan(0, RendererTable.Count).Fill(Unknown);
        int first = NumberVisible(lights, visible, camera, areLit);
        for (int i = 0; i < visible.Length; i++)
            numbers[visible[i]] = first + i;
    }

    /// <summary>The number of an object that need not be visible to the camera.</summary>
    public int Number(int row, Camera camera)
    {
        ref int number = ref numbers[row];
        if (number == Unknown)
            Write(ref MeshDraws.AddObjects(1, out number)[0], row, camera);
        return number;
    }

    void WriteVisible(VisibleLights lights, ReadOnlySpan<int> visible, Camera camera)
    {
        areLit = knowsLights && objectLights.Build(lights, visible, camera.lampMemory);
        Span<ObjectData> target = MeshDraws.AddObjects(visible.Length, out firstVisible);
        for (int i = 0; i < visible.Length; i++)
        {
            Write(ref target[i], visible[i], camera);
            if (!areLit)
                continue;
            target[i].Lights = objectLights[i].Numbers;
            target[i].LightCount = (uint)objectLights[i].Count;
            target[i].LightShares = objectLights[i].Shares;
        }
    }

    /// <param name="target">Lies in memory that is only written.</param>
    static void Write(ref ObjectData target, int row, Camera camera)
    {
        if ((RendererTable.Traits[row] & DrawableTraits.Prepares) != 0)
        {
            ObjectData data = RendererTable.Objects[row];
            IDrawable drawable = RendererTable.Entries[row].Drawable;
            try
            {
                drawable.Prepare(camera, ref data.ObjectToWorld);
            }
            catch (Exception e)
            {
                // What a script has broken is missing in the picture; all others are there.
                data.ObjectToWorld = default;
                Debug.LogException(e, drawable as Object);
            }
            target = data;
        }
        else
            target = RendererTable.Objects[row];
        if ((camera.depthTextureMode & DepthTextureMode.MotionVectors) != 0 && RendererTable.HasMoved(row))
            target.Previous = MeshDraws.AddPreviousMatrix(RendererTable.PlaceBefore(row));
    }
}
