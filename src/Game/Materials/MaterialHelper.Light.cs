using Engine;
using ScriptHost;

namespace VoskEngine;

// The figure's own lamp.
public sealed partial class MaterialHelper
{
    [NotStored]
    public Camera? cameraMain;

    /// <summary>The head, which the lamp shines at unless it is told otherwise.</summary>
    [NotStored]
    public Transform? spotLight;

    /// <summary>How far from the figure the lamp stands when it has a direction of its own.</summary>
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

    /// <summary>Lets the lamp shine in a direction of its own.</summary>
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
