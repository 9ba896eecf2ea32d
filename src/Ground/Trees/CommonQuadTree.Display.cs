using Engine;

namespace NimbraRenderer.RVT;

// The debug display: a colored box for each leaf.
public partial class CommonQuadTree
{
    /// <summary>The colors of the levels of detail.</summary>
    static readonly Color[] lodColors =
    [
        new(1f, 0.2f, 0.2f, 0.1f),
        new(0.2f, 1f, 0.2f, 0.1f),
        new(0.2f, 0.2f, 1f, 0.1f),
        new(1f, 1f, 1f, 0.1f),
        new(0.8f, 0.2f, 0.2f, 0.1f),
        new(0.2f, 0.8f, 0.2f, 0.1f),
        new(0.2f, 0.2f, 0.8f, 0.1f),
        new(0.8f, 0.8f, 0.8f, 0.1f),
        new(0.6f, 0.2f, 0.2f, 0.1f),
        new(0.2f, 0.6f, 0.2f, 0.1f),
        new(0.2f, 0.2f, 0.6f, 0.1f),
        new(0.6f, 0.6f, 0.6f, 0.1f),
    ];

    /// <summary>The color of leaves with items.</summary>
    static readonly Color decalColor = new(0.8f, 0.2f, 0.8f, 0.3f);

    MeshRenderer?[] debugBoxes = [];

    /// <summary>
    /// Shows or hides a colored box for each leaf. The boxes are created as copies of the object "RVTDebugTile" below the
    /// object named "RVTLODInfo-" and the scene name. Without these objects, nothing is displayed.
    /// </summary>
    public void ShowLODInfo(string scenename, bool show)
    {
        foreach (MeshRenderer? box in debugBoxes)
            Engine.Object.Destroy(box.Exists() ? box.sceneObject : null);
        debugBoxes = [];
        if (!show || SceneObject.Find("RVTLODInfo-" + scenename)?.transform is not { } parent)
            return;
        if (parent.Find("RVTDebugTile")?.sceneObject is not { } template)
            return;
        debugBoxes = new MeshRenderer?[m_LeaveCount];
        for (int leaf = 0; leaf < m_LeaveCount; leaf++)
        {
            QuadTreeNode node = m_Nodes[GetLevelStart(m_MaxDepth) + leaf];
            if (!node.valid)
                continue;
            SceneObject box = Engine.Object.Instantiate(template, parent);
            box.transform.position = node.aabb.center;
            box.transform.localScale = node.aabb.size;
            debugBoxes[leaf] = box.GetComponent<MeshRenderer>();
        }
        UpdateLODInfo();
    }

    /// <summary>
    /// Shows the boxes of all visible leaves in the color of their level of detail. Leaves with items have a separate color.
    /// </summary>
    public void UpdateLODInfo()
    {
        if (debugBoxes.Length == 0)
            return;
        foreach (MeshRenderer? box in debugBoxes)
        {
            if (box.Exists())
                box.sceneObject.SetActive(false);
        }
        foreach (var (first, count, level) in visibleNodes.AsSpan(0, visibleNodeCount))
        {
            for (int leaf = first; leaf < first + count; leaf++)
            {
                if (debugBoxes[leaf] is not { } box || !box.Exists())
                    continue;
                box.sceneObject.SetActive(true);
                box.material!.color = itemsByLeaf[leaf] is null ? lodColors[level] : decalColor;
            }
        }
    }
}
