using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Adds a light that only affects this character. <see cref="MaterialHelper"/> has the same function; this component is intended
/// for characters whose materials do not change.
/// </summary>
[ScriptApi]
public sealed class CustomLightHelper : Component
{
    [NotStored]
    public Camera? cameraMain;

    /// <summary>The head of the character, at which the light shines by default.</summary>
    public Transform? spotLight;

    /// <summary>The distance between the light and the character if <see cref="useCustomSpot"/> is true.</summary>
    public float distance;
    public Vector3 spotDirection;
    public bool useCustomSpot;
    public string useCustomLight = CustomLight.Keyword;
    public string customLightPosition = CustomLight.PositionProperty;
    public string customLightDirection = CustomLight.DirectionProperty;

    readonly List<Material?> materials = [];

    /// <summary>
    /// The renderers of the character. They are stored, so that a copy of the character refers to its own renderers.
    /// </summary>
    [Stored]
    Renderer[] renders = [];
    CustomLight light;

    /// <summary>Enables the light. Before this call, the materials are not changed.</summary>
    public void InitCustomSpotLight()
    {
        if (HotFix.Replaces(463, this))
            return;
        spotLight = CustomLight.FindHead(sceneObject);
        renders = sceneObject.GetActiveComponents<Renderer>();
        EnableMaterialKeyword(useCustomLight);
    }

    /// <summary>Sets a fixed direction of the light and its distance from the character.</summary>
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
        foreach (Material? material in GetMaterials(renders))
            material?.SetVector(id, new(x, y, z, w));
    }

    /// <summary>Writes the position and direction of the light to the materials.</summary>
    public void SetMaterialParam()
    {
        if (HotFix.Replaces(870, this))
            return;
        var (position, direction) = light;
        SetMaterialParamVector4(customLightPosition, position.x, position.y, position.z, 0f);
        SetMaterialParamVector4(customLightDirection, direction.x, direction.y, direction.z, 0f);
    }

    public override void Update()
    {
        if (HotFix.Replaces(461, this))
            return;
        cameraMain = Camera.main;
        if (cameraMain is null)
            return;
        if (useCustomSpot)
            light = CustomLight.CreateForPoint(transform.position, spotDirection, distance);
        else if (spotLight.Exists())
            light = CustomLight.CreateFromCamera(cameraMain, spotLight);
        else
            return;
        SetMaterialParam();
    }

    public override void OnDestroy()
    {
        if (HotFix.Replaces(460, this))
            return;
    }

    void SetKeyword(string keyword, bool isEnabled)
    {
        foreach (Material? material in GetMaterials(sceneObject.GetActiveComponents<Renderer>()))
            material?.SetKeyword(keyword, isEnabled);
    }

    List<Material?> GetMaterials(Renderer[] renderers)
    {
        materials.Clear();
        foreach (Renderer renderer in renderers)
            if (renderer.Exists())
                renderer.GetMaterials(materials);
        return materials;
    }
}
