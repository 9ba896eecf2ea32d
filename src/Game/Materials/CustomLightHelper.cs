using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Gives a figure the lamp of its own that <see cref="MaterialHelper"/> gives it, and nothing else: for figures whose materials stay the
/// same.
/// </summary>
[ScriptApi]
public sealed class CustomLightHelper : Component
{
    [NotStored]
    public Camera? cameraMain;

    /// <summary>The head, which the lamp shines at unless it is told otherwise.</summary>
    public Transform? spotLight;

    /// <summary>How far from the figure the lamp stands when it has a direction of its own.</summary>
    public float distance;
    public Vector3 spotDirection;
    public bool useCustomSpot;
    public string useCustomLight = CustomLight.Keyword;
    public string customLightPosition = CustomLight.Position;
    public string customLightDirection = CustomLight.Direction;

    readonly List<Material?> materials = [];

    /// <summary>Stored like the head, so that the lamp of a copy goes with the copy.</summary>
    [Stored]
    Renderer[] renders = [];
    CustomLight light;

    /// <summary>Switches the lamp on. Before that nothing is changed.</summary>
    public void InitCustomSpotLight()
    {
        if (HotFix.Replaces(463, this))
            return;
        spotLight = CustomLight.FindHead(sceneObject);
        renders = sceneObject.GetParts<Renderer>();
        EnableMaterialKeyword(useCustomLight);
    }

    /// <summary>Lets the lamp shine in a direction of its own.</summary>
    public void SetSpotLightPositionAndDirection(Vector3 direction, float distance)
    {
        if (HotFix.Replaces(462, this, direction, distance))
            return;
        (spotDirection, this.distance, useCustomSpot) = (direction, distance, true);
    }

    public void EnableMaterialKeyword(string keyword)
    {
        if (HotFix.Replaces(464, this, keyword))
            return;
        SetKeyword(keyword, true);
    }

    public void DisableMaterialKeyword(string keyword)
    {
        if (HotFix.Replaces(465, this, keyword))
            return;
        SetKeyword(keyword, false);
    }

    public void SetMaterialParamVector4(string name, float x, float y, float z, float w)
    {
        if (HotFix.Replaces(466, this, name, x, y, z, w))
            return;
        int id = Shader.PropertyToID(name);
        foreach (Material? material in MaterialsOf(renders))
            material?.SetVector(id, new(x, y, z, w));
    }

    /// <summary>Tells the materials where the lamp is.</summary>
    public void SetMaterialParam()
    {
        if (HotFix.Replaces(870, this))
            return;
        var (place, way) = light;
        SetMaterialParamVector4(customLightPosition, place.x, place.y, place.z, 0f);
        SetMaterialParamVector4(customLightDirection, way.x, way.y, way.z, 0f);
    }

    public override void Update()
    {
        if (HotFix.Replaces(461, this))
            return;
        cameraMain = Camera.main;
        if (cameraMain is null)
            return;
        if (useCustomSpot)
            light = CustomLight.Towards(transform.position, spotDirection, distance);
        else if (spotLight.Exists())
            light = CustomLight.From(cameraMain, spotLight);
        else
            return;
        SetMaterialParam();
    }

    public override void OnDestroy()
    {
        if (HotFix.Replaces(460, this))
            return;
    }

    void SetKeyword(string keyword, bool on)
    {
        foreach (Material? material in MaterialsOf(sceneObject.GetParts<Renderer>()))
            material?.SetKeyword(keyword, on);
    }

    List<Material?> MaterialsOf(Renderer[] renderers)
    {
        materials.Clear();
        foreach (Renderer renderer in renderers)
            if (renderer.Exists())
                renderer.GetMaterials(materials);
        return materials;
    }
}
