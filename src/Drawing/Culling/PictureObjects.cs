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
        {
            ObjectData data = RendererTable.Objects[row];
            Complete(ref data, row, camera);
            MeshDraws.AddObjects(1, out number)[0] = data;
        }
        return number;
    }

    void WriteVisible(VisibleLights lights, ReadOnlySpan<int> visible, Camera camera)
    {
        bool areLit = knowsLights && objectLights.Build(lights, visible, camera.lampMemory);
        ReadOnlySpan<ObjectData> objects = RendererTable.Objects;
        Span<ObjectData> target = MeshDraws.AddObjects(visible.Length, out firstVisible);
        for (int i = 0; i < visible.Length; i++)
        {
            int row = visible[i];
            ObjectData data = objects[row];
            if (areLit)
            {
                data.Lights = objectLights[i].Numbers;
                data.LightCount = (uint)objectLights[i].Count;
                data.LightShares = objectLights[i].Shares;
            }
            Complete(ref data, row, camera);
            target[i] = data;
        }
    }

    static void Complete(ref ObjectData data, int row, Camera camera)
    {
        if ((RendererTable.Traits[row] & DrawableTraits.Prepares) != 0)
            RendererTable.Entries[row].Drawable.Prepare(camera, ref data.ObjectToWorld);
        if ((camera.depthTextureMode & DepthTextureMode.MotionVectors) != 0 && RendererTable.HasMoved(row, out Matrix4x4 before))
            data.Previous = MeshDraws.AddPreviousMatrix(before);
    }
}
