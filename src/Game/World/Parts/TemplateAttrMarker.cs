using Engine;

/// <summary>What tools note about a template.</summary>
public sealed class TemplateAttrMarker : Component
{
    public string typee = "";
    public string remark = "";
    public string id = "";
}
