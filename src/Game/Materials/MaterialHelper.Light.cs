using Engine;
using ScriptHost;

namespace VoskEngine;

// The light that only affects this character.
public sealed partial class MaterialHelper
{
    [NotStored]
    public Camera? cameraMain;

    /// <summary>The head of the character, at which the light shines by default.</summary>
    [NotStored]
    public Transform? spotLight;

    /// <summary>The distance between the light and the character if <see cref="useCustomSpot"/> is true.</summary>
    public float distance;
    public Vector3 spotDirection;
    public bool useCustomSpot;
    public string useCustomLight = CustomLight.Keyword;
    public string customLightPosition = CustomLight.Position;
    public string customLightDirection = CustomLight.Direction;

    public void InitCustomSpotLight()
    {
        if (HotFix.Replaces(470, this))
            return;
        cameraMain = Camera.main;
        spotLight = CustomLight.FindHead(sceneObject);
    }

    /// <summary>Sets a fixed direction for the light.</summary>
    public void SetSpotLightPositionAndDirection(Vector3 direction, float distance)
    {
        if (HotFix.Replaces(471, this, direction, distance))
            return;
        (spotDirection, this.distance, useCustomSpot) = (direction, distance, true);
    }

    public override void Update()
    {
        if (HotFix.Replaces(469, this))
            return;
        cameraMain = Camera.main;
        bool isLit = cameraMain is not null && (useCustomSpot || spotLight.Exists());
        SetMaterialKeyword(useCustomLight, isLit);
        if (!isLit)
            return;
        CustomLight light = useCustomSpot
            ? CustomLight.Towards(transform.position, spotDirection, distance)
            : CustomLight.From(cameraMain!, spotLight!);
        var (place, way) = light;
        SetMaterialParamVector4(customLightPosition, place.x, place.y, place.z);
        SetMaterialParamVector4(customLightDirection, way.x, way.y, way.z);
    }
}
