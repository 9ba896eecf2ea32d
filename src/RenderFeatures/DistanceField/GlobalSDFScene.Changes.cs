namespace NimbraRenderer.GlobalSDF;

// What the field has to be told when it is brought up to date.
public sealed partial class GlobalSDFScene
{
    // Filled anew each time.
    readonly List<SDFObjectData> meshSDFDataCache = [];
    readonly List<SDFArea> updateBoundsCache = [];

    /// <summary>What objects covered that are not in the field any more.</summary>
    readonly List<SDFArea> leftAreas = [];

    /// <summary>The objects that are in the field.</summary>
    public List<SDFObjectData> GetSDFDatas()
    {
        meshSDFDataCache.Clear();
        foreach (GlobalSDFObject obj in IncludedSDFObjects)
        {
            if (!IsShown(obj) || !obj.ContributeGlobalSDF)
                continue;
            SDFObjectData data = obj.GetSDFData();
            (data.OffSetInTable, data.dimensions) = (obj.Bricks!.OffsetInTable, obj.Bricks.Dimensions);
            meshSDFDataCache.Add(data);
        }
        return meshSDFDataCache;
    }

    /// <summary>The parts of the field in which something has changed since this was asked last.</summary>
    public List<SDFArea> GetUpdateBounds()
    {
        updateBoundsCache.Clear();
        updateBoundsCache.AddRange(leftAreas);
        leftAreas.Clear();
        foreach (GlobalSDFObject obj in IncludedSDFObjects)
            if (IsShown(obj) && obj.GetUpdateBound() is var area && area.min != area.max)
                updateBoundsCache.Add(area);
        return updateBoundsCache;
    }

    /// <summary>The field is a new one: all objects have to be entered again.</summary>
    internal void ForgetField()
    {
        leftAreas.Clear();
        foreach (GlobalSDFObject obj in IncludedSDFObjects)
            obj.Forget();
    }

    static bool IsShown(GlobalSDFObject obj) => obj.HasShape && obj.Bricks!.IsUploaded;
}
