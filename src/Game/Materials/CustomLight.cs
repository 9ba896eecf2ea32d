using Engine;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// A lamp for one figure alone, by which the shaders of figures light it when their materials have this keyword and these values. The
/// settings of the scene say how bright it is and how far it reaches.
/// </summary>
/// <param name="position">Where it stands.</param>
/// <param name="direction">Where it shines.</param>
readonly record struct CustomLight(Vector3 position, Vector3 direction)
{
    public const string Keyword = "USE_ADD_CUSTOM_LIGHT";
    public const string Position = "_CustomLightPosition";
    public const string Direction = "_CustomLightDirection";

    /// <summary>In metres.</summary>
    const float BeforeHead = 2f;

    public static Transform? FindHead(SceneObject figure) =>
        figure.GetBoneTransform("Head_M") ?? figure.GetBoneTransform("fx_head");

    /// <summary>It shines past a place, from some way off.</summary>
    public static CustomLight Towards(Vector3 place, Vector3 direction, float distance)
    {
        Vector3 way = direction.normalized;
        return new(place - way * distance, way);
    }

    /// <summary>It shines into the face from where the camera looks.</summary>
    public static CustomLight From(Camera camera, Transform head) => Towards(head.position, camera.transform.forward, BeforeHead);
}
