using Engine;
using Engine.Rendering;

namespace NimbraRenderer.RVT;

// The debug display: boxes for chunks, for tiles around the camera, and for height maps.
public sealed partial class RVTVolume
{
    readonly List<CommonQuadTree> displayedTrees = [];
    string displayedSceneName = "";

    /// <summary>The view of the last update.</summary>
    (Vector3 Position, FrustumPlanes Planes) view;

    public override void ShowLODInfo(string scenename, bool show)
    {
        displayedTrees.ForEach(tree => tree.ShowLODInfo(scenename, false));
        displayedTrees.Clear();
        displayedSceneName = scenename;
        if (!show || !m_Valid)
            return;
        displayedTrees.AddRange([baseQuadTree!, heightQuadTree!, .. detailQuadTrees.Values]);
        UpdateTileVisibility();
        displayedTrees.ForEach(tree => tree.ShowLODInfo(scenename, true));
    }

    public override void UpdateLODInfo()
    {
        if (displayedTrees.Count == 0)
            return;
        // The camera has moved to other chunks.
        if (!displayedTrees.Skip(2).SequenceEqual(detailQuadTrees.Values))
        {
            ShowLODInfo(displayedSceneName, true);
            return;
        }
        UpdateTileVisibility();
        displayedTrees.ForEach(static tree => tree.UpdateLODInfo());
    }

    /// <summary>Updates the trees of the detailed chunks, which are otherwise not used for visibility.</summary>
    void UpdateTileVisibility()
    {
        foreach (DetailQuadTree tree in detailQuadTrees.Values)
            tree.UpdateVisibility(view.Position, view.Planes, ignoreCamHeight: false);
    }
}
