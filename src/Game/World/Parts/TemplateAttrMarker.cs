using Engine;

/// <summary>Notes that authoring tools store in a template.</summary>
public sealed class TemplateAttrMarker : Component
{
    public string typee = "";
    public string remark = "";
    public string id = "";
}
