namespace NimbraRenderer.GlobalSDF;

// Collects the changes for an update of the field.
public sealed partial class GlobalSDFScene
{
    // These lists are reused for each update.
    readonly List<SDFObjectData> meshSDFDataCache = [];
    readonly List<SDFArea> updateBoundsCache = [];

    /// <summary>The areas of objects that were removed from the field.</summary>
    readonly List<SDFArea> removedAreas = [];

    /// <summary>Returns the data of all objects in the field. The list is reused by the next call.</summary>
    public List<SDFObjectData> GetSDFDatas()
    {
        meshSDFDataCache.Clear();
        foreach (GlobalSDFObject obj in IncludedSDFObjects)
        {
            if (!IsInField(obj) || !obj.ContributeGlobalSDF)
                continue;
            SDFObjectData data = obj.GetSDFData();
            (data.OffSetInTable, data.dimensions) = (obj.Bricks!.OffsetInTable, obj.Bricks.Dimensions);
            meshSDFDataCache.Add(data);
        }
        return meshSDFDataCache;
    }

    /// <summary>
    /// Returns the areas of the field that have changed since the last call. The list is reused by the next call.
    /// </summary>
    public List<SDFArea> GetUpdateBounds()
    {
        updateBoundsCache.Clear();
        updateBoundsCache.AddRange(removedAreas);
        removedAreas.Clear();
        foreach (GlobalSDFObject obj in IncludedSDFObjects)
            if (IsInField(obj) && obj.GetUpdateBound() is var area && area.min != area.max)
                updateBoundsCache.Add(area);
        return updateBoundsCache;
    }

    /// <summary>Resets the affected areas after the field has been recreated, so that all objects are drawn again.</summary>
    internal void ResetCoveredAreas()
    {
        removedAreas.Clear();
        foreach (GlobalSDFObject obj in IncludedSDFObjects)
            obj.ResetCoveredArea();
    }

    static bool IsInField(GlobalSDFObject obj) => obj.IsRenderable && obj.Bricks!.IsUploaded;
}
