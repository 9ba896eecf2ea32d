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
    public string customLightPosition = CustomLight.PositionProperty;
    public string customLightDirection = CustomLight.DirectionProperty;

    public void InitCustomSpotLight()
    {
        if (HotFix.Replaces(470, this))
            return;
        cameraMain = Camera.main;
        spotLight = CustomLight.FindHead(sceneObject);
    }

    /// <summary>Sets a fixed direction of the light and its distance from the character.</summary>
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
            ? CustomLight.CreateForPoint(transform.position, spotDirection, distance)
            : CustomLight.CreateFromCamera(cameraMain!, spotLight!);
        var (position, direction) = light;
        SetMaterialParamVector4(customLightPosition, position.x, position.y, position.z);
        SetMaterialParamVector4(customLightDirection, direction.x, direction.y, direction.z);
    }
}
