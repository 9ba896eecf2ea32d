/*
 * Draw requests arrive during Update, for example from RoadPoint.DrawEdge, and take line renderers
 * from a pool in order of request. The pool grows when it runs out and is never shrunk. LateUpdate
 * hides the renderers beyond usedCount and resets the counter, so a line stays visible only while
 * it is requested again.
 */
using Engine;

/// <summary>Draws red lines in the scene. Each line is visible for one frame.</summary>
[UpdateOrder(UpdateOrderAttribute.Followers)]
sealed class RoadLines : Component
{
    const float Width = 0.08f;

    static RoadLines? instance;

    readonly List<LineRenderer> lines = [];
    int usedCount;

    internal static void Draw(Vector3 from, Vector3 to)
    {
        // A new holder starts with an empty pool, because lines belongs to the instance.
        if (!instance.Exists())
            instance = new SceneObject("Road Lines") { neverStored = true }.AddComponent<RoadLines>();
        LineRenderer line = instance.GetNextLine();
        line.SetPosition(0, from);
        line.SetPosition(1, to);
        line.enabled = true;
    }

    /// <summary>Hides the lines that were not drawn again in this frame.</summary>
    public override void LateUpdate()
    {
        // With five renderers and three requests, indexes 3 and 4 are hidden.
        for (int i = usedCount; i < lines.Count; i++)
            lines[i].enabled = false;
        usedCount = 0;
    }

    LineRenderer GetNextLine()
    {
        if (usedCount == lines.Count)
        {
            LineRenderer line = new SceneObject("Line").AddComponent<LineRenderer>();
            line.transform.SetParent(transform);
            line.sharedMaterial = lines.Count > 0 ? lines[0].sharedMaterial : CreateMaterial();
            (line.positionCount, line.width) = (2, Width);
            line.color = new(new GradientKey(0f, Color.red));
            lines.Add(line);
        }
        return lines[usedCount++];
    }

    static Material? CreateMaterial() => Shader.Find("Sprites/Default") is { } shader ? new(shader) : null;
}
