using System.Globalization;
using Engine;
using Engine.UI;

/// <summary>
/// Shows the quadtree in which the game finds its units: the nodes, and the units and triggers in them. Markers move smoothly to
/// new positions. Used by developers.
/// </summary>
public sealed class QuadTreeDebug : Component
{
    static readonly Color nodeColor = new(99f / 255f, 99f / 255f, 99f / 255f, 100f / 255f);
    static readonly Color unitColor = new(1f, 0f, 0f, 100f / 255f);
    static readonly Color triggerColor = new(0f, 1f, 0f, 100f / 255f);

    readonly Dictionary<long, SceneObject> unitDict = [];
    readonly Dictionary<long, SceneObject> triggerDict = [];
    readonly HashSet<long> updatedIds = [];

    /// <summary>
    /// The markers of the nodes that have existed so far. The children of node n have the indices 4n + 1 to 4n + 4.
    /// </summary>
    SceneObject?[] quadTreeList = [];
    float width;
    float height;
    float centerX;
    float centerY;

    /// <summary>
    /// The object from which unit markers are copied. It has the children "sprite" and "fCostText" with a label.
    /// </summary>
    public SceneObject? unitObject;

    /// <summary>The object from which trigger markers are copied. It has a child "sprite".</summary>
    public SceneObject? triggerObject;

    /// <summary>The object from which node markers are copied. It has a child "sprite".</summary>
    public SceneObject? quadTreeObject;

    public void Init(float width, float height, float centerX, float centerY, int maxLevel)
    {
        int nodes = 0;
        for (int level = 0; level <= maxLevel; level++)
            Limits.TreeNodes.Check(nodes = nodes * 4 + 1);
        foreach (SceneObject? node in quadTreeList)
            Destroy(node);
        (this.width, this.height, this.centerX, this.centerY) = (width, height, centerX, centerY);
        quadTreeList = new SceneObject?[nodes];
    }

    /// <summary>Updates the markers of all nodes, units and triggers. Existing markers keep their size.</summary>
    /// <param name="data">1 for each existing node, otherwise 0.</param>
    /// <param name="unitInfos">Seven values per unit: ID, parent ID, level, radius and position.</param>
    /// <param name="triggerUnit">Five values per trigger that is attached to a unit: ID, radius and position.</param>
    /// <param name="triggerCicrle">Five values per circular trigger: ID, radius and position.</param>
    /// <param name="triggerRectangle">
    /// Seven values per rectangular trigger: ID, position, width, height and an unused value.
    /// </param>
    public void SetData(int[] data, float[] unitInfos, float[] triggerUnit, float[] triggerCicrle, float[] triggerRectangle)
    {
        DealWithQuadTree(data);
        DealWithUnit(unitInfos);
        DealWithTrigger(triggerUnit, triggerCicrle, triggerRectangle);
    }

    void DealWithQuadTree(int[] data)
    {
        for (int i = 0; i < quadTreeList.Length; i++)
            if (quadTreeList[i] is { } node)
                node.SetActive(data[i] == 1);
            else if (data[i] == 1)
                quadTreeList[i] = AddNode(i);
    }

    SceneObject AddNode(int i)
    {
        var (nodeWidth, nodeHeight, x, y, level) = (width, height, centerX, centerY, 0);
        if (i > 0)
        {
            QuadTreeComp parent = quadTreeList[(i - 1) / 4]!.GetComponent<QuadTreeComp>()!;
            (nodeWidth, nodeHeight, level) = (parent.width / 2f, parent.height / 2f, parent.level + 1);
            x = parent.centerX + (i % 4 is 0 or 2 ? nodeWidth : -nodeWidth) / 2f;
            y = parent.centerY + (i % 4 is 1 or 2 ? nodeHeight : -nodeHeight) / 2f;
        }
        SceneObject node = Markers.Create(quadTreeObject!, transform, default, nodeWidth, nodeHeight, nodeColor);
        node.transform.localPosition = new(x, 0f, y);
        node.GetOrAddComponent<QuadTreeComp>().Init(nodeWidth, nodeHeight, x, y, level);
        return node;
    }

    void DealWithUnit(float[] unitInfos)
    {
        for (int i = 0; i + 7 <= unitInfos.Length; i += 7)
        {
            var (id, radius) = ((long)unitInfos[i], unitInfos[i + 3]);
            Vector3 position = GetMarkerPosition(unitInfos.AsSpan(i + 4));
            SceneObject marker = GetOrCreateMarker(unitDict, unitObject!, id, position, 2f * radius, 2f * radius, unitColor);
            QuadTreeUnitComp unit = marker.GetOrAddComponent<QuadTreeUnitComp>();
            (unit.unitID, unit.parentID, unit.level) = (id, (long)unitInfos[i + 1], (long)unitInfos[i + 2]);
            unit.target_pos = position;
            marker.transform.Find("fCostText")!.GetComponent<Label>()!.text = unit.level.ToString(CultureInfo.InvariantCulture);
        }
        RemoveStaleMarkers(unitDict);
    }

    void DealWithTrigger(float[] triggerUnit, float[] triggerCicrle, float[] triggerRectangle)
    {
        foreach (float[] circles in (float[][])[triggerUnit, triggerCicrle])
            for (int i = 0; i + 5 <= circles.Length; i += 5)
                UpdateMarker(
                    (long)circles[i],
                    GetMarkerPosition(circles.AsSpan(i + 2)),
                    2f * circles[i + 1],
                    2f * circles[i + 1]
                );
        for (int i = 0; i + 7 <= triggerRectangle.Length; i += 7)
            UpdateMarker(
                (long)triggerRectangle[i],
                GetMarkerPosition(triggerRectangle.AsSpan(i + 1)),
                triggerRectangle[i + 4],
                triggerRectangle[i + 5]
            );
        RemoveStaleMarkers(triggerDict);

        void UpdateMarker(long id, Vector3 position, float width, float height)
        {
            SceneObject marker = GetOrCreateMarker(triggerDict, triggerObject!, id, position, width, height, triggerColor);
            QuadTreeTriggerComp trigger = marker.GetOrAddComponent<QuadTreeTriggerComp>();
            (trigger.triggerID, trigger.target_pos) = (id, position);
        }
    }

    /// <summary>Returns the marker with an ID and creates it if necessary.</summary>
    SceneObject GetOrCreateMarker(
        Dictionary<long, SceneObject> markers,
        SceneObject template,
        long id,
        Vector3 position,
        float width,
        float height,
        Color color
    )
    {
        updatedIds.Add(id);
        if (!markers.TryGetValue(id, out SceneObject? marker))
            markers[id] = marker = Markers.Create(template, transform, position, width, height, color);
        return marker;
    }

    /// <summary>Destroys the markers that were not updated.</summary>
    void RemoveStaleMarkers(Dictionary<long, SceneObject> markers)
    {
        foreach (var (id, marker) in markers)
            if (!updatedIds.Contains(id))
            {
                Destroy(marker);
                markers.Remove(id);
            }
        updatedIds.Clear();
    }

    static Vector3 GetMarkerPosition(ReadOnlySpan<float> position) => new(position[0], position[1] + Markers.Height, position[2]);
}
