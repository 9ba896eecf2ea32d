using Engine;
using Engine.Rendering;

namespace NimbraRenderer.RVT;

// For those who work on ground: boxes for its chunks, for the tiles around the camera, and for the heights.
public sealed partial class RVTVolume
{
    readonly List<CommonQuadTree> displayed = [];
    string displayedScene = "";

    /// <summary>What the last update was for.</summary>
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
        // The camera has come to other chunks.
        if (!displayed.Skip(2).SequenceEqual(m_DetailQuadTree.Values))
        {
            ShowLODInfo(displayedScene, true);
            return;
        }
        FindTilesInView();
        displayed.ForEach(static tree => tree.UpdateLODInfo());
    }

    /// <summary>Nobody else asks the trees of single chunks for that.</summary>
    void FindTilesInView()
    {
        foreach (DetailQuadTree tree in m_DetailQuadTree.Values)
            tree.UpdateVisibility(view.Place, view.Planes, ignoreCamHeight: false);
    }
}
