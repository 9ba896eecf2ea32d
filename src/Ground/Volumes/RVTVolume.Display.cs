using Engine;
using Engine.Rendering;

namespace NimbraRenderer.RVT;

// The debug display: boxes for chunks, for tiles around the camera, and for height maps.
public sealed partial class RVTVolume
{
    readonly List<CommonQuadTree> displayed = [];
    string displayedScene = "";

    /// <summary>The view of the last update.</summary>
    (Vector3 Place, FrustumPlanes Planes) view;

    public override void ShowLODInfo(string scenename, bool show)
    {
        displayed.ForEach(tree => tree.ShowLODInfo(scenename, false));
        displayed.Clear();
        displayedScene = scenename;
        if (!show || !m_Valid)
            return;
        displayed.AddRange([m_BaseQuadTree!, m_HeightQuadTree!, .. m_DetailQuadTree.Values]);
        FindTilesInView();
        displayed.ForEach(tree => tree.ShowLODInfo(scenename, true));
    }

    public override void UpdateLODInfo()
    {
        if (displayed.Count == 0)
            return;
        // The camera has moved to other chunks.
        if (!displayed.Skip(2).SequenceEqual(m_DetailQuadTree.Values))
        {
            ShowLODInfo(displayedScene, true);
            return;
        }
        FindTilesInView();
        displayed.ForEach(static tree => tree.UpdateLODInfo());
    }

    /// <summary>Updates the trees of the detailed chunks, which are otherwise not used for visibility.</summary>
    void FindTilesInView()
    {
        foreach (DetailQuadTree tree in m_DetailQuadTree.Values)
            tree.UpdateVisibility(view.Place, view.Planes, ignoreCamHeight: false);
    }
}
