namespace Engine.Rendering;

/// <summary>
/// Uploads the data of the objects in a camera's view: visible objects once for all draws, shadow casters on demand. Draws refer
/// to the objects by index.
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

    /// <summary>Discards all indices after the view or the rows of the renderer table have changed.</summary>
    public void Reset()
    {
        firstVisible = Unknown;
        knowsRows = false;
    }

    /// <summary>Returns the index of the first visible object. The others follow in the order of the visible rows.</summary>
    /// <param name="areLit">Whether the objects need their light lists.</param>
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

    /// <summary>Returns whether a visible object is in the range of any light. The parameter is its position among the visible rows.</summary>
    public bool HasLamps(int visible) => areLit && objectLights[visible].Count > 0;

    /// <summary>Prepares <see cref="Number"/>. Visible objects keep their indices.</summary>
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

    /// <summary>Returns the index of an object, which the camera does not have to see.</summary>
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

    /// <param name="target">The target in write-only memory.</param>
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
                // Hide an object whose script fails, so that the others are still drawn.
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
