namespace Engine.Rendering;

/// <summary>
/// Uploads the data of the objects in a camera's view: visible objects once for all draws, shadow casters on demand. Draws refer
/// to the objects by index.
/// </summary>
sealed class ViewObjects
{
    const int NotUploaded = -1;

    readonly ObjectLights objectLights = new();
    int[] indices = [];
    int firstVisibleIndex = NotUploaded;
    int lightMapVersion;
    bool hasRowIndices;
    bool hasLightLists;
    bool hasLights;

    /// <summary>Discards all indices after the view or the rows of the renderer table have changed.</summary>
    public void Reset()
    {
        firstVisibleIndex = NotUploaded;
        hasRowIndices = false;
    }

    /// <summary>
    /// Uploads the data of the visible objects if necessary, and returns the index of the first one. The others follow in the
    /// order of the visible rows.
    /// </summary>
    /// <param name="needsLights">Whether the objects need their light lists.</param>
    public int UploadVisible(VisibleLights lights, ReadOnlySpan<int> visible, Camera camera, bool needsLights)
    {
        if (firstVisibleIndex == NotUploaded || needsLights && !(hasLightLists && lightMapVersion == lights.MapVersion))
        {
            lightMapVersion = lights.MapVersion;
            hasLightLists = needsLights;
            WriteVisible(lights, visible, camera);
        }
        return firstVisibleIndex;
    }

    /// <summary>
    /// Returns whether a visible object is in the range of any light. The parameter is its position among the visible rows.
    /// </summary>
    public bool IsLit(int visibleIndex) => hasLights && objectLights[visibleIndex].Count > 0;

    /// <summary>
    /// Prepares the indices for <see cref="GetIndex"/>. Visible objects have the indices from <see cref="UploadVisible"/>.
    /// </summary>
    public void PrepareIndices(VisibleLights lights, ReadOnlySpan<int> visible, Camera camera, bool needsLights)
    {
        if (hasRowIndices)
            return;
        hasRowIndices = true;
        if (indices.Length < RendererTable.Count)
            indices = new int[RendererTable.Count * 2];
        indices.AsSpan(0, RendererTable.Count).Fill(NotUploaded);
        int first = UploadVisible(lights, visible, camera, needsLights);
        for (int i = 0; i < visible.Length; i++)
            indices[visible[i]] = first + i;
    }

    /// <summary>
    /// Returns the index of an object. The data of an object that the camera does not see is uploaded at the first call.
    /// </summary>
    public int GetIndex(int row, Camera camera)
    {
        ref int index = ref indices[row];
        if (index == NotUploaded)
            Write(ref MeshDraws.AddObjects(1, out index)[0], row, camera);
        return index;
    }

    void WriteVisible(VisibleLights lights, ReadOnlySpan<int> visible, Camera camera)
    {
        hasLights = hasLightLists && objectLights.Build(lights, visible, camera.lightHistory);
        Span<ObjectData> target = MeshDraws.AddObjects(visible.Length, out firstVisibleIndex);
        for (int i = 0; i < visible.Length; i++)
        {
            Write(ref target[i], visible[i], camera);
            if (!hasLights)
                continue;
            target[i].LightIndices = objectLights[i].LightIndices;
            target[i].LightCount = (uint)objectLights[i].Count;
            target[i].LightWeights = objectLights[i].FadeWeights;
        }
    }

    /// <param name="target">The memory to write to. It may be on the GPU, so it must not be read.</param>
    static void Write(ref ObjectData target, int row, Camera camera)
    {
        if ((RendererTable.Traits[row] & DrawableTraits.NeedsPreparation) != 0)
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
            target.PreviousMatrixIndex = MeshDraws.AddPreviousMatrix(RendererTable.GetPreviousMatrix(row));
    }
}
